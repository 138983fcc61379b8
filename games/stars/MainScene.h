#pragma once
#include "app-3d/hotfix-core/mvc/HotfixScene.h"
#include "games/stars/Draggable.h"

namespace Hotfix_stars {

// Remembers where the star was put and how often, and praises the child for it.
class MainScene : public Hotfix::Core::HotfixScene {
  RT_OBJECT(MainScene)
  ZQV::Scene::Tag GetSceneTag() const override { return ZQV::Scene::Tag::Module; }
  std::string SceneName() const override { return "stars"; }

 protected:
  void OnInit() override {}
  // The scene's objects are there now.
  void OnAwake() override;

 private:
  void OnDropped();
  // Each drag lights one more star of the bear in the sky, and when all are lit it begins anew.
  void ShowCount();
  static bool GoHome();

  rt::Ref<Draggable> _star;
};

}  // namespace Hotfix_stars
