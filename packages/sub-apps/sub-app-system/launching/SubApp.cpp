/*
 * Carries a sub-app from creation through its start to its unload. StartupAsync takes only a
 * Loaded one and leads to Start, which works in the active scene or opens a switch session whose
 * steps load the code before the target scene and launch the game's scene after it.
 * EndStartupSession, reached at once or through the SceneReady message, is what makes it Running.
 * An unload can overtake a start, so several steps test the state again after waiting, and a
 * failure is kept in _startupError until the session is closed.
 */
#include "sub-apps/sub-app-system/launching/SubApp.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Time.h"
#include "engine/tween/Tweens.h"
#include "foundation/union/BuildVersion.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/script-engine/DomainManager.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace Kestrum::Nimbo::SubAppSys {

RT_CLASS(SubApp, RT_BASES(ZQV::Impl::Scene::ISubApp));

using ScriptEngine::DomainManager;
using Zaziv::DidavUrezi;
using Zaziv::CrashReport::CrashReportHelper;
using Phase = ZQV::Scene::MiddlewareProcessPhase;

namespace {
constexpr const char* kSceneReady = "SceneReady";

const std::string& Require(const std::string& appId) {
  if (appId.empty()) throw rt::ArgumentNullException("appId");
  return appId;
}
rt::Ref<SubAppLaunchArgs> Require(rt::Ref<SubAppLaunchArgs> launchArgs) {
  if (!launchArgs) throw rt::ArgumentNullException("launchArgs");
  return launchArgs;
}

// One source for each start that is going on. StartScope adds and removes them, and EndStarts
// cancels through them.
std::vector<rt::Ref<rt::CancelSource>> starts;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { std::exchange(starts, {}); });

// Cancelling can run code that ends other starts and changes the list, so this walks a copy. A
// source that has left the list meanwhile is skipped, because its StartScope disposes it.
void CancelStarts() {
  for (const rt::Ref<rt::CancelSource>& source : std::vector(starts))
    if (std::ranges::count(starts, source)) source->Cancel();
}

// Resident code stays; the code of games does not.
bool GoesWithItsGame(const SubApp::Animation& animation) {
  if (!animation) return false;
  const rt::Module& code = animation->AsObject().GetType().GetModule();
  if (!code.IsUnloadable()) return false;
  const auto resident = DomainManager::GetDamonDomain(std::string(code.GetMetadata("AppId")));
  // Unloadable code counts as resident only when it is the very assembly of the domain found under
  // its AppId. Another module with the same id still goes with its game.
  return !resident || resident->GetAssembly().Get() != &code;
}

// A game's own loading screen cannot cover the start that ends this game: then the app's own does.
SubApp::Animation ChooseCover(const SubApp::Animation& wanted) {
  // Remembers the last default animation that did not belong to a game, without keeping it alive.
  static rt::WeakRef<ZQV::Scene::ISwitchSceneAnimation> ofApp;
  const SubApp::Animation usual = ZQV::Scene::GetDefaultSwitchSceneAnimation();
  if (!GoesWithItsGame(usual)) ofApp = usual;
  const SubApp::Animation cover = wanted ? wanted : usual, lasting = ofApp.Lock();
  // With nothing wanted and a default that belongs to a game, the remembered one of the app is
  // taken. If that no longer exists, the game's own is used after all.
  return lasting && GoesWithItsGame(cover) ? lasting : cover;
}

// Counts a start as going on for as long as it lives.
struct StartScope {
  // Linked to the caller's token, so either that token or CancelStarts can call the start off.
  explicit StartScope(rt::CancelToken token) : source(rt::CancelSource::Linked({std::move(token)})) {
    starts.push_back(source);
  }
  ~StartScope() {
    // Leaves the list before it is disposed, so that CancelStarts never finds a disposed source
    // there.
    std::erase(starts, source);
    source->Dispose();
  }
  const rt::Ref<rt::CancelSource> source;
};
}  // namespace

