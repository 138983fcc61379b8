#include "engine/core/Describe.h"
#include "services/zqv/res/Res.h"
#include "services/zqv/scene/ISubApps.h"
#include "sub-apps/frwk/launching/CrossLoadingManager.h"
#include "sub-apps/frwk/launching/SSceneHelper.h"
#include "sub-apps/frwk/tests/Things.h"

namespace CrossLoading {

// Every phase completes at once, so a switch never waits for it. Unlike the local types below it
// is registered with RT_CLASS, at the end of the file.
class LoadingAnimation : public rt::Object, public ZQV::Scene::ISwitchSceneAnimation {
  RT_OBJECT(LoadingAnimation)
  rt::Task<> CurrentToLoadingPhase() override { return rt::Task<>::Completed(); }
  rt::Task<> LoadingPhaseComplete() override { return rt::Task<>::Completed(); }
  rt::Task<> LoadingToTargetPhase() override { return rt::Task<>::Completed(); }
  rt::Task<> TargetPhaseComplete() override { return rt::Task<>::Completed(); }
};

}  // namespace CrossLoading

namespace frwk_tests {

using Kestrum::Nimbo::ScriptEngine::HotfixDomain;
using Kestrum::Nimbo::ScriptEngine::IScriptEngine;
using Kestrum::Nimbo::ScriptEngine::IScriptEngineAgent;
using ZQV::Scene;

// Serves as engine and as its own agent. Domains are made on the spot as GameCode, and only
// loading and unloading are noted, as "load game/daemon" for app "game" and alias "daemon".
class Engine : public rt::Object, public IScriptEngine, public IScriptEngineAgent {
  RT_LOCAL_OBJECT(Engine, IScriptEngine, IScriptEngineAgent)
  Ref<IScriptEngineAgent> GetAgent() const override { return const_cast<Engine*>(this); }
  rt::Task<Ref<HotfixDomain>> LoadDomainAsync(std::string appId, std::string alias) override {
    calls.push_back("load " + appId + "/" + alias);
    co_return New<GameCode>(appId, alias);
  }
  rt::Task<> UnloadDomainAsync(Ref<HotfixDomain> domain) override {
    calls.push_back("unload " + domain->GetAppId() + "/" + domain->GetAlias());
    co_return;
  }
  // No bytes are needed, because LoadDomainAsync creates its domain without them.
  rt::Task<std::vector<uint8_t>> LoadDllBytes(std::string, std::string) override { co_return {}; }
  rt::Task<> OnDomainLoaded(Ref<HotfixDomain>) override { co_return; }
  rt::Task<> OnUnloadDomainBefore(Ref<HotfixDomain>) override { co_return; }
  rt::Task<> OnUnloadDomainCompleted(Ref<HotfixDomain>) override { co_return; }
};

TEST_F(RunningApp, ItsResidentCodeBringsTheAnimationBetweenScenes) {
  auto given = New<CrossLoading::LoadingAnimation>();
  auto standard = Scene::GetDefaultSwitchSceneAnimation();
  // Without an argument the standard animation stays the current one.
  CrossLoadingManager::Initialize();
  EXPECT_EQ(CrossLoadingManager::GetCurrentSwitchAnimation(), standard);
  CrossLoadingManager::Initialize(given);
  EXPECT_EQ(CrossLoadingManager::GetCurrentSwitchAnimation(), given);
  // A given animation is used by the manager alone; the default of Scene is left as it was.
  EXPECT_EQ(Scene::GetDefaultSwitchSceneAnimation(), standard);

  // The engine has to be started first, as the resident code is loaded through its
  // LoadDomainAsync.
  DomainManager::StartEngine(New<Engine>());
  loop.Run(DaemonAssembly::TryLoadAssemblyAsync());
  // The same call as before now passes over the given animation: the manager takes another
  // LoadingAnimation and also makes it the default of Scene.
  CrossLoadingManager::Initialize(given);
  auto own = CrossLoadingManager::GetCurrentSwitchAnimation();
  EXPECT_TRUE(rt::Is<CrossLoading::LoadingAnimation>(own));
  EXPECT_FALSE(own == given);
  EXPECT_EQ(Scene::GetDefaultSwitchSceneAnimation(), own);
  // The manager lets go of its animation before the resident code is unloaded.
  CrossLoadingManager::ClearEverything();
  loop.Run(DaemonAssembly::ClearEverything());
  EXPECT_EQ(Take(), (Lines{"load game/daemon", "unload game/daemon"}));
}

// A loaded scene, and what loads it.
class LoadedScene : public rt::Object,
                    public ZQV::ISceneRes,
                    public ZQV::Res::IRes,
                    public Scene::ISceneActivator,
                    public virtual rt::IDisposable {
  // One object plays the activator, the scene resource and the loaded asset, so disposing of it
  // stands for unloading the scene and leaves one "unload" line with its name.
  RT_LOCAL_OBJECT(LoadedScene, ZQV::ISceneRes, ZQV::Res::IRes, Scene::ISceneActivator, rt::IDisposable)
  const std::string name;
  explicit LoadedScene(std::string sceneName) : name(std::move(sceneName)) {}

  // The getter is const but has to hand out a mutable reference to this same object.
  Ref<ZQV::ISceneRes> GetSceneRes() const override { return const_cast<LoadedScene*>(this); }
  bool IsAsyncOperation() const override { return false; }
  void Activate() override {}
  rt::Task<> ActivateAsync() override { return rt::Task<>::Completed(); }
  const std::string& GetAssetName() const override { return name; }
  bool IsLoaded() const override { return true; }
  Ref<rt::Object> GetResult() const override { return rt::SceneManager::GetActiveScene(); }
  std::exception_ptr GetException() const override { return nullptr; }
  void Dispose() override { calls.push_back("unload " + name); }
};
// Loads any scene at once except "scenes/moon", which fails.
class Loader : public rt::Object, public Scene::ISceneLoader {
  RT_LOCAL_OBJECT(Loader, Scene::ISceneLoader)
  rt::Task<Ref<Scene::ISceneActivator>> Load(std::string appId, std::string sceneName, rt::LoadSceneMode) override {
    // Thrown inside the coroutine, so the error reaches whoever awaits the task.
    if (sceneName == "scenes/moon") throw rt::IOException("no such scene");
    // The app id goes in front, so "guest" and "scenes/garden" give "guest/scenes/garden", and the
    // unload line tells which app the scene was loaded for.
    co_return New<LoadedScene>(appId + "/" + sceneName);
  }
};

// Is the collection of sub apps and also the one current sub app in it, started and not unloaded.
// The id can be changed so that a test can move to another game.
class SubApps : public rt::Object, public ZQV::Impl::Scene::ISubApps, public ZQV::Impl::Scene::ISubApp {
  using ISubApp = ZQV::Impl::Scene::ISubApp;
  RT_LOCAL_OBJECT(SubApps, ZQV::Impl::Scene::ISubApps, ZQV::Impl::Scene::ISubApp)
 public:
  std::string appId = "game";
  Ref<ISubApp> GetCurrentSubApp() override { return this; }
  Ref<ISubApp> CreateSubApp(const std::string&) override { return nullptr; }
  const std::string& GetAppId() const override { return appId; }
  bool GetIsStarted() const override { return true; }
  bool GetIsUnloaded() const override { return false; }
  rt::Task<> StartupAsync(std::string, rt::CancelToken, Scene::Animation) override { return rt::Task<>::Completed(); }
};

TEST_F(RunningApp, LoadsSubScenesTogetherWithTheirScenes) {
  Scene::SetInstance(New<Loader>());
  // Refused as long as the current sub app has not been set below.
  EXPECT_THROW(loop.Run(SSceneHelper::EasyLaunchSubScene<Garden>("scenes/garden")), rt::ArgumentException);
  // The child has come from the app's first game to this one.
  auto subApps = New<SubApps>();
  subApps->appId = "guest";
  // The domain carries the same id as the current sub app, "guest", so that the two belong
  // together.
  DomainManager::RegisterDomain(New<GameCode>("guest"));
  ZQV::Impl::Scene::ISubApps::Current = subApps;
  // One that fails does not keep the next away.
  EXPECT_THROW(loop.Run(SSceneHelper::EasyLaunchSubScene<Garden>("scenes/moon")), rt::IOException);
  // Here the scene loads but no type has the given name, so the loaded scene is unloaded again.
  // The moon before it was never loaded and therefore leaves no line.
  EXPECT_THROW(loop.Run(SSceneHelper::EasyLaunchSubScene("frwk_tests.None", "scenes/none")),
               rt::NullReferenceException);
  EXPECT_EQ(Take(), (Lines{"unload guest/scenes/none"}));
  auto garden = loop.Run(SSceneHelper::EasyLaunchSubScene("frwk_tests.Garden", "scenes/garden"));
  EXPECT_TRUE(rt::Is<Garden>(garden->CurrentSubScene));
  EXPECT_EQ(SScene::GetCurrent(), garden->CurrentSubScene);
  // Refused while the first garden is still running.
  EXPECT_THROW(loop.Run(SSceneHelper::EasyLaunchSubScene<Garden>("scenes/garden")), rt::InvalidOperationException);
  Take();
  // The sub-scene ends completely before the scene under it is unloaded, and a second Unload
  // throws.
  garden->Unload();
  EXPECT_EQ(Take(), (Lines{"Garden prepare", "Garden dispose", "unload guest/scenes/garden"}));
  EXPECT_THROW(garden->Unload(), rt::InvalidOperationException);
  // A step after its launch breaks the switch off.
  Scene::AddDefaultMiddleware(New<Scene::ActionMiddleware>([] { throw rt::OperationCanceledException(); },
                                                           Scene::MiddlewareProcessPhase::Complete));
  // The sub-scene was already launched when the middleware throws, so it is disposed of again and
  // none stays current.
  EXPECT_THROW(loop.Run(SSceneHelper::EasyLaunchSubScene<Garden>("scenes/garden")), rt::OperationCanceledException);
  EXPECT_EQ(Take().back(), "Garden dispose");
  EXPECT_FALSE(SSubScene::GetHasCurrent());
  // Middleware and current sub app are static and would otherwise reach into later tests.
  Scene::RemoveDefaultMiddleware<Scene::ActionMiddleware>();
  ZQV::Impl::Scene::ISubApps::Current = nullptr;
}

}  // namespace frwk_tests

RT_CLASS(CrossLoading::LoadingAnimation, RT_BASES(ZQV::Scene::ISwitchSceneAnimation));
