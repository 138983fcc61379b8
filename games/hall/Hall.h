#pragma once
#include "app-3d/hotfix-core/mvc/HotfixScene.h"
#include "app-3d/hotfix-core/ui/UIProfile.h"
#include "games/toybox/Bubble.h"
#include "games/toybox/Burst.h"
#include "games/toybox/Friend.h"

namespace Hotfix_hall {

// The meadow: friends who answer a touch, and the door to the pond.
class Hall : public Hotfix::Core::HotfixScene {
  RT_OBJECT(Hall)
  Hall();
  ZQV::Scene::Tag GetSceneTag() const override { return ZQV::Scene::Tag::Module; }
  std::string SceneName() const override { return "hall"; }

 protected:
  void OnInit() override {}
  void OnAwake() override;

 private:
  void OnFriendTouched(const rt::Ref<Toybox::Friend>& who);
  void OnKnock();

  rt::Ref<Toybox::Bubble> _bubble;
  rt::Ref<Toybox::Burst> _hearts;
  const rt::Ref<Hotfix::Core::UIProfile> _hud, _pondWindow;
};

}  // namespace Hotfix_hall