// _appSetting is read through _launchArgs, and _data is looked up by _appId. Members are
// initialized in the order of their declaration, so the class must declare those two first.
SubApp::SubApp(std::string appId, SubAppLaunchMode launchMode, rt::Ref<SubAppLaunchArgs> launchArgs)
    : _appId(Require(appId)),
      _launchMode(launchMode),
      _launchArgs(Require(std::move(launchArgs))),
      _appSetting(_launchArgs->AppSetting),
      _data(SubAppMan::GetData(_appId, true)),
      _stageHandlers(SubAppSystem::StageHandlers) {
  rt::Log(rt::Format("[SubApp] Create. appId={0}, launchMode={1}, launchArgs={2}", _appId, _launchMode,
                     _launchArgs->ToString()));
}

void SubApp::AddStageHandler(const rt::Ref<ISubAppStageHandler>& handler) {
  if (!handler) throw rt::ArgumentNullException("handler");
  if (std::ranges::find(_stageHandlers, handler) == _stageHandlers.end()) _stageHandlers.push_back(handler);
}

void SubApp::RemoveStageHandlersOf(const rt::Module& module) { rt::TakeOut(_stageHandlers, rt::IsOf(module)); }

// StartScene, when set, takes precedence over the key. Case is ignored, and without a match the
// first entry is used: with entries "hall" and "shop", the key "SHOP" gives shop, while "x" or an
// empty key gives hall. The result is empty only when there are no entries.
std::optional<SubApp::Entry> SubApp::TryGetEntry(const std::string& key) const {
  const std::string& wanted = DidavUrezi::StartScene.empty() ? key : DidavUrezi::StartScene;
  const std::vector<Entry>& entries = _appSetting->entries;
  auto found = std::ranges::find_if(
      entries, [&](const Entry& entry) { return !wanted.empty() && rt::EqualsIgnoringCase(entry.resKey, wanted); });
  if (found == entries.end()) found = entries.begin();
  std::optional<Entry> entry;
  if (found != entries.end()) entry = *found;
  CrashReportHelper::PrintLog("[3D] GetEntry. appId：" + _appId + ", resKey：" + wanted +
                              ", scene: " + (entry ? entry->resKey : ""));
  return entry;
}

rt::Task<> SubApp::StartupAsync(std::string entryResKey, rt::CancelToken token, Animation animation) {
  _launchArgs->EntryResKey = std::move(entryResKey);
  // On the way back nobody else would see a failure.
  return SubAppSystem::WatchLaunch(StartupAsync(std::move(token), std::move(animation)));
}
rt::Task<> SubApp::StartupAsync(Animation animation) {
  return StartupAsync(DidavUrezi::GetGameExitToken(), std::move(animation));
}

// A call in any state but Loaded returns without an error, though the time scale has been reset by
// then. The other overloads end up here.
rt::Task<> SubApp::StartupAsync(rt::CancelToken token, Animation animation) {
  PrintDebugInfo();
  rt::Time::SetTimeScale(1);
  if (_state != StateValue::Loaded) co_return;
  _state = StateValue::Starting;
  const StartScope start(std::move(token));
  co_await Try(Start(start.source->GetToken(), std::move(animation)));
  if (!_startupError) co_return;
  // An unload does not wait for the start: what came after it goes now.
  if (_wasReleased) co_await ReleaseContent();
  const std::exception_ptr error = std::exchange(_startupError, nullptr);
  // A start that was called off has not failed by finding its sub-app gone.
  if (_state == StateValue::Unloaded) start.source->GetToken().ThrowIfCancelled();
  std::rethrow_exception(error);
}

