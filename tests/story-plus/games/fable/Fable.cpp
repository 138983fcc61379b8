#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"
#include "app-3d/hotfix-core/mvc/HotfixScene.h"
#include "engine/core/Describe.h"
#include "engine/ui/RawImage.h"
#include "engine/video/VideoPlayer.h"
#include "play/story/StoryModel.h"

namespace Hotfix_fable {

using Kestrum::Nimbo::Story::StoryModel;

class PlainScene : public Hotfix::Core::HotfixScene {
  RT_OBJECT(PlainScene)
  ZQV::Scene::Tag GetSceneTag() const override { return ZQV::Scene::Tag::Normal; }
  bool GetUseUIManager() const override { return false; }
  std::string SceneName() const override { return "meadow"; }

 protected:
  void OnInit() override {}
  void OnAwake() override {}
};

class Puddle : public PlainScene {
  RT_OBJECT(Puddle)
  std::string SceneName() const override { return "puddle"; }

 protected:
  void OnAwake() override {
    const auto mirror = rt::SceneObject::Find("/Puddle")->GetTransform()->Find("Mirror")->GetSceneObject();
    const auto texture = rt::New<rt::RenderTexture>(64, 36);
    mirror->GetComponent<rt::VideoPlayer>()->targetTexture = texture;
    mirror->GetComponent<rt::RawImage>()->SetTexture(texture);
    mirror->SetActive(true);
  }
};

class MainScene : public PlainScene {
  RT_OBJECT(MainScene)
  std::string SceneName() const override { return "fable"; }

 protected:
  void OnAwake() override {
    StoryModel::AddTypeMapping("scenes/puddle.scene", "Hotfix_fable.Puddle");
    StoryModel::AddTypeMapping("scenes/meadow.scene", "Hotfix_fable.PlainScene");
  }
};

class AppBehaviour : public Hotfix::Core::HotfixAssemblyBehaviour {
  RT_OBJECT(AppBehaviour)
 protected:
  rt::Ref<Hotfix::Core::ICoreFacade> CreateAppFacade() override { return nullptr; }
  void InitAppScenes(SceneTypes& automatic, SceneTypes&) override { automatic["fable"] = &MainScene::StaticType(); }
  rt::Task<> OnStartup(std::string, rt::Box) override { return rt::Task<>::Completed(); }
  void OnCleanup() override {}
};

RT_CLASS(PlainScene, RT_BASES(Hotfix::Core::HotfixScene));
RT_CLASS(Puddle, RT_BASES(PlainScene));
RT_CLASS(MainScene, RT_BASES(PlainScene));
RT_CLASS(AppBehaviour, RT_BASES(Hotfix::Core::HotfixAssemblyBehaviour));

}  // namespace Hotfix_fable
