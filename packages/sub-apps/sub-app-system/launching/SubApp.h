#pragma once
#include "engine/core/Event.h"
#include "engine/tasks/TaskSource.h"
#include "services/zqv/res/Res.h"
#include "services/zqv/scene/ISubApps.h"
#include "sub-apps/script-engine/HotfixDomain.h"
#include "sub-apps/sub-app-system/launching/LaunchServices.h"
#include "sub-apps/sub-app-system/registry/SubAppManagementData.h"

namespace Kestrum::Nimbo::SubAppSys {

// One launched sub-app, from the moment its loader makes it until it is unloaded.
//
// Its start is a scene switch to its entry scene. On the way there the sub-app before it goes, its assets and its code
// are loaded and its entry class is started. It runs as soon as its scene sends "SceneReady" on the sub-app's channel.
class SubApp : public rt::Object, public ZQV::Impl::Scene::ISubApp {
  RT_OBJECT(SubApp)
  enum class StateValue : int32_t { Loaded = 0, Starting = 1, Running = 2, Unloaded = 3 };
  RT_NESTED_ENUM(StateValue, Loaded, Starting, Running, Unloaded)
  using DisposeEvent = rt::Event<rt::Ref<SubApp>>;
  using Animation = ZQV::Scene::Animation;
  using Entry = Zaziv::Core3D::AppSetting::Entry;

  SubApp(std::string appId, SubAppLaunchMode launchMode, rt::Ref<SubAppLaunchArgs> launchArgs);

  const std::string& GetAppId() const override { return _appId; }
  const std::string& GetId() const { return _appId; }
  StateValue GetState() const { return _state; }
  bool GetIsActive() const { return _state == StateValue::Starting || _state == StateValue::Running; }
  SubAppLaunchMode GetLaunchMode() const { return _launchMode; }
  const rt::Ref<SubAppLaunchArgs>& GetLaunchArgs() const { return _launchArgs; }
  const std::optional<Zaziv::Core3D::AppSetting>& GetAppSetting() const { return _appSetting; }
  const rt::Ref<SubAppManagementData>& GetData() const { return _data; }
  // Returns the version info from the sub-app's files, or null when they have none.
  rt::Ref<SubAppVersionInfo> GetVersionInfo() const { return _data ? _data->GetVersionInfo() : nullptr; }
  // The channel between the sub-app and the app.
  rt::Ref<ZQV::Cast::ICaster> GetCaster() const { return ZQV::Cast::Get(_appId, true); }
  // Returns the domain of the sub-app's code, which only the DomainManager keeps alive. Returns null before the domain
  // is loaded and once it is gone.
  rt::Ref<ScriptEngine::HotfixDomain> GetDomain() const { return m_DomainRef.Lock(); }
  // The scene switch that the start is waiting to end.
  const rt::Ref<ZQV::Scene::ISwitchSession>& GetSwitchSession() const { return _switchSession; }

  DisposeEvent OnDispose;
  rt::Ref<ZQV::Res::IResIndexer> ResIndexer;
  rt::Ref<ZQV::Res::IResIndexer> InterResIndexer;
  rt::Ref<ZQV::Res::IResIndexer> BackResIndexer;

  // Each once.
  void AddStageHandler(const rt::Ref<ISubAppStageHandler>& handler);
  void RemoveStageHandlersOf(const rt::Module& module);
  // The host's start scene comes before the key, and the first entry stands in for a missing one.
  std::optional<Entry> TryGetEntry(const std::string& key) const;

  // Only the first start does anything. Without a token the host's exit cancels it. When the sub-app's code cannot be
  // loaded, the loading screen goes, and the task fails with the reason.
  rt::Task<> StartupAsync(Animation animation = nullptr);
  rt::Task<> StartupAsync(rt::CancelToken token, Animation animation);
  // Whether any sub-app's StartupAsync has not ended yet.
  static bool IsAnyStartGoingOn();
  // Calls all of those off, and waits until they have ended. One that never does so is given up at the deadline, which
  // is a real time since the app's start.
  static rt::Task<> EndStarts(double deadline, rt::CancelToken token = {});
  // So many seconds are enough for them.
  static constexpr double kEndingTime = 5;
  // Tells its code that the end is near, and keeps messages from it.
  void PrepareUnload();
  rt::Task<> UnloadAsync();
  // Unloads the sub-app; only SubAppSystem::UnloadAsync may call this. A second call waits for the first.
  rt::Task<> UnloadAsyncInternal();
  static void PrintDebugInfo();

  // Scene switches use the sub-app through these members.
  bool GetIsStarted() const override { return _state >= StateValue::Running; }
  bool GetIsUnloaded() const override { return _state == StateValue::Unloaded; }
  rt::Task<> StartupAsync(std::string entryResKey, rt::CancelToken token, Animation animation) override;

 private:
  rt::Task<> Start(rt::CancelToken token, Animation animation);
  rt::Task<> SwitchToEntry(std::string sceneKey, rt::CancelToken token, Animation animation);
  // Keeps the error of a step.
  rt::Task<> Try(rt::Task<> step);
  rt::Task<> PrepareStart(rt::CancelToken token);
  rt::Task<> StartupBeforeSceneLoads(std::string sceneName);
  void ThrowIfUnloaded() const;
  rt::Task<> LoadAndStartDomain();
  rt::Task<> StartupAfterSceneLoaded(std::string sceneName);
  rt::Task<> EndStartupSession();
  void EndStartupSessionByEvent();
  rt::Task<> HandleStage(SubAppStageValue stage, rt::CancelToken token);
  rt::Task<> Release();
  rt::Task<> ReleaseContent();
  void Report(const std::string& milestone, const std::string& scene = "") const;
  std::string GetVersionText() const;

  const std::string _appId;
  const SubAppLaunchMode _launchMode;
  const rt::Ref<SubAppLaunchArgs> _launchArgs;
  const std::optional<Zaziv::Core3D::AppSetting> _appSetting;
  const rt::Ref<SubAppManagementData> _data;
  StateValue _state = StateValue::Loaded;
  bool _wasReleased = false;            // its unload has let go of the content, and may still be going on
  rt::TaskSource<> _unloaded{nullptr};  // there from the beginning of its unload
  rt::Ref<ZQV::Scene::ISwitchSession> _switchSession;
  std::exception_ptr _startupError;  // kept here, since scene switches only log what goes wrong in their steps
  std::vector<rt::Ref<ISubAppStageHandler>> _stageHandlers;
  rt::WeakRef<ScriptEngine::HotfixDomain> m_DomainRef;
};

}  // namespace Kestrum::Nimbo::SubAppSys