// Stays true until the StartScope of the last start is gone, or EndStarts gives up on it.
bool SubApp::IsAnyStartGoingOn() { return !starts.empty(); }
rt::Task<> SubApp::EndStarts(double deadline, rt::CancelToken token) {
  // Cancels again after every frame, which also catches starts that began during the wait. Past
  // the deadline the rest are forgotten: they no longer count as going on, even if their
  // coroutines have not ended.
  for (CancelStarts(); IsAnyStartGoingOn() && rt::Time::GetAwakeTime() < deadline; CancelStarts())
    co_await rt::NextFrame(token);
  std::exchange(starts, {});
}

rt::Task<> SubApp::Start(rt::CancelToken token, Animation animation) {
  if (!_appSetting) throw rt::NullReferenceException("The sub-app has no settings: " + _appId);
  Report("20.050.0100 SubApp.Startup.Begin");

  const std::optional<Entry> entry = TryGetEntry(_launchArgs->EntryResKey);
  // The host has named its scene for the game that it loads, not for those that the child goes on to.
  if (!std::exchange(DidavUrezi::StartScene, {}).empty() && entry) _launchArgs->EntryResKey = entry->resKey;
  // Here there is no session, so the token and the animation go unused and a missing entry does
  // not matter. Both halves of the start run one after the other on the active scene.
  if (_launchArgs->NoSceneSwitching) {
    Report("20.050.0200 SubApp.CurrentScene.Resolve");
    const std::string scene = rt::SceneManager::GetActiveScene()->GetPath();
    Report("20.050.0300 SubApp.BeforeSceneLoad.Begin", scene);
    co_await StartupBeforeSceneLoads(scene);
    Report("20.050.0400 SubApp.AfterSceneLoad.Begin", scene);
    co_await StartupAfterSceneLoaded(scene);
  } else if (entry) {
    co_await SwitchToEntry(entry->resKey, std::move(token), std::move(animation));
  } else {
    const std::string problem = "当前subapp: " + _appId + " 没有找到入口场景!";
    CrashReportHelper::PrintLog("[3D] " + problem);
    throw rt::Exception(problem);
  }
}

// Hangs the start's steps into a scene switch and begins it. Success here means that the switch is
// through; the sub-app may still be Starting and wait for its scene.
rt::Task<> SubApp::SwitchToEntry(std::string sceneKey, rt::CancelToken token, Animation animation) {
  Report("20.050.0500 SubApp.SceneSession.Create", sceneKey);
  if (_launchMode == SubAppLaunchMode::Single) animation = ChooseCover(animation);
  rt::Ref<ZQV::Scene::ISwitchSession> session =
      ZQV::Scene::GetOrCreateSessionToken(_appId, sceneKey, token, ZQV::Scene::Tag::Normal, std::move(animation));
  // The loading screen stays until End is called, by EndStartupSession or by the failure branch
  // below.
  session->SetLeaveLoadingMode(ZQV::Scene::LeaveLoadingMode::Manual);
  _switchSession = session;

  // These run while the session begins, which is awaited here: `this` outlives them.
  auto add = [&](Phase phase, ZQV::Scene::AsyncActionMiddleware::Func step) {
    session->AddMiddleware(rt::New<ZQV::Scene::AsyncActionMiddleware>(std::move(step), phase));
  };
  session->AddMiddleware(rt::New<ZQV::Scene::ActionMiddleware>(
      [] {
        if (SubAppSystem::IsCurrentValid()) SubAppSystem::GetCurrentSubApp()->PrepareUnload();
      },
      Phase::PrepareUnloadPrevious));
  add(Phase::BeforeUnloadPrevious, [this, token] { return PrepareStart(token); });
  // Try keeps a failure from breaking the switch: the session goes on to its target scene, and the
  // next step sees _startupError and does nothing.
  add(Phase::BeforeLoadTarget, [this] { return Try(StartupBeforeSceneLoads(_switchSession->GetTargetScene())); });
  add(Phase::AfterLoadTarget, [this] {
    return _startupError ? rt::Task<>::Completed() : Try(StartupAfterSceneLoaded(_switchSession->GetTargetScene()));
  });

  Report("20.050.0600 SubApp.SceneSession.Begin", sceneKey);
  co_await rt::NextTurn();
  co_await Try(session->Begin(token));
  // Begin may end well although one of the steps failed, so the stored error is what decides.
  if (_startupError) {
    // No scene is going to say that it is ready, so the loading screen goes now.
    _switchSession = nullptr;
    if (session->GetState() == ZQV::Scene::SwitchSessionState::SceneLoaded)
      co_await session->End();
    else
      session->Dispose();
    // _startupError stays set. The Try in StartupAsync keeps it, and StartupAsync takes it out
    // once the content is released.
    std::rethrow_exception(_startupError);
  }
  Report("20.050.0700 SubApp.SceneSession.OK", sceneKey);
}

