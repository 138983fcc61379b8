#pragma once
#include "engine/core/StateReset.h"
#include "sub-apps/sub-app-system/launching/SubApp.h"

namespace Kestrum::Nimbo::SubAppSys {

// Launches sub-apps, knows those that are loaded and which of them is the current one, and unloads them.
//
//   SubAppSystem::Initialize();
//   SubAppSystem::SetSubAppLoader(rt::New<MyLoader>());   and the other services
//   SubAppSystem::Launch("hall");
class SubAppSystem {
 public:
  using Animation = SubApp::Animation;
  using RelationPaths = rt::OrderedMap<std::string, std::string>;

  // What a sub-app hears on its channel before it is unloaded.
  static constexpr const char* MESSAGE_PREPARE_UNLOAD = "SubAppSystem.PrepareUnload";

  // Copied into every sub-app made from now on.
  static inline std::vector<rt::Ref<ISubAppStageHandler>> StageHandlers;
  static void AddGlobalStageHandler(const rt::Ref<ISubAppStageHandler>& handler);
  static void RemoveGlobalStageHandler(const rt::Ref<ISubAppStageHandler>& handler);

  // NullReferenceException while there is none. The other services may be absent.
  static const rt::Ref<ISubAppLoader>& GetSubAppLoader();
  static void SetSubAppLoader(rt::Ref<ISubAppLoader> loader) { _subAppLoader = std::move(loader); }
  static inline rt::Ref<ISubAppResPreloader> SubAppResPreloader;
  static inline rt::Ref<ISubAppCastingHandler> SubAppCastingHandler;
  static inline rt::Ref<ISubAppManager> Manager;

  // Makes scene switches end and launch the scenes of sub-apps from now on.
  static void Initialize();
  // Forgets the services, the stage handlers and the loaded sub-apps, without unloading any sub-app.
  static void ClearEverything();

  // Returns the loaded sub-apps in the order of their making.
  static const std::vector<rt::Ref<SubApp>>& GetLoadedSubApps() { return _loadedSubApps; }
  static rt::Ref<SubApp> GetSubApp(const std::string& appId);
  // Whether another sub-app has content loaded, which this one was launched beside. What is cleared for one then would
  // be taken from the other.
  static bool IsBesideOthers(const rt::Ref<SubApp>& subApp);
  // The one that started last, until it is unloaded.
  static const rt::Ref<SubApp>& GetCurrentSubApp() { return _currentSubApp; }
  static const rt::Ref<SubAppLaunchArgs>& GetLastLaunchArgs() { return _lastLaunchArgs; }
  static bool IsCurrentValid() { return IsSubAppValid(_currentSubApp); }
  static bool IsSubAppValid(const rt::Ref<SubApp>& subApp);

  // A launch has failed that nobody waits for, no other is under way, and the sub-app before it is gone already.
  static inline rt::Action<> OnLaunchFailed;
  // These return at once, and log what goes wrong. The entry is chosen by its number or by its scene; one that does not
  // exist leaves the sub-app's own choice.
  static void Launch(const std::string& appId, Animation animation = nullptr,
                     SubAppLaunchMode mode = SubAppLaunchMode::Single, int entryIndex = -1);
  static void Launch(const std::string& appId, const std::string& resKey, Animation animation, SubAppLaunchMode mode);
  // Launches a sub-app from another data folder, which all sub-apps have from then on. First ends a start or a scene
  // switch that is under way.
  static void LaunchCustom(const std::string& appId, const std::string& customPath, RelationPaths relationPaths = {},
                           Animation animation = nullptr, int entryIndex = -1);

  // Ends as the launch does. When that fails and leaves the child without a game, it calls OnLaunchFailed.
  static rt::Task<> WatchLaunch(rt::Task<> launch);

  // Has the loader make a sub-app and lists it as loaded; start it with SubApp::StartupAsync. Returns null when the
  // loader makes none.
  static rt::Ref<SubApp> CreateSubApp(const std::string& appId, SubAppLaunchMode launchMode);
  // Makes it the current one. Launched in single mode, it unloads all others that were so.
  static rt::Task<> TrySwitch(rt::Ref<SubApp> subApp);

  // Unloads the sub-app. Returns false when the sub-app is not loaded. A call during an unload waits for that unload.
  static rt::Task<bool> UnloadAsync(std::string appId);
  static rt::Task<> UnloadAsync(rt::Ref<SubApp> subApp);
  static bool Unload(const std::string& appId);
  static void Unload(const rt::Ref<SubApp>& subApp);

 private:
  static inline std::vector<rt::Ref<SubApp>> _loadedSubApps;
  static inline rt::Ref<ISubAppLoader> _subAppLoader;
  static inline rt::Ref<SubApp> _currentSubApp;
  static inline rt::Ref<SubAppLaunchArgs> _lastLaunchArgs;
  static const rt::StateReset _reset;
};

}  // namespace Kestrum::Nimbo::SubAppSys
