/*
 * Takes sub-apps from the loader through launch, switch and unload, and keeps the list of loaded
 * ones and the current one in static state. The launches that return at once run a coroutine
 * inside WatchLaunch, which tells of a failure that leaves nothing running, and inside LogErrors,
 * which logs it. A sub-app enters the list in CreateSubApp, before its start, becomes current in
 * TrySwitch, which unloads those it replaces, and leaves the list in UnloadAsync. A custom launch
 * also ends earlier starts before it changes the folders that all sub-apps share.
 */
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/tasks/Time.h"
#include "foundation/core3d/SubAppInfo.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/sub-app-system/registry/PreparedUpdate.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace Kestrum::Nimbo::SubAppSys {

RT_CLASS(ISubAppStageHandler);
RT_CLASS(ISubAppLoader);
RT_CLASS(ISubAppResPreloader);
RT_CLASS(ISubAppCastingHandler);
RT_CLASS(ISubAppManager);
RT_CLASS(ISubAppInfoCaching);

using Zaziv::Core3D::SubAppInfo;

namespace {

// Turns the null of a loader that makes nothing into an exception, so the launch task fails and
// its steps need no check.
rt::Ref<SubApp> Create(const std::string& appId, SubAppLaunchMode mode) {
  if (rt::Ref<SubApp> subApp = SubAppSystem::CreateSubApp(appId, mode)) return subApp;
  const std::string problem = "不存在subAppId名为：\"" + appId + "\"的子包";
  ZQV::Log::Error(problem);
  throw rt::Exception(problem);
}

// With three entries, index 2 picks the last one, while 3 or the default -1 leaves the key as the
// loader set it. It has to run before StartupAsync, since the arguments may change only until the
// start.
void ChooseEntry(const rt::Ref<SubApp>& subApp, int entryIndex) {
  const auto& setting = subApp->GetAppSetting();
  if (setting && entryIndex >= 0 && size_t(entryIndex) < setting->entries.size())
    subApp->GetLaunchArgs()->EntryResKey = setting->entries[entryIndex].resKey;
}

// Such a launch has not made its sub-app yet, so neither the loaded list nor IsAnyStartGoingOn
// shows it.
int waitingLaunches = 0;  // for earlier starts to end
const rt::StateReset reset(rt::Until::ProcessEnds, [] { waitingLaunches = 0; });

// Each sub-app has its own copies of the handlers, so clearing the global list alone would leave
// loaded sub-apps calling into a module that goes away.
const rt::ModuleRelease release([](const rt::Module& module) {
  rt::TakeOut(SubAppSystem::StageHandlers, rt::IsOf(module));
  for (const rt::Ref<SubApp>& subApp : SubAppSystem::GetLoadedSubApps()) subApp->RemoveStageHandlersOf(module);
});

// Covers a custom launch that still waits, a start that has not ended, and a loaded sub-app whose
// scene switch is still going on.
bool IsAnyLaunchUnderWay() {
  auto waitsForItsScene = [](const rt::Ref<SubApp>& subApp) {
    const auto& session = subApp->GetSwitchSession();
    return session && session->GetState() != ZQV::Scene::SwitchSessionState::Ended;
  };
  return waitingLaunches > 0 || SubApp::IsAnyStartGoingOn() ||
         std::ranges::any_of(SubAppSystem::GetLoadedSubApps(), waitsForItsScene);
}

// Passes no failure on, which lets TrySwitch go on to the next sub-app when one unload fails. A
// cancelled task is not logged.
rt::Task<> LogErrors(rt::Task<> task) {
  co_await task.End();
  if (task.GetStatus() == rt::TaskStatus::Faulted) rt::LogException(task.GetError());
}

// A start that went on would read from the new folders, and unload the sub-app that replaces it.
rt::Task<> EndEarlierStarts() {
  // The destructor counts down even when the wait below throws, so a failed wait does not look
  // like a launch under way for good.
  struct Waiting {
    Waiting() { ++waitingLaunches; }
    ~Waiting() { --waitingLaunches; }
  } waiting;
  // The deadline is a point in time, not a length: called at second 120, it gives up at 125.
  co_await SubApp::EndStarts(rt::Time::GetAwakeTime() + SubApp::kEndingTime, Zaziv::DidavUrezi::GetGameExitToken());
}

rt::Task<> LaunchByIndex(std::string appId, SubAppSystem::Animation animation, SubAppLaunchMode mode, int entryIndex) {
  rt::Log(rt::Format("[SubAppSystem] Launch. appId：{0}, mode：{1}, entryIndex：{2}", appId, mode, entryIndex));
  rt::Ref<SubApp> subApp = Create(appId, mode);
  ChooseEntry(subApp, entryIndex);
  co_await subApp->StartupAsync(std::move(animation));
}

rt::Task<> LaunchByKey(std::string appId, std::string resKey, SubAppSystem::Animation animation,
                       SubAppLaunchMode mode) {
  rt::Ref<SubApp> subApp = Create(appId, mode);
  if (!resKey.empty()) subApp->GetLaunchArgs()->EntryResKey = resKey;
  co_await subApp->StartupAsync(std::move(animation));
}

// Of the folders that are set now.
rt::Ref<SubApp> CreateCustom(const std::string& appId, int entryIndex) {
  // The record must be read anew before Create, so that the loader works from the folders just
  // set.
  SubAppMan::GetData(appId, true)->RefreshInfo();
  rt::Ref<SubApp> subApp = Create(appId, SubAppLaunchMode::Single);
  ChooseEntry(subApp, entryIndex);
  // A reference, so a dictionary made here lands in the launch arguments themselves.
  rt::Ref<Brio::KSJsonDictionary>& options = subApp->GetLaunchArgs()->Options;
  if (!options) options = rt::New<Brio::KSJsonDictionary>();
  // The insert fails when the key is there already, and the launch then fails instead of running
  // with another path.
  if (!options->insert("custom_path", rt::New<Brio::KSJsonObject>(SubAppMan::CustomDataFolder)))
    throw rt::ArgumentException("The launch options hold \"custom_path\" already: " + appId);
  return subApp;
}

rt::Task<> LaunchFromFolder(std::string appId, std::string customPath, SubAppSystem::RelationPaths relationPaths,
                            SubAppSystem::Animation animation, int entryIndex) {
  co_await EndEarlierStarts();
  if (ZQV::Scene::HasSession()) ZQV::Scene::GetCurrentSession()->Dispose();
  // The old values are taken only after the wait, when no earlier start needs them any more. No
  // co_await follows until the sub-app is made, so no other coroutine on this thread can run in
  // between.
  std::string folderBefore = std::exchange(SubAppMan::CustomDataFolder, customPath);
  SubAppSystem::RelationPaths pathsBefore = std::exchange(SubAppMan::RelationSubPaths, std::move(relationPaths));
  // The folder is this sub-app's own, whatever its structure file says, and while that cannot be read.
  SubAppMan::RelationSubPaths.insert(appId, customPath);
  rt::Ref<SubApp> subApp;
  try {
    subApp = CreateCustom(appId, entryIndex);
  } catch (...) {
    // The sub-app that still runs leads to others, and maybe to this one.
    SubAppMan::CustomDataFolder = std::move(folderBefore);
    SubAppMan::RelationSubPaths = std::move(pathsBefore);
    // CreateCustom may have refreshed the record from the new folder, so it is read again once the
    // old folders are back.
    SubAppMan::GetData(appId, true)->RefreshInfo();
    throw;
  }
  // This is outside the try: once the sub-app is made, a failing start leaves the new folders set.
  co_await subApp->StartupAsync(std::move(animation));
}

}  // namespace

