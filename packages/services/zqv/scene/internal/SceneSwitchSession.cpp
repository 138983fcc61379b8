#include "services/zqv/scene/internal/SceneSwitchSession.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/FullFrameRate.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "services/zqv/res/Res.h"

namespace ZQV::Impl::Scene::Nimbo {

RT_CLASS(SceneSwitchSession, RT_BASES(SceneSwitchSessionBase));

using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::CrashReport::CrashReportHelper;

namespace {

// A run's token. It lets go of the caller's and the game's when the run is over, however that ends.
class RunToken {
 public:
  explicit RunToken(rt::CancelToken callerToken)
      : _source(rt::CancelSource::Linked({std::move(callerToken), DidavUrezi::GetGameExitToken()})),
        _token(_source->GetToken()) {}
  ~RunToken() { _source->Dispose(); }
  RunToken(const RunToken&) = delete;
  const rt::CancelToken& Get() const { return _token; }
  const rt::Ref<rt::CancelSource>& GetSource() const { return _source; }

 private:
  const rt::Ref<rt::CancelSource> _source;
  const rt::CancelToken _token;
};

// Holds a flag up until the end of the scope.
class Raised {
 public:
  explicit Raised(bool& flag) : _flag(flag) { _flag = true; }
  ~Raised() { _flag = false; }
  Raised(const Raised&) = delete;

 private:
  bool& _flag;
};

// Unloads at the end of the scope what the place still holds then. Nobody else would know of that scene.
class Unclaimed {
 public:
  explicit Unclaimed(rt::Ref<ISceneRes>& scene) : _scene(scene) {}
  ~Unclaimed() {
    const auto scene = rt::Cast<rt::IDisposable>(std::exchange(_scene, nullptr));
    if (scene) rt::Guarded([&] { scene->Dispose(); });
  }
  Unclaimed(const Unclaimed&) = delete;