// Stores a failure instead of passing it on, because co_await is not allowed in a catch block and
// the cleanup has to wait for tasks. Only the first one is kept, so a later error that follows
// from it cannot hide the cause. A cancel is stored like any other.
rt::Task<> SubApp::Try(rt::Task<> step) {
  try {
    co_await std::move(step);
  } catch (...) {
    if (!_startupError) _startupError = std::current_exception();
  }
}

rt::Task<> SubApp::PrepareStart(rt::CancelToken token) {
  co_await HandleStage(SubAppStageValue::BeforeStart, std::move(token));
  // Comes after the BeforeStart handlers and before the previous scene is unloaded.
  rt::Tweens::KillAll();
  rt::Log("[SubApp] All tweens were ended. appId=" + _appId);
}

// The order counts: the old scenes go first, then TrySwitch makes room for this sub-app, then its
// assets are loaded, and its code comes last, when it can rely on them. The state is tested after
// the waits in which an unload may have come between.
rt::Task<> SubApp::StartupBeforeSceneLoads(std::string sceneName) {
  CrashReportHelper::PrintLog(rt::Format("[3D] Before Scene Load: {0}, {1}, {2}", _appId, GetVersionText(), sceneName));
  CrashReportHelper::SetCrashTag("SubApp", _appId + "@" + GetVersionText());
  Ferrowick::SWorld::UnloadAllScenes();
  co_await SubAppSystem::TrySwitch(this);
  ThrowIfUnloaded();
  co_await HandleStage(SubAppStageValue::Starting, DidavUrezi::GetGameExitToken());
  // The game before is gone, and what it had set has been put back.
  _appSetting->ApplyCollisionMatrix();
  if (SubAppSystem::SubAppResPreloader) co_await SubAppSystem::SubAppResPreloader->Preload(this);
  ThrowIfUnloaded();
  co_await HandleStage(SubAppStageValue::StartDomainLoading, DidavUrezi::GetGameExitToken());
  co_await LoadAndStartDomain();
}

void SubApp::ThrowIfUnloaded() const {
  if (_state == StateValue::Unloaded)
    throw rt::InvalidOperationException("The sub-app was unloaded while it started: " + _appId);
}

rt::Task<> SubApp::LoadAndStartDomain() {
  rt::Ref<ScriptEngine::HotfixDomain> domain;
  std::exception_ptr error;
  try {
    domain = co_await DomainManager::LoadHotfixAsync(_appId);
  } catch (...) {
    error = std::current_exception();
  }
  if (rt::IsError<rt::OperationCanceledException>(error)) std::rethrow_exception(error);  // the child has left
  if (!domain) {
    const std::string message = "无法通过SubAppSystem加载名为：" + _appId + " 的程序集！";
    ZQV::Log::Error(message);
    // A load that failed passes on its own error. One that merely gave no domain gets the message
    // built above.
    std::rethrow_exception(error ? error : std::make_exception_ptr(rt::Exception(message)));
  }
  // Stored before the test below: if an unload has overtaken the start, ReleaseContent finds the
  // domain only through this reference and removes it.
  m_DomainRef = domain;
  ThrowIfUnloaded();
  // Added before the code starts, so that its first messages already find a listener.
  if (SubAppSystem::SubAppCastingHandler) SubAppSystem::SubAppCastingHandler->AddListeners(GetCaster());
  Report("20.050.0800 SubApp.Domain");
  rt::Task<> started = domain->StartAsync(_launchArgs->Options);
  // Dropped before the wait, so that this coroutine does not hold on to the domain while it
  // starts.
  domain = nullptr;
  co_await std::move(started);
  Report("20.050.0900 SubApp.Domain.OK");
}

