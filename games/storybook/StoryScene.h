#pragma once
#include "app-3d/hotfix-core/mvc/HotfixScene.h"
#include "play/story/StoryVideoPlayerManager.h"

namespace Storybook {

// The base of a story's scene class.
class StoryScene : public Hotfix::Core::HotfixScene {
  RT_OBJECT(StoryScene)
  ZQV::Scene::Tag GetSceneTag() const override { return ZQV::Scene::Tag::Module; }

 protected:
  void OnInit() override {}
  // Puts the player with its controls into the scene. The story begins when the player's object is activated.
  static rt::Ref<Kestrum::Nimbo::Story::StoryVideoPlayerManager> AddPlayer();
};

}  // namespace Storybook
