#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"
#include "engine/core/Describe.h"
#include "games/storybook/StoryScene.h"
#include "sub-apps/frwk/world/SScene.h"

namespace Hotfix_tale {

// The tests give the player its segments.
class MainScene : public Storybook::StoryScene {
  RT_OBJECT(MainScene)
  std::string SceneName() const override { return "tale"; }

 protected:
  void OnAwake() override { AddPlayer(); }
};

class Puzzle : public Ferrowick::SScene {
  RT_OBJECT(Puzzle)
};

class AppBehaviour : public Hotfix::Core::HotfixAssemblyBehaviour {
  RT_OBJECT(AppBehaviour)
 protected:
  rt::Ref<Hotfix::Core::ICoreFacade> CreateAppFacade() override { return nullptr; }
  void InitAppScenes(SceneTypes& automatic, SceneTypes&) override { automatic["tale"] = &MainScene::StaticType(); }
  rt::Task<> OnStartup(std::string, rt::Box) override { return rt::Task<>::Completed(); }
  void OnCleanup() override {}
};

RT_CLASS(MainScene, RT_BASES(Storybook::StoryScene));
RT_CLASS(AppBehaviour, RT_BASES(Hotfix::Core::HotfixAssemblyBehaviour));
RT_CLASS(Puzzle, RT_BASES(Ferrowick::SScene));

}  // namespace Hotfix_tale