// Waits for the end first, judges what is left, and hands the launch's own result or error on at
// the last line. If "hall" still runs when another launch fails, nobody is told; if "hall" was
// unloaded already and nothing else is starting, OnLaunchFailed is called. A cancelled launch is
// not reported.
rt::Task<> SubAppSystem::WatchLaunch(rt::Task<> launch) {
  co_await launch.End();
  const rt::Ref<SubApp> current = GetCurrentSubApp();
  const bool isRunning = current && current->GetState() == SubApp::StateValue::Running;
  // Called through a copy, so the callback may replace or clear OnLaunchFailed while it runs.
  const rt::Action<> tell = OnLaunchFailed;
  if (launch.GetStatus() == rt::TaskStatus::Faulted && !IsAnyLaunchUnderWay() && !isRunning && tell) rt::Guarded(tell);
  launch.GetResult();
}

// Adding a handler twice keeps one entry. Sub-apps made earlier do not get it.
void SubAppSystem::AddGlobalStageHandler(const rt::Ref<ISubAppStageHandler>& handler) {
  if (!handler) throw rt::ArgumentNullException("handler");
  if (std::ranges::find(StageHandlers, handler) == StageHandlers.end()) StageHandlers.push_back(handler);
}
void SubAppSystem::RemoveGlobalStageHandler(const rt::Ref<ISubAppStageHandler>& handler) {
  if (handler) std::erase(StageHandlers, handler);
}