 private:
  rt::Ref<ISceneRes>& _scene;
};

std::string OrNull(const std::string& text) { return text.empty() ? "null" : text; }
}  // namespace

SceneSwitchSession::SceneSwitchSession(std::string appId, std::string targetScene, Facade::Tag tag)
    : SceneSwitchSessionBase(std::move(appId), std::move(targetScene), tag) {
  if (_appId.empty()) {
    throw rt::ArgumentException(rt::Format("[SceneSwitchSession] appId is null or empty, targetScene={0}, tag={1}",
                                           _targetScene, rt::EnumName(_tag)));
  }
}

rt::Task<> SceneSwitchSession::Begin(rt::CancelToken token) { return Run(rt::LoadSceneMode::Single, std::move(token)); }
rt::Task<rt::Ref<ISceneRes>> SceneSwitchSession::BeginAdditive() { return Run(rt::LoadSceneMode::Additive, {}); }

rt::Task<rt::Ref<ISceneRes>> SceneSwitchSession::Run(rt::LoadSceneMode mode, rt::CancelToken callerToken) {
  const RunToken run(std::move(callerToken));
  const rt::CancelToken& token = run.Get();
  Report("20.070.0100 SceneSwitch.BeginTask");
  token.ThrowIfCancelled();
  if (_state != State::Ready || _isRunning) throw Facade::SwitchSceneAlreadyStartedException();
  const Raised running(_isRunning);
  const Unclaimed unclaimed(_added);
  const rt::FullFrameRate whileSwitching;
  _run = run.GetSource();
  co_await RunPhase(Phase::PrepareUnloadPrevious, token);
  token.ThrowIfCancelled();
  _state = State::Started;
  _loadSceneMode = mode;

  co_await Animate(&Facade::ISwitchSceneAnimation::CurrentToLoadingPhase, token);
  co_await RunPhase(Phase::BeforeUnloadPrevious, token);
  if (mode == rt::LoadSceneMode::Single) co_await GoToLoadingScene(token);
  co_await RunPhase(Phase::AfterUnloadPrevious, token);
  token.ThrowIfCancelled();
  rt::SceneManager::SetLoadingPriority(rt::LoadingPriority::High);
  if (_anim) Report("20.070.0130 SceneSwitch.BeginTask");
  co_await Animate(&Facade::ISwitchSceneAnimation::LoadingPhaseComplete, token);
  co_await RunPhase(Phase::BeforeLoadTarget, token);

  rt::Ref<ISceneRes> sceneRes = co_await LoadTarget(token);
  DidavUrezi::SendGameState3D(rt::Format("20.070.0140 SceneSwitch.BeginTask | app={0} target={1} {2}", _appId,
                                         OrNull(_targetScene), _endSignalSent));
  if (_state == State::Ended) throw rt::OperationCanceledException(token);
  _state = State::SceneLoaded;
  if (GetLeaveLoadingMode() == Facade::LeaveLoadingMode::AfterSceneLoaded || _endSignalSent) {
    Report("20.070.0150 SceneSwitch.BeginTask");
    token.ThrowIfCancelled();
    co_await DoEnd(token);
  }
  Report("20.070.0160 SceneSwitch.BeginTask.OK");
  _added = nullptr;
  co_return sceneRes;
}

rt::Task<> SceneSwitchSession::GoToLoadingScene(rt::CancelToken token) {
  Report("20.070.0120 SceneSwitch.BeginTask");
  token.ThrowIfCancelled();
  rt::Ref<rt::SceneOperation> loading = rt::SceneManager::LoadSceneAsync(kLoadingScene);
  co_await loading;
  if (loading->GetError()) std::rethrow_exception(loading->GetError());
  token.ThrowIfCancelled();
  co_await rt::NextFrame();
}

rt::Task<rt::Ref<ISceneRes>> SceneSwitchSession::LoadTarget(rt::CancelToken token) {
  std::string loadAppId = std::exchange(_redirectAppId, "");
  if (loadAppId.empty()) loadAppId = _appId;
  token.ThrowIfCancelled();
  // From here on another target would be reported and remembered, but not loaded.
  _targetSceneChosen = true;
  rt::Ref<Facade::ISceneActivator> activator = co_await _loader->Load(loadAppId, _targetScene, _loadSceneMode);
  if (!activator) throw rt::Exception("The scene cannot be loaded: " + loadAppId + ", " + OrNull(_targetScene));
  if (_loadSceneMode == rt::LoadSceneMode::Additive) _added = activator->GetSceneRes();

  const rt::Task<> shown = ShowTarget(activator, loadAppId, token);
  co_await shown.End();
  if (shown.GetError() && !_targetSceneActivated) co_await ForceActivate(activator);
  shown.GetResult();
  co_return activator->GetSceneRes();
}

rt::Task<> SceneSwitchSession::ShowTarget(rt::Ref<Facade::ISceneActivator> activator, std::string loadAppId,
                                          rt::CancelToken token) {
  token.ThrowIfCancelled();
  co_await Animate(&Facade::ISwitchSceneAnimation::LoadingToTargetPhase, token);
  token.ThrowIfCancelled();
  _targetSceneActivated = true;
  co_await Activate(activator);

  token.ThrowIfCancelled();
  if (_loadSceneMode == rt::LoadSceneMode::Additive)
    rt::SceneManager::SetActiveScene(rt::Cast<::ZQV::Res::IRes>(activator->GetSceneRes())->GetResult<rt::Scene>());
  else
    Facade::SetCurrentSceneTag(loadAppId, _targetScene, _tag);
  Report("20.070.0500 SceneSwitch.LoadTarget.OK");
  co_await RunPhase(Phase::AfterLoadTarget, token);
}

rt::Task<> SceneSwitchSession::Activate(rt::Ref<Facade::ISceneActivator> activator) {
  if (activator->IsAsyncOperation())
    co_await activator->ActivateAsync();
  else
    activator->Activate();
}

// A loaded scene that waits for its activation would hold up every later one.
rt::Task<> SceneSwitchSession::ForceActivate(rt::Ref<Facade::ISceneActivator> activator) {
  const std::string names = _appId + ", " + OrNull(_targetScene);
  CrashReportHelper::PrintLog("[3D] SceneSwitch1. Force activating pending scene to unblock queue. " + names);
  try {
    co_await Activate(activator);
    CrashReportHelper::PrintLog("[3D] SceneSwitch2. Pending scene activation completed. " + names);
  } catch (...) {
    rt::LogException(std::current_exception());
    CrashReportHelper::PrintLog("[3D] SceneSwitch2. Pending scene activation failed. " + names +
                                ", exception=" + rt::MessageOf(std::current_exception()));
  }
}

rt::Task<> SceneSwitchSession::RunPhase(Phase phase, rt::CancelToken token) {
  token.ThrowIfCancelled();
  auto report = [&](const char* moment) {
    DidavUrezi::SendGameState3D(rt::Format("20.070.0000 SceneSwitch.Middlewares.{0} | {1}({2}) app={3} target={4}",
                                           moment, rt::EnumName(phase), int(phase), _appId, OrNull(_targetScene)));
  };
  report("Begin");
  _ofPhase = _middlewares.GetItems();
  std::erase_if(_ofPhase, [&](const Middleware& item) { return item->GetProcessPhase() != phase; });
  for (bool isAsync : {false, true}) {
    for (size_t i = 0; i < _ofPhase.size(); ++i) {
      const Middleware middleware = _ofPhase[i];
      if (!middleware || middleware->IsAsyncProcess() != isAsync) continue;
      token.ThrowIfCancelled();
      try {
        if (isAsync)
          co_await middleware->ProcessAsync(this, token);
        else
          middleware->Process(this);
      } catch (const rt::OperationCanceledException&) {
        throw;
      } catch (...) {
        rt::LogException(std::current_exception());
      }
    }
  }
  report("Ended");
}

rt::Task<> SceneSwitchSession::Animate(AnimationStep step, rt::CancelToken token) {
  if (!_anim) co_return;
  token.ThrowIfCancelled();
  Facade::Animation animation = _anim;
  co_await (animation.Get()->*step)();
}

rt::Task<> SceneSwitchSession::End() {
  if (_state != State::Ready && _state != State::Started) return DoEnd(DidavUrezi::GetGameExitToken());
  CrashReportHelper::PrintLog("[3D] SceneSwitch.End: " + _appId);
  _endSignalSent = true;
  return rt::Task<>::Completed();
}

rt::Task<> SceneSwitchSession::DoEnd(rt::CancelToken token) {
  Report("20.070.0300 SceneSwitch.DoEnd");
  if (_state != State::SceneLoaded) {
    LogError("当前State：" + std::string(rt::EnumName(_state)) + ",不能结束场景切换!");
    co_return;
  }
  if (_isEnding) {
    while (_isEnding) co_await rt::NextFrame();
    co_return;
  }
  if (_anim) Report("20.070.0850 SceneSwitch.DoEnd");
  {
    const Raised ending(_isEnding);
    const rt::Task<> last = Animate(&Facade::ISwitchSceneAnimation::TargetPhaseComplete, token);
    co_await last.End();
    // The target is there: a cover that does not go as it should keeps nobody from the next switch.
    if (last.GetError() && token.IsCancelled()) std::rethrow_exception(last.GetError());
    if (last.GetError()) rt::LogException(last.GetError());
  }
  // It may have been disposed meanwhile.
  if (_state == State::Ended) co_return;
  _state = State::Ended;
  Report("20.070.0900 SceneSwitch.DoEnd");
  co_await RunPhase(Phase::Complete, token);
  rt::SceneManager::SetLoadingPriority(rt::LoadingPriority::Normal);
  Report("20.070.0910 SceneSwitch.DoEnd.OK");
}

void SceneSwitchSession::Redirect(const std::string& appId, const std::string& sceneName, Facade::Tag sceneTag) {
  if (_targetSceneChosen) throw rt::NotSupportedException("重定向时机太晚，目标场景已经加载完毕。");
  _redirectAppId = appId;
  _targetScene = sceneName;
  _tag = sceneTag;
  rt::Log("[SceneSwitchSession] Redirect. appId: " + _appId + ", redirectAppId: " + _redirectAppId +
          ", sceneName: " + sceneName);
}

void SceneSwitchSession::Dispose() {
  rt::Log("SceneSwitch.Dispose: " + _appId);
  if (_state == State::Ended) return;
  rt::Ref<SceneSwitchSession> self(this);
  if (_anim && !_isEnding) _anim->TargetPhaseComplete().Forget();
  _state = State::Ended;
  if (_isRunning) _run->Cancel();
}

void SceneSwitchSession::Report(const char* milestone) const {
  DidavUrezi::SendGameState3D(std::string(milestone) + " | app=" + _appId + " target=" + OrNull(_targetScene));
}

}  // namespace ZQV::Impl::Scene::Nimbo