// A missing scene is logged but does not stop the start, unless the domain has failed to start as
// well. A scene that is ready ends the start at once; otherwise the SceneReady message does.
rt::Task<> SubApp::StartupAfterSceneLoaded(std::string sceneName) {
  ThrowIfUnloaded();
  co_await HandleStage(SubAppStageValue::StartSceneLoading, DidavUrezi::GetGameExitToken());
  rt::Ref<Ferrowick::SScene> scene = Ferrowick::FRWKSceneLauncher::TryLaunch(sceneName);
  if (!scene) {
    ZQV::Log::Error("当前子包: " + _appId + " 程序集中没有对应场景的可执行代码: scenePath: \"" + sceneName + "\"");
    // The child would look at a world without life.
    if (const auto domain = GetDomain(); domain && domain->HasFailedToStart())
      throw rt::Exception("The sub-app's code has failed to start: " + _appId);
  } else if (!scene->GetIsReady()) {
    // The awaited start returns after this with the state still Starting and the session still
    // open. EndStartupSessionByEvent does the rest.
    GetCaster()->Add(kSceneReady, {this, &SubApp::EndStartupSessionByEvent});
    co_return;
  }
  scene = nullptr;
  co_await EndStartupSession();
}

void SubApp::EndStartupSessionByEvent() {
  // Taken off first, so that a second SceneReady cannot end the same start twice.
  ZQV::Cast::TryRemove(_appId, kSceneReady, {this, &SubApp::EndStartupSessionByEvent});
  EndStartupSession().Forget();
}

// PrepareStarted handlers run while the loading screen is still up. Then the session ends, the
// state becomes Running, and the Started handlers follow.
rt::Task<> SubApp::EndStartupSession() {
  co_await HandleStage(SubAppStageValue::PrepareStarted, DidavUrezi::GetGameExitToken());
  if (_switchSession) co_await _switchSession->End();
  // From here on IsStartOfSubApp no longer matches, so the scene middleware launches the sub-app's
  // further scenes.
  _switchSession = nullptr;
  if (_state != StateValue::Starting) co_return;  // unloaded meanwhile
  _state = StateValue::Running;
  co_await HandleStage(SubAppStageValue::Started, DidavUrezi::GetGameExitToken());
  DidavUrezi::SendGameState3D(rt::Format("20.070.2999 Launch SubApp OK | {0}, {1}", _appId, GetVersionText()));
}

rt::Task<> SubApp::HandleStage(SubAppStageValue stage, rt::CancelToken token) {
  // Walks a copy, so handlers may be added or removed during a stage; the change counts from the
  // next stage on. A handler that fails is logged and the next one still runs, while a cancel ends
  // the stage and reaches the caller.
  for (const rt::Ref<ISubAppStageHandler>& handler : std::vector(_stageHandlers)) {
    if (handler->GetStage() != stage) continue;
    const std::string names = rt::Format("{0}, {1}, {2}", _appId, stage, handler->AsObject().GetType().GetFullName());
    try {
      DidavUrezi::SendGameState3D("20.070.2100 SubApp.Stage Begin | " + names);
      token.ThrowIfCancelled();
      if (handler->IsAsync())
        co_await handler->HandleAsync(this, token);
      else
        handler->Handle(this);
      DidavUrezi::SendGameState3D("20.070.2200 SubApp.Stage Ended | " + names);
    } catch (const rt::OperationCanceledException&) {
      throw;
    } catch (...) {
      rt::LogException(std::current_exception());
    }
  }
}