const rt::Ref<ISubAppLoader>& SubAppSystem::GetSubAppLoader() {
  if (!_subAppLoader) throw rt::NullReferenceException("请提前设置好SubAppLoader");
  return _subAppLoader;
}

void SubAppSystem::ClearEverything() {
  // The exchange empties the list before the old elements are destroyed, so a destructor that
  // looks at the list finds it empty and not half torn down.
  std::exchange(StageHandlers, {});
  std::exchange(_loadedSubApps, {});
  _subAppLoader = nullptr;
  SubAppResPreloader = nullptr;
  SubAppCastingHandler = nullptr;
  Manager = nullptr;
  OnLaunchFailed = nullptr;
  _lastLaunchArgs = nullptr;
  ZQV::Impl::Scene::ISubApps::Current = nullptr;
}

// Returns the first match in order of making. Until TrySwitch has unloaded an earlier run of the
// same id, that is the earlier run and not the new one.
rt::Ref<SubApp> SubAppSystem::GetSubApp(const std::string& appId) {
  if (appId.empty()) throw rt::ArgumentNullException("appId");
  if (appId == "main") throw rt::NotSupportedException("禁止使用\"main\"作为子包id，必须使用全称，如10.main等等");
  auto found =
      std::ranges::find(_loadedSubApps, appId, [](const rt::Ref<SubApp>& subApp) { return subApp->GetAppId(); });
  return found == _loadedSubApps.end() ? nullptr : *found;
}

// A sub-app counts as having content once its ResIndexer is set; one that is merely listed does
// not.
bool SubAppSystem::IsBesideOthers(const rt::Ref<SubApp>& subApp) {
  return std::ranges::any_of(_loadedSubApps, [&](const auto& each) { return !(each == subApp) && each->ResIndexer; });
}

// Relies on Unloaded being the highest state: Loaded, Starting and Running are all valid, and null
// is not.
bool SubAppSystem::IsSubAppValid(const rt::Ref<SubApp>& subApp) {
  return subApp && subApp->GetState() < SubApp::StateValue::Unloaded;
}

// The coroutines take their strings by value, since the caller's references may be gone before a
// launch that nobody waits for ends.
void SubAppSystem::Launch(const std::string& appId, Animation animation, SubAppLaunchMode mode, int entryIndex) {
  LogErrors(WatchLaunch(LaunchByIndex(appId, std::move(animation), mode, entryIndex))).Forget();
}
void SubAppSystem::Launch(const std::string& appId, const std::string& resKey, Animation animation,
                          SubAppLaunchMode mode) {
  LogErrors(WatchLaunch(LaunchByKey(appId, resKey, std::move(animation), mode))).Forget();
}
void SubAppSystem::LaunchCustom(const std::string& appId, const std::string& customPath, RelationPaths relationPaths,
                                Animation animation, int entryIndex) {
  const rt::Task<> launch =
      LaunchFromFolder(appId, customPath, std::move(relationPaths), std::move(animation), entryIndex);
  LogErrors(WatchLaunch(launch)).Forget();
}

rt::Ref<SubApp> SubAppSystem::CreateSubApp(const std::string& appId, SubAppLaunchMode launchMode) {
  // An update may have waited for the last run to end. A record that a custom launch gives no folder keeps its old one.
  const SubAppMan::Data data = SubAppMan::GetData(appId, true);
  const std::string folder = data->GetWritableFolder();
  // The refresh comes before LoadApp, so the loader sees the updated info. It is skipped when the
  // record's folder differs from the one the current settings give.
  if (PreparedUpdate::IsReady(folder) && folder == SubAppMan::GetWritableFolder(data->GetAppId())) data->RefreshInfo();
  rt::Ref<SubApp> subApp = GetSubAppLoader()->LoadApp(appId, launchMode);
  // TrySwitch refuses a sub-app that is not listed, so this must happen before the start.
  if (subApp) _loadedSubApps.push_back(subApp);
  return subApp;
}

