/*
 * Declares the kitchen scene, which keeps one HUD profile from its construction on and does its
 * setup in OnAwake, with nothing to do in OnInit.
 */
#pragma once
#include "app-3d/hotfix-core/mvc/HotfixScene.h"
#include "app-3d/hotfix-core/ui/UIProfile.h"

namespace Hotfix_kitchen {

class Kitchen : public Hotfix::Core::HotfixScene {
  RT_OBJECT(Kitchen)
  Kitchen();
  ZQV::Scene::Tag GetSceneTag() const override { return ZQV::Scene::Tag::Module; }
  std::string SceneName() const override { return "kitchen"; }

 protected:
  void OnInit() override {}
  void OnAwake() override;

 private:
  const rt::Ref<Hotfix::Core::UIProfile> _hud;
};

}  // namespace Hotfix_kitchen
