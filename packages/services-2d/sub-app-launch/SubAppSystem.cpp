/*
 * Holds the list of loaded sub-apps, the current one and the pluggable services, and runs
 * launches, switches and unloads over them. A launch asks the loader for a sub-app, appends it to
 * the list and then starts it up; an unload releases the resources and erases it. The list can
 * change during a wait, so the loops that wait between unloads go over a copy and check again
 * before each one. Questions about installed files go to the manager. Configure has to supply a
 * loader before the first launch.
 */
#include "services-2d/sub-app-launch/SubAppSystem.h"

#include "engine/core/DescribeCalls.h"
#include "engine/core/StateReset.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::SubAppSys {

RT_CLASS(ISubAppLoader);
RT_CLASS(ISubAppResPreloader);
RT_CLASS(ISubAppManager);
RT_CLASS(ISubAppDownloadDetail, RT_BASES(App::Util::IYieldableAndAwaitable, rt::IDisposable), RT_GETTER(SubAppId),
         RT_GETTER(Progress), RT_PROPERTY(PercentStep), RT_PROPERTY(TimeStep), RT_METHOD(StartDownload),
         RT_METHOD(Stop), RT_METHOD(SetCallbacks), RT_METHOD(SetSetpCallbacks), RT_METHOD(SetCustomCallBack));
RT_CLASS(SubAppSystem);

namespace {

SubAppSystem::IOCShell iocShell;
std::vector<rt::Ref<SubApp>> _loadedSubApps;
rt::Ref<SubApp> currentSubApp;

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  iocShell = {};
  // The exchange empties the list first and destroys the old elements afterwards, so code that
  // runs during their destruction finds an empty list and not a half-cleared one.
  std::exchange(_loadedSubApps, {});
  currentSubApp = nullptr;
});

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<SubAppSystem>(); }

bool IsLoaded(const rt::Ref<SubApp>& subApp) { return std::ranges::count(_loadedSubApps, subApp) > 0; }

// Appends what the loader gave and passes it on. Null is not entered, so code that walks the list
// need not check its elements.
rt::Ref<SubApp> Enter(rt::Ref<SubApp> subApp) {
  if (subApp) _loadedSubApps.push_back(subApp);
  return subApp;
}

rt::Task<bool> UnloadIfFound(rt::Ref<SubApp> subApp) {
  if (subApp) co_await SubAppSystem::UnloadAsync(subApp);
  co_return bool(subApp);
}

// Waits for the end of the task and then looks at its error. Launch forgets the task returned
// here, so the log is where a failed launch shows up.
rt::Task<> LogFailure(rt::Task<> task) {
  co_await task.End();
  if (task.GetError()) Logger()->Error(rt::ToText(task.GetError()));
}

// Gives the result type's default when there is no manager.
template <class R, class... P, class... A>
R AskManager(R (ISubAppManager::*question)(P...), const A&... arguments) {
  // The local reference keeps the manager alive during the call, even if Configure replaces it
  // meanwhile. For operations that return void, R() is a void expression, so the same line serves
  // Delete too.
  rt::Ref<ISubAppManager> manager = iocShell.subAppManager;
  return manager ? (*manager.*question)(arguments...) : R();
}

}  // namespace

// Hands out the stored shell itself, so a caller can set one service and leave the others as they
// are.
void SubAppSystem::Configure(const rt::Action<IOCShell&>& configure) {
  if (configure) configure(iocShell);
}

rt::Ref<ISubAppLoader> SubAppSystem::GetLoader() {
  if (!iocShell.subAppLoader) throw rt::NullReferenceException("请提前设置好SubAppLoader");
  return iocShell.subAppLoader;
}

rt::Ref<ISubAppResPreloader> SubAppSystem::GetResPreloader() { return iocShell.subAppResPreloader; }
rt::Ref<ISubAppManager> SubAppSystem::GetManager() { return iocShell.subAppManager; }
rt::Ref<SubApp> SubAppSystem::GetCurrentSubApp() { return currentSubApp; }
void SubAppSystem::SetCurrentSubApp(rt::Ref<SubApp> subApp) { currentSubApp = std::move(subApp); }
std::vector<rt::Ref<SubApp>> SubAppSystem::GetLoadedSubApps() { return _loadedSubApps; }

rt::Ref<SubApp> SubAppSystem::GetSubApp(const std::string& subAppId) {
  // With two sub-apps of one id this finds the one listed first, so repeated unloads by id take
  // them oldest first.
  auto found = std::ranges::find(_loadedSubApps, subAppId, &SubApp::GetId);
  return found == _loadedSubApps.end() ? nullptr : *found;
}