rt::Task<> SubAppSystem::TrySwitch(rt::Ref<SubApp> subApp) {
  if (!subApp) throw rt::ArgumentNullException("subApp");
  if (std::ranges::find(_loadedSubApps, subApp) == _loadedSubApps.end())
    throw rt::InvalidOperationException("当前subapp并不存在与LoadedSubApps列表当初，请排查");
  // Read before the current one is replaced; null when there was none.
  _lastLaunchArgs = _currentSubApp ? _currentSubApp->GetLaunchArgs() : nullptr;
  // Set before the others are unloaded: UnloadAsync clears the current id and version only for the
  // current sub-app, so the old one's unload leaves the new values alone.
  _currentSubApp = subApp;
  if (IsCurrentValid()) {
    SubAppInfo::CurrentSubAppId = subApp->GetAppId();
    rt::Ref<SubAppVersionInfo> version = subApp->GetVersionInfo();
    SubAppInfo::CurrentSubAppVersion = version ? version->GetVersion() : "";
  }
  // Catalogs, code and channel go by app id: there is one run of each, whatever the mode.
  for (const rt::Ref<SubApp>& other : std::vector(_loadedSubApps))
    if (!(other == subApp) && other->GetAppId() == subApp->GetAppId()) co_await LogErrors(other->UnloadAsync());
  // A Multiple launch has ended only earlier runs of its own id, and leaves all others running.
  if (subApp->GetLaunchMode() == SubAppLaunchMode::Multiple) co_return;

  // Goes by index from the newest, because each unload removes an element and the list may change
  // during the wait. With [A, B, C] and C new, C is skipped, B goes, then A at index 0.
  for (size_t i = _loadedSubApps.size(); i-- > 0;) {
    // Checked anew after each wait: the list may have shrunk below the index, and if the new
    // sub-app was itself unloaded meanwhile, the rest are left alone.
    if (i >= _loadedSubApps.size() || !IsSubAppValid(subApp)) continue;
    rt::Ref<SubApp> other = _loadedSubApps[i];
    if (other == subApp || other->GetLaunchMode() == SubAppLaunchMode::Multiple) continue;
    co_await LogErrors(other->UnloadAsync());
  }
}

rt::Task<bool> SubAppSystem::UnloadAsync(std::string appId) {
  rt::Ref<SubApp> subApp = GetSubApp(appId);
  if (!subApp) co_return false;
  co_await UnloadAsync(std::move(subApp));
  co_return true;
}

rt::Task<> SubAppSystem::UnloadAsync(rt::Ref<SubApp> subApp) {
  // Done even for null or an unloaded sub-app, so a time scale that a game has set does not
  // outlast it.
  rt::Time::SetTimeScale(1);
  if (IsSubAppValid(subApp)) {
    co_await subApp->UnloadAsyncInternal();
    rt::Log("[SubAppSystem] UnloadAsyncInternal returned. appId=" + subApp->GetAppId());
  }
  // Removed only after the wait, so GetSubApp still finds the sub-app during its unload and a
  // second call can join in.
  std::erase(_loadedSubApps, subApp);
  // Compared after the wait, since another sub-app may have become current by then, and its id and
  // version must stay.
  if (!subApp || !(subApp == _currentSubApp)) co_return;
  _currentSubApp = nullptr;
  SubAppInfo::CurrentSubAppId = SubAppInfo::CurrentSubAppVersion = "null";
}

// The result tells whether the sub-app was loaded at the call; its unload may still be going on or
// fail later.
bool SubAppSystem::Unload(const std::string& appId) {
  rt::Ref<SubApp> subApp = GetSubApp(appId);
  if (subApp) Unload(subApp);
  return bool(subApp);
}
void SubAppSystem::Unload(const rt::Ref<SubApp>& subApp) { LogErrors(UnloadAsync(subApp)).Forget(); }

// ClearEverything leaves the current sub-app in place, so it is dropped here as well.
const rt::StateReset SubAppSystem::_reset(rt::Until::ProcessEnds, [] {
  ClearEverything();
  _currentSubApp = nullptr;
});

}  // namespace Kestrum::Nimbo::SubAppSys
