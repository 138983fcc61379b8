#pragma once
#include "app-3d/hotfix-core/AppCore.h"
#include "app-3d/hotfix-core/AssemblyBehaviour.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "services/zqv/aud/Aud.h"
#include "services/zqv/scene/Scene.h"

namespace Hotfix::Core {

// Another scene for a game to be launched with.
struct RedirectSceneOptions {
  std::string AppId;
  std::string ResKey;
  rt::Box Tag;  // a ZQV::Scene::Tag; none: that of the launch

  RedirectSceneOptions(std::string appId, std::string resKey) : AppId(std::move(appId)), ResKey(std::move(resKey)) {}
  RedirectSceneOptions(std::string appId, std::string resKey, ZQV::Scene::Tag tag)
      : AppId(std::move(appId)), ResKey(std::move(resKey)), Tag(tag) {}
};

// The base of a game's entry class, which is Hotfix_<app id>::AppBehaviour or Hotfix::AppBehaviour. It puts up the
// AppCore and announces the game's scenes; the class fills in the hooks.
//
//   class AppBehaviour : public Hotfix::Core::HotfixAssemblyBehaviour { RT_OBJECT(AppBehaviour)
//     rt::Ref<ICoreFacade> CreateAppFacade() override { return rt::New<AppFacade>(); }
//     void InitAppScenes(SceneTypes& automatic, SceneTypes& manual) override { manual["hall"] = &Hall::StaticType(); }
//     rt::Task<> OnStartup(std::string appId, rt::Box launchOptions) override { return rt::Task<>::Completed(); }
//     void OnCleanup() override {}
//   };
//   RT_CLASS(Hotfix_hall::AppBehaviour, RT_BASES(Hotfix::Core::HotfixAssemblyBehaviour));
class HotfixAssemblyBehaviour : public AssemblyBehaviour {
  RT_OBJECT(HotfixAssemblyBehaviour)
 public:
  using SceneTypes = rt::OrderedMap<std::string, const rt::Type*>;  // by the scene's name
  using AudioInfo = rt::Ref<ZQV::Aud::IAudioPlaybackInfo>;

  rt::Task<> Startup(std::string appId, rt::Box launchOptions) override;
  void Destory() override;

 protected:
  virtual rt::Ref<ICoreFacade> CreateAppFacade() = 0;
  virtual void InitAppScenes(SceneTypes& automatic, SceneTypes& manual) = 0;
  virtual void TryEvaluatePerf(const std::string& subAppId);
  virtual void OnPerfEvaluated(const std::string& subAppId) {}
  virtual void CreateInitOptions(const std::string& domainName, const rt::Box& launchOptions,
                                 AppCore::InitOptions& initOptions) {}
  virtual void OnPrepareCleanup() {}
  virtual rt::Task<> OnRedirectTask() { return rt::Task<>::Completed(); }
  virtual void OnCheckingRedirectEntry(const std::string& originTargetScene) {}

 public:
  // Called when the sub-app system tells that the game is about to be unloaded.
  virtual void PrepareCleanup();
  // App id, scene and, where there is one, tag of the scene to go to instead.
  rt::Task<std::optional<std::vector<rt::Box>>> CheckRedirectEntry(std::string originTargetScene);

 protected:
  virtual void OnAudioPlays(AudioInfo info);

  // Set by the game in one of the two hooks for it.
  std::optional<RedirectSceneOptions> _redirectOptions;

 private:
  void RegisterScenes();
  void StartDataService(const Kestrum::Brio::KSJsonDictionary& options);
  rt::Task<> CheckRedirect();
};

}  // namespace Hotfix::Core