rt::Ref<SubApp> SubAppSystem::GetSubAppByPath(const std::string& subAppPath) {
  Logger()->CrashReportFormat("GetSubAppByPath 33: len: {0}", _loadedSubApps.size());
  for (const rt::Ref<SubApp>& subApp : _loadedSubApps) {
    // An exact comparison: another letter case or a trailing slash makes a different path.
    if (subApp->GetLaunchArgs()->GetResourceRoot() == subAppPath) return subApp;
  }
  return nullptr;
}

bool SubAppSystem::IsSubAppValid(const rt::Ref<SubApp>& subApp) {
  // Relies on Unloaded being the last value of StateValue. Only the state counts here, not the
  // list: a sub-app that was erased while still Starting passes as valid.
  return subApp && subApp->GetState() < StateValue::Unloaded;
}

rt::Task<rt::Ref<SubApp>> SubAppSystem::CreateAsync(std::string subAppId, SubAppLaunchMode launchMode) {
  // Runs inside the coroutine, so a missing loader becomes the error of the returned task and is
  // not thrown at the caller directly.
  rt::Ref<ISubAppLoader> loader = GetLoader();
  // The sub-app is listed when its loading has ended. Of two overlapping launches, the one that
  // finishes first comes first in the list.
  if (loader->IsAsyncLoader()) co_return Enter(co_await loader->LoadAsync(subAppId, launchMode));
  co_return Enter(loader->Load(subAppId, launchMode));
}

rt::Task<rt::Ref<SubApp>> SubAppSystem::CreateAsyncByPath(std::string subAppId, std::string subAppPath,
                                                          SubAppLaunchMode launchMode) {
  rt::Ref<ISubAppLoader> loader = GetLoader();
  if (loader->IsAsyncLoader()) co_return Enter(co_await loader->LoadAsyncByPath(subAppId, subAppPath, launchMode));
  co_return Enter(loader->LoadByPath(subAppId, subAppPath, launchMode));
}

rt::Task<rt::Ref<SubApp>> SubAppSystem::LaunchAsync(std::string subAppId, SubAppLaunchMode launchMode) {
  rt::Ref<SubApp> subApp = co_await CreateAsync(subAppId, launchMode);
  // By now the sub-app is in the list, and it stays there if the preload throws.
  if (subApp) co_await subApp->StartupAsync();
  co_return subApp;
}

rt::Task<rt::Ref<SubApp>> SubAppSystem::LaunchAsyncByPath(std::string subAppId, std::string subAppPath,
                                                          SubAppLaunchMode launchMode) {
  Logger()->CrashReport("LaunchAsyncByPath: 111");
  rt::Ref<SubApp> subApp = co_await CreateAsyncByPath(subAppId, subAppPath, launchMode);
  // The last number tells whether the loader gave a sub-app: 112 if it did, 113 if not. 222
  // follows in both cases, unless the startup throws.
  Logger()->CrashReport(subApp ? "LaunchAsyncByPath: 112" : "LaunchAsyncByPath: 113");
  if (subApp) co_await subApp->StartupAsync();
  Logger()->CrashReport("LaunchAsyncByPath: 222");
  co_return subApp;
}

void SubAppSystem::Launch(const std::string& subAppId, SubAppLaunchMode launchMode) {
  LogFailure(LaunchAsync(subAppId, launchMode)).Forget();
}

rt::Task<> SubAppSystem::TrySwitch(rt::Ref<SubApp> subApp) {
  if (!subApp) throw rt::ArgumentNullException("subApp");
  if (!IsLoaded(subApp)) throw rt::InvalidOperationException("当前subapp并不存在与LoadedSubApps列表当初，请排查");
  // Set before the first wait, so that an older switch that is still unloading sees the new target
  // and spares it.
  currentSubApp = subApp;
  if (subApp->GetLaunchMode() == SubAppLaunchMode::Multiple) co_return;
  // Each unload erases from the list, so the loop needs a copy. With a, m, b, c loaded, m being
  // Multiple and c the target, it visits c, b, m, a, skips c and m, and unloads b before a.
  for (const rt::Ref<SubApp>& other : std::vector(_loadedSubApps.rbegin(), _loadedSubApps.rend())) {
    if (other == subApp || other->GetLaunchMode() == SubAppLaunchMode::Multiple) continue;
    // During an earlier unload the list may have changed, and another switch may have made this one current.
    if (IsSubAppValid(subApp) && IsLoaded(other) && other != currentSubApp) co_await other->UnloadAsync();
  }
}

rt::Task<> SubAppSystem::UnloadAsync(rt::Ref<SubApp> subApp) {
  // A sub-app marked Unloaded is not released a second time but is still erased. If the release
  // throws, the erase is not reached and the sub-app stays listed.
  if (IsSubAppValid(subApp)) co_await subApp->UnloadAsyncInternal();
  std::erase(_loadedSubApps, subApp);
}

