#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"
#include "app-3d/hotfix-core/mvc/HotfixScene.h"
#include "engine/core/Describe.h"
#include "engine/ui/Button.h"
#include "games/toybox/HomeWindow.h"
#include "games/toybox/Sounds.h"
#include "scene-tools/back-key/EscapeHandler.h"

namespace Hotfix_workshop {

// The tables look after themselves: see Tables.cpp.
class MainScene : public Hotfix::Core::HotfixScene {
  RT_OBJECT(MainScene)
  ZQV::Scene::Tag GetSceneTag() const override { return ZQV::Scene::Tag::Module; }
  std::string SceneName() const override { return "workshop"; }

 protected:
  void OnInit() override {}
  void OnAwake() override {
    rt::SceneObject::Find("/Screen/Safe/Home")->GetComponent<rt::Button>()->onClick->AddListener([] {
      Toybox::GoHome();
    });
    App::Main::EscapeHandler::RegisterHandler(&Toybox::GoHome, GetToken());
    Toybox::PlayMusic("sounds/busy.wav", GetToken());
  }
};

class AppBehaviour : public Hotfix::Core::HotfixAssemblyBehaviour {
  RT_OBJECT(AppBehaviour)
 protected:
  rt::Ref<Hotfix::Core::ICoreFacade> CreateAppFacade() override { return nullptr; }
  void InitAppScenes(SceneTypes& automatic, SceneTypes&) override { automatic["workshop"] = &MainScene::StaticType(); }
  rt::Task<> OnStartup(std::string, rt::Box) override { return rt::Task<>::Completed(); }
  void OnCleanup() override {}
};

RT_CLASS(MainScene, RT_BASES(Hotfix::Core::HotfixScene));
RT_CLASS(AppBehaviour, RT_BASES(Hotfix::Core::HotfixAssemblyBehaviour));

}  // namespace Hotfix_workshop