// Only gives notice, from the switch that starts the next sub-app. The actual release is done in
// UnloadAsyncInternal.
void SubApp::PrepareUnload() {
  GetCaster()->Send(SubAppSystem::MESSAGE_PREPARE_UNLOAD);
  DomainManager::SetDeadFlags(_appId, false);
}

rt::Task<> SubApp::UnloadAsync() { return SubAppSystem::UnloadAsync(this); }

// A second call waits for the first instead of releasing again. Errors do not stop the steps: the
// first one is kept and rethrown at the end.
rt::Task<> SubApp::UnloadAsyncInternal() {
  if (_unloaded) co_return co_await _unloaded.GetTask();
  _unloaded = rt::TaskSource<>(rt::Continuations::NextTurn);
  std::exception_ptr error;
  try {
    co_await Release();
  } catch (...) {
    error = std::current_exception();
  }
  ResIndexer = InterResIndexer = BackResIndexer = nullptr;
  // The channel is closed after Release, so Destroying handlers can still use it, but Destroyed
  // handlers cannot.
  ZQV::Cast::Kill(_appId);
  // Its scene is loaded and will not become ready any more. An earlier switch ends by itself.
  if (_switchSession && _switchSession->GetState() == ZQV::Scene::SwitchSessionState::SceneLoaded)
    std::exchange(_switchSession, nullptr)->Dispose();
  try {
    co_await HandleStage(SubAppStageValue::Destroyed, {});
  } catch (...) {
    if (!error) error = std::current_exception();
  }
  rt::Log("[SubApp] Destroyed stage returned. appId=" + _appId);
  _state = StateValue::Unloaded;
  rt::Log("[SubApp] State set to Unloaded. appId=" + _appId);
  // Set even after an error, so that those who wait are let go. Only the first caller gets the
  // exception.
  _unloaded.SetResult();
  if (error) std::rethrow_exception(error);
}

rt::Task<> SubApp::Release() {
  // One that is cancelled keeps neither content nor code.
  rt::Task<> handlers = HandleStage(SubAppStageValue::Destroying, {});
  // Waits for the handlers without throwing. Their error comes out of GetResult below, after the
  // content is gone.
  co_await handlers.End();
  OnDispose.Raise(this);
  // Set before the release, so that a start which fails later knows to release what it loaded in
  // the meantime.
  _wasReleased = true;
  co_await ReleaseContent();
  handlers.GetResult();
}

// Can run twice, from the unload and from the start that it overtook. The preloader is asked each
// time.
rt::Task<> SubApp::ReleaseContent() {
  if (SubAppSystem::SubAppResPreloader) co_await SubAppSystem::SubAppResPreloader->UnloadAll(this);
  if (!m_DomainRef.IsAlive()) co_return;
  // Cleared before the wait, so that a second run does not remove the same domain again.
  m_DomainRef = nullptr;
  co_await DomainManager::RemoveDomainsAsync(_appId);
}

void SubApp::PrintDebugInfo() {
  rt::Log("[3D] Release build time: " + Zaziv::BuildVersion::BUILD_TIME + ", Nimbo version: 40");
}

void SubApp::Report(const std::string& milestone, const std::string& scene) const {
  DidavUrezi::SendGameState3D(milestone + " | app=" + _appId + (scene.empty() ? "" : " scene=" + scene));
}

// Gives an empty text without version information; the crash tag then reads like "hall@".
std::string SubApp::GetVersionText() const {
  rt::Ref<SubAppVersionInfo> version = GetVersionInfo();
  return version ? version->ToString() : "";
}

}  // namespace Kestrum::Nimbo::SubAppSys