// Not a coroutine itself: the lookup happens during the call, and the task then holds the sub-app
// it found, whatever happens to the list.
rt::Task<bool> SubAppSystem::UnloadAsync(std::string subAppId) { return UnloadIfFound(GetSubApp(subAppId)); }

rt::Task<bool> SubAppSystem::UnloadAsyncByPath(std::string subAppPath) {
  return UnloadIfFound(GetSubAppByPath(subAppPath));
}

rt::Task<> SubAppSystem::ClearAsync() {
  // The getter returns a copy, so erasing is harmless to the loop. A sub-app that is created
  // during one of the waits is not in the copy and stays loaded.
  for (const rt::Ref<SubApp>& subApp : GetLoadedSubApps()) {
    if (IsLoaded(subApp)) co_await UnloadAsync(subApp);
  }
}

void SubAppSystem::Unload(rt::Ref<SubApp> subApp) {
  if (IsSubAppValid(subApp)) subApp->UnloadAsyncInternal().Forget();
  std::erase(_loadedSubApps, subApp);
}

bool SubAppSystem::Unload(const std::string& subAppId) {
  rt::Ref<SubApp> subApp = GetSubApp(subAppId);
  // Null passes through without effect, so the lookup needs no check. The local reference still
  // gives the answer after the list has dropped the sub-app.
  Unload(subApp);
  return bool(subApp);
}

bool SubAppSystem::UnloadByPath(const std::string& subAppPath) {
  rt::Ref<SubApp> subApp = GetSubAppByPath(subAppPath);
  Unload(subApp);
  return bool(subApp);
}

void SubAppSystem::Clear() {
  // Goes over the copy that the getter returns, since each Unload erases from the list itself.
  for (const rt::Ref<SubApp>& subApp : GetLoadedSubApps()) Unload(subApp);
}

rt::Ref<ISubAppDownloadDetail> SubAppSystem::Download(const std::string& id) {
  return AskManager(&ISubAppManager::Download, id);
}
bool SubAppSystem::IsInstalled(const std::string& id) { return AskManager(&ISubAppManager::IsInstalled, id); }
bool SubAppSystem::IsInstalledByPath(const std::string& path) {
  return AskManager(&ISubAppManager::IsInstalledByPath, path);
}
bool SubAppSystem::CheckVersion(const std::string& id, bool isToast) {
  return AskManager(&ISubAppManager::CheckVersion, id, isToast);
}
bool SubAppSystem::CheckMD5(const std::string& id, bool isToast) {
  return AskManager(&ISubAppManager::CheckMD5, id, isToast);
}
bool SubAppSystem::IsBuildInModule(const std::string& id) { return AskManager(&ISubAppManager::IsBuildInModule, id); }
bool SubAppSystem::IsForceValid(const std::string& id) { return AskManager(&ISubAppManager::IsForceValid, id); }
void SubAppSystem::Delete(const std::string& id) { AskManager(&ISubAppManager::Delete, id); }
void SubAppSystem::DeleteByPath(const std::string& path) { AskManager(&ISubAppManager::DeleteByPath, path); }
void SubAppSystem::DeleteTemp(const std::string& id) { AskManager(&ISubAppManager::DeleteTemp, id); }

rt::Task<bool> SubAppSystem::NeedsUpdate(std::string id) {
  // Makes a finished task with the answer false, where AskManager would give a default-made Task.
  if (!GetManager()) co_return false;
  // The temporary reference lives until the whole expression ends, which keeps the manager alive
  // through the wait.
  co_return co_await GetManager()->NeedsUpdate(id);
}
rt::Task<bool> SubAppSystem::NeedsUpdateByPath(std::string path) {
  if (!GetManager()) co_return false;
  co_return co_await GetManager()->NeedsUpdateByPath(path);
}
std::string SubAppSystem::LoadVersion(const std::string& id) {
  // Both a missing manager and a manager that knows no version end in an empty optional, and so in
  // "0.0.0".
  return AskManager(&ISubAppManager::LoadVersion, id).value_or(SubAppVersionInfo::EmptyVersion);
}
int SubAppSystem::GetModuleSizeMB(const std::string& id) {
  // The integer division rounds down: 3145727 bytes, one less than 3 MB, give 2, and anything
  // under 1048576 gives 0.
  return AskManager(&ISubAppManager::GetModuleSizeByte, id) / (1 << 20);
}
std::optional<std::string> SubAppSystem::GetSubAppResourceRoot(const std::string& id) {
  // Lets the caller tell a missing manager from one that answers with an empty path.
  if (!GetManager()) return std::nullopt;
  return GetManager()->GetSubAppResourceRoot(id);
}

}  // namespace Kestrum::SubAppSys
