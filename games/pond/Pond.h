#pragma once
#include "app-3d/hotfix-core/mvc/HotfixScene.h"
#include "app-3d/hotfix-core/ui/UIProfile.h"
#include "games/toybox/Bubble.h"
#include "games/toybox/Friend.h"

namespace Hotfix_pond {

// The frog hops to the leaf that is touched, and wakes its water lily.
class Pond : public Hotfix::Core::HotfixScene {
  RT_OBJECT(Pond)
  Pond();
  ZQV::Scene::Tag GetSceneTag() const override { return ZQV::Scene::Tag::Module; }
  std::string SceneName() const override { return "pond"; }

 protected:
  void OnInit() override {}
  void OnAwake() override;

 private:
  void OnLeafTouched(const rt::Ref<rt::Transform>& leaf);
  void OnFrogTouched(const rt::Ref<Toybox::Friend>& frog);
  static void Wake(const rt::Ref<rt::Transform>& leaf);

  rt::Ref<Toybox::Friend> _frog;
  rt::Ref<Toybox::Bubble> _bubble;
  const rt::Ref<Hotfix::Core::UIProfile> _hud;
};

}  // namespace Hotfix_pond
