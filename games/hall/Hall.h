#pragma once
#include "app-3d/hotfix-core/mvc/HotfixScene.h"
#include "app-3d/hotfix-core/ui/UIProfile.h"
#include "games/toybox/Bubble.h"
#include "games/toybox/Friend.h"

namespace Hotfix_hall {

// The meadow: friends who answer a touch, the house with the door to the pond, and a door on a cloud for each other
// game that the host app knows.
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
  void AddCloudDoors();
  void LeadTo(const std::string& game, const rt::Ref<rt::SceneObject>& door);
  void OnKnock(const std::string& game);
  bool OnBackKey();

  rt::Ref<Toybox::Bubble> _bubble;
  const rt::Ref<Hotfix::Core::UIProfile> _hud, _doorWindow;
};

}  // namespace Hotfix_hall
