#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"
#include "engine/core/Describe.h"
#include "games/storybook/StoryScene.h"
#include "games/toybox/HomeWindow.h"
#include "play/story/StoryModel.h"
#include "scene-tools/back-key/EscapeHandler.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace Hotfix_story {

// The friends find a fallen star, and the child sends it home with a touch.
class MainScene : public Storybook::StoryScene {
  RT_OBJECT(MainScene)
  std::string SceneName() const override { return "story"; }

 protected:
  void OnAwake() override {
    const auto star = rt::SceneObject::Find("/Things")->GetTransform()->Find("Star")->GetSceneObject();
    const auto player = AddPlayer();
    player->InteractiveParameters = {
        {.IsIdle = false}, {.IsIdle = false}, {.LittleInteractive = star}, {.IsIdle = false}};
    player->GetSceneObject()->SetActive(true);
    App::Main::EscapeHandler::RegisterHandler(&Toybox::GoHome, GetToken());
    Kestrum::Nimbo::Story::StoryEvent::CustomExitEvent = [] {
      // The back key may have begun the way there just before the last film's end.
      if (!ZQV::Scene::IsSwitching()) Kestrum::Nimbo::SubAppSys::SubAppSystem::Launch("hall");
    };
  }
};

class AppBehaviour : public Hotfix::Core::HotfixAssemblyBehaviour {
  RT_OBJECT(AppBehaviour)
 protected:
  rt::Ref<Hotfix::Core::ICoreFacade> CreateAppFacade() override { return nullptr; }
  void InitAppScenes(SceneTypes& automatic, SceneTypes&) override { automatic["story"] = &MainScene::StaticType(); }
  rt::Task<> OnStartup(std::string, rt::Box) override { return rt::Task<>::Completed(); }
  void OnCleanup() override {}
};

RT_CLASS(MainScene, RT_BASES(Storybook::StoryScene));
RT_CLASS(AppBehaviour, RT_BASES(Hotfix::Core::HotfixAssemblyBehaviour));

}  // namespace Hotfix_story
