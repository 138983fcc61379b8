#pragma once
#include "services-2d/sub-app-launch/ISubAppServices.h"

namespace Kestrum::SubAppSys {

// Launches and unloads the 2D games' sub-apps through three services that the launcher plugs in. Main thread only.
//
//   auto subApp = co_await SubAppSystem::LaunchAsync("farm", SubAppLaunchMode::Single);
//   co_await SubAppSystem::TrySwitch(subApp);
class SubAppSystem {
 public:
  RT_RECORD(SubAppSystem)
  struct IOCShell {
    rt::Ref<ISubAppLoader> subAppLoader;
    rt::Ref<ISubAppResPreloader> subAppResPreloader;
    rt::Ref<ISubAppManager> subAppManager;
  };
  static void Configure(const rt::Action<IOCShell&>& configure);
  // Throws NullReferenceException when there is none.
  static rt::Ref<ISubAppLoader> GetLoader();
  // These may return none.
  static rt::Ref<ISubAppResPreloader> GetResPreloader();
  static rt::Ref<ISubAppManager> GetManager();
  static rt::Ref<ISubAppManager> GetSubAppManager() { return GetManager(); }

  // No unload changes the current sub-app.
  static rt::Ref<SubApp> GetCurrentSubApp();
  static void SetCurrentSubApp(rt::Ref<SubApp> subApp);
  // Returns them in the order of their creation.
  static std::vector<rt::Ref<SubApp>> GetLoadedSubApps();
  static rt::Ref<SubApp> GetSubApp(const std::string& subAppId);
  static rt::Ref<SubApp> GetSubAppByPath(const std::string& subAppPath);
  static bool IsSubAppValid(const rt::Ref<SubApp>& subApp);

  // These give none when the loader does. Creating an id twice gives two sub-apps.
  static rt::Task<rt::Ref<SubApp>> CreateAsync(std::string subAppId, SubAppLaunchMode launchMode);
  static rt::Task<rt::Ref<SubApp>> CreateAsyncByPath(std::string subAppId, std::string subAppPath,
                                                     SubAppLaunchMode launchMode);
  // These create the sub-app and start it up.
  static rt::Task<rt::Ref<SubApp>> LaunchAsync(std::string subAppId, SubAppLaunchMode launchMode);
  static rt::Task<rt::Ref<SubApp>> LaunchAsyncByPath(std::string subAppId, std::string subAppPath,
                                                     SubAppLaunchMode launchMode);
  // Launches without waiting, and logs a failure.
  static void Launch(const std::string& subAppId, SubAppLaunchMode launchMode);
  // Makes a loaded sub-app the current one. A Single one unloads the other Single ones, the newest first.
  static rt::Task<> TrySwitch(rt::Ref<SubApp> subApp);

  // With these the sub-app leaves the list when its resources are released. False means that there is no such one.
  static rt::Task<> UnloadAsync(rt::Ref<SubApp> subApp);
  static rt::Task<bool> UnloadAsync(std::string subAppId);
  static rt::Task<bool> UnloadAsyncByPath(std::string subAppPath);
  static rt::Task<> ClearAsync();
  // With these it leaves at once, while the release goes on.
  static void Unload(rt::Ref<SubApp> subApp);
  static bool Unload(const std::string& subAppId);
  static bool UnloadByPath(const std::string& subAppPath);
  static void Clear();

  // The rest asks the manager. Without one the answer is none, false, 0 or the version "0.0.0".
  static rt::Ref<ISubAppDownloadDetail> Download(const std::string& id);
  static bool IsInstalled(const std::string& id);
  static bool IsInstalledByPath(const std::string& path);
  static bool CheckVersion(const std::string& id, bool isToast);
  static bool CheckMD5(const std::string& id, bool isToast);
  static bool IsBuildInModule(const std::string& id);
  static bool IsForceValid(const std::string& id);
  static void Delete(const std::string& id);
  static void DeleteByPath(const std::string& path);
  static void DeleteTemp(const std::string& id);
  static rt::Task<bool> NeedsUpdate(std::string id);
  static rt::Task<bool> NeedsUpdateByPath(std::string path);
  static std::string LoadVersion(const std::string& id);
  static int GetModuleSizeMB(const std::string& id);
  static std::optional<std::string> GetSubAppResourceRoot(const std::string& id);
};

}  // namespace Kestrum::SubAppSys
