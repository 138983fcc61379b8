/*
 * Runs a scene switch as one coroutine that alternates middleware phases, animation steps and
 * scene loading, and installs the defaults that switches rely on. Run takes the state from Ready
 * through Started to SceneLoaded; DoEnd, reached from Run or from a later End(), takes it to
 * Ended. One linked token is checked between the steps, so a cancelled run stops at the next
 * check. Scope objects give back the token, the running flag and an additional scene nobody
 * received, whichever way the run ends. Bootstrapper sets the defaults up and Cleaner clears them.
 */
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/FullFrameRate.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/res/Res.h"
#include "services/zqv/scene/GoBackManager.h"
#include "services/zqv/scene/SimpleSceneSwitchAnimation.h"
#include "services/zqv/scene/internal/SceneSwitchSessionBase.h"

namespace ZQV::Impl::Scene {
namespace Nimbo {

using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::CrashReport::CrashReportHelper;

namespace {

// A run's token. It lets go of the caller's and the game's when the run is over, however that ends.
class RunToken {
 public:
  // The source is declared before the token, so it already exists when the token is taken from it.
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
  // Keeps a reference to the field, not its value, so it can be set up before the scene is loaded
  // and still sees what is there at the end.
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

// Leads from the present scenes to a new one: through the loading scene, which unloads all others, or, for an
// additional scene, directly. Each step is reported to the host app.
class SceneSwitchSession : public SceneSwitchSessionBase {
  RT_LOCAL_OBJECT(SceneSwitchSession, SceneSwitchSessionBase)
  SceneSwitchSession(std::string appId, std::string targetScene, Facade::Tag tag)
      : SceneSwitchSessionBase(std::move(appId), std::move(targetScene), tag) {
    // Reads the members, because the parameters have already been moved into the base class.
    if (_appId.empty()) {
      throw rt::ArgumentException(rt::Format("[SceneSwitchSession] appId is null or empty, targetScene={0}, tag={1}",
                                             _targetScene, rt::EnumName(_tag)));
    }
  }

  void SetAnimation(Facade::Animation animation) override { _anim = std::move(animation); }
  void SetSceneLoader(rt::Ref<Facade::ISceneLoader> sceneLoader) override { _loader = std::move(sceneLoader); }
  rt::Task<> Begin(rt::CancelToken token = {}) override { return Run(rt::LoadSceneMode::Single, std::move(token)); }
  void Redirect(const std::string& appId, const std::string& sceneName, Facade::Tag sceneTag) override {
    if (_targetSceneChosen) throw rt::NotSupportedException("重定向时机太晚，目标场景已经加载完毕。");
    // _appId stays as it was, so reports go on naming the app the session was made for; only
    // loading and remembering the scene use the new id.
    _redirectAppId = appId;
    _targetScene = sceneName;
    _tag = sceneTag;
    rt::Log("[SceneSwitchSession] Redirect. appId: " + _appId + ", redirectAppId: " + _redirectAppId +
            ", sceneName: " + sceneName);
  }
  rt::Task<rt::Ref<ISceneRes>> BeginAdditive() override { return Run(rt::LoadSceneMode::Additive, {}); }
  rt::Task<> End() override {
    // The run's own token may be disposed by now, so a late end listens to the game's exit only.
    // Once the state is Ended, DoEnd merely logs an error.
    if (_state != State::Ready && _state != State::Started) return DoEnd(DidavUrezi::GetGameExitToken());
    CrashReportHelper::PrintLog("[3D] SceneSwitch.End: " + _appId);
    // Run reads this after the target is loaded and then ends the session even in Manual mode.
    _endSignalSent = true;
    return rt::Task<>::Completed();
  }
  // Ends it for good, without its last phase. A run that is under way is cancelled.
  void Dispose() override {
    rt::Log("SceneSwitch.Dispose: " + _appId);
    if (_state == State::Ended) return;
    // Keeps the session alive to the end of this method, even if cancelling the run makes the last
    // other holder let go.
    rt::Ref<SceneSwitchSession> self(this);
    // While DoEnd plays the last animation it must not be started a second time.
    if (_anim && !_isEnding) _anim->TargetPhaseComplete().Forget();
    // Set before the cancel, so that a run resumed by it already finds the session Ended.
    _state = State::Ended;
    // The flag falls before RunToken disposes the source, so a raised flag means that _run can
    // still be cancelled.
    if (_isRunning) _run->Cancel();
  }

 private:
  using Phase = Facade::MiddlewareProcessPhase;
  using State = Facade::SwitchSessionState;
  using AnimationStep = rt::Task<> (Facade::ISwitchSceneAnimation::*)();

  rt::Task<rt::Ref<ISceneRes>> Run(rt::LoadSceneMode mode, rt::CancelToken callerToken) {
    const RunToken run(std::move(callerToken));
    const rt::CancelToken& token = run.Get();
    Report("20.070.0100 SceneSwitch.BeginTask");
    token.ThrowIfCancelled();
    // The state alone is not enough, since it stays Ready during the first phase. The check stands
    // before Raised; otherwise a rejected second call would lower the flag of the run that is
    // under way.
    if (_state != State::Ready || _isRunning) throw Facade::SwitchSceneAlreadyStartedException();
    const Raised running(_isRunning);
    const Unclaimed unclaimed(_added);
    const rt::FullFrameRate whileSwitching;
    _run = run.GetSource();
    co_await RunPhase(Phase::PrepareUnloadPrevious, token);
    // Dispose during the first phase has set Ended and cancelled the token; without this check the
    // next line would overwrite that with Started. A run cancelled by its caller here leaves the
    // state Ready, so the session can begin again.
    token.ThrowIfCancelled();
    _state = State::Started;
    _loadSceneMode = mode;

    co_await Animate(&Facade::ISwitchSceneAnimation::CurrentToLoadingPhase, token);
    co_await RunPhase(Phase::BeforeUnloadPrevious, token);
    // An additional scene goes through the same unload phases, but nothing is unloaded between
    // them.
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
    // Disposed while loading: leaving here keeps Ended from being overwritten with SceneLoaded.
    if (_state == State::Ended) throw rt::OperationCanceledException(token);
    _state = State::SceneLoaded;
    // In Manual mode without an earlier End() the run finishes here with the state SceneLoaded,
    // and the animation's last phase waits for End().
    if (GetLeaveLoadingMode() == Facade::LeaveLoadingMode::AfterSceneLoaded || _endSignalSent) {
      Report("20.070.0150 SceneSwitch.BeginTask");
      token.ThrowIfCancelled();
      co_await DoEnd(token);
    }
    Report("20.070.0160 SceneSwitch.BeginTask.OK");
    // The caller receives the scene now, so Unclaimed must find nothing. An error or a cancel in
    // DoEnd above comes before this line and still unloads the scene.
    _added = nullptr;
    co_return sceneRes;
  }
  rt::Task<> GoToLoadingScene(rt::CancelToken token) {
    Report("20.070.0120 SceneSwitch.BeginTask");
    token.ThrowIfCancelled();
    rt::Ref<rt::SceneOperation> loading = rt::SceneManager::LoadSceneAsync(kLoadingScene);
    co_await loading;
    if (loading->GetError()) std::rethrow_exception(loading->GetError());
    token.ThrowIfCancelled();
    co_await rt::NextFrame();
  }
  rt::Task<rt::Ref<ISceneRes>> LoadTarget(rt::CancelToken token) {
    // Takes the redirect out of the field. A session made for "hall" and redirected to "room"
    // loads from "room"; without a redirect it falls back to "hall".
    std::string loadAppId = std::exchange(_redirectAppId, "");
    if (loadAppId.empty()) loadAppId = _appId;
    token.ThrowIfCancelled();
    // From here on another target would be reported and remembered, but not loaded.
    _targetSceneChosen = true;
    rt::Ref<Facade::ISceneActivator> activator = co_await _loader->Load(loadAppId, _targetScene, _loadSceneMode);
    if (!activator) throw rt::Exception("The scene cannot be loaded: " + loadAppId + ", " + OrNull(_targetScene));
    // From here on a failure makes Unclaimed in Run unload the scene. In Single mode the field
    // stays empty and Unclaimed does nothing.
    if (_loadSceneMode == rt::LoadSceneMode::Additive) _added = activator->GetSceneRes();

    const rt::Task<> shown = ShowTarget(activator, loadAppId, token);
    // Waits without throwing, so that a failed or cancelled step can first be followed by the
    // activation the scene still needs; GetResult then throws the error on.
    co_await shown.End();
    if (shown.GetError() && !_targetSceneActivated) co_await ForceActivate(activator);
    shown.GetResult();
    co_return activator->GetSceneRes();
  }
  rt::Task<> ShowTarget(rt::Ref<Facade::ISceneActivator> activator, std::string loadAppId, rt::CancelToken token) {
    token.ThrowIfCancelled();
    co_await Animate(&Facade::ISwitchSceneAnimation::LoadingToTargetPhase, token);
    token.ThrowIfCancelled();
    // Raised before the activation, so that one which fails halfway is not tried again by
    // LoadTarget.
    _targetSceneActivated = true;
    co_await Activate(activator);

    token.ThrowIfCancelled();
    // An additional scene only becomes the active one; it is not recorded as the current scene
    // with a tag, as a Single target is.
    if (_loadSceneMode == rt::LoadSceneMode::Additive)
      rt::SceneManager::SetActiveScene(rt::Cast<::ZQV::Res::IRes>(activator->GetSceneRes())->GetResult<rt::Scene>());
    else
      Facade::SetCurrentSceneTag(loadAppId, _targetScene, _tag);
    Report("20.070.0500 SceneSwitch.LoadTarget.OK");
    co_await RunPhase(Phase::AfterLoadTarget, token);
  }
  static rt::Task<> Activate(rt::Ref<Facade::ISceneActivator> activator) {
    if (activator->IsAsyncOperation())
      co_await activator->ActivateAsync();
    else
      activator->Activate();
  }
  // A loaded scene that waits for its activation would hold up every later one.
  rt::Task<> ForceActivate(rt::Ref<Facade::ISceneActivator> activator) {
    const std::string names = _appId + ", " + OrNull(_targetScene);
    CrashReportHelper::PrintLog("[3D] SceneSwitch1. Force activating pending scene to unblock queue. " + names);
    // Errors stop here, so that the caller gets the one that interrupted the switch and not one
    // from this rescue.
    try {
      co_await Activate(activator);
      CrashReportHelper::PrintLog("[3D] SceneSwitch2. Pending scene activation completed. " + names);
    } catch (...) {
      rt::LogException(std::current_exception());
      CrashReportHelper::PrintLog("[3D] SceneSwitch2. Pending scene activation failed. " + names +
                                  ", exception=" + rt::MessageOf(std::current_exception()));
    }
  }
  rt::Task<> RunPhase(Phase phase, rt::CancelToken token) {
    token.ThrowIfCancelled();
    auto report = [&](const char* moment) {
      DidavUrezi::SendGameState3D(rt::Format("20.070.0000 SceneSwitch.Middlewares.{0} | {1}({2}) app={3} target={4}",
                                             moment, rt::EnumName(phase), int(phase), _appId, OrNull(_targetScene)));
    };
    report("Begin");
    // Works on a copy of the set. The walk by index and the null check keep the loop valid if this
    // member list changes while a middleware is awaited.
    _ofPhase = _middlewares.GetItems();
    std::erase_if(_ofPhase, [&](const Middleware& item) { return item->GetProcessPhase() != phase; });
    // Two passes over the same list, each in the order of adding: async A, plain B, async C run as
    // B, A, C. Asynchronous ones are awaited one after another, not together.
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
          // A cancel ends the phase and with it the run, whereas any other error is logged and the
          // next middleware still gets its turn.
          throw;
        } catch (...) {
          rt::LogException(std::current_exception());
        }
      }
    }
    report("Ended");
  }
  rt::Task<> Animate(AnimationStep step, rt::CancelToken token) {
    if (!_anim) co_return;
    token.ThrowIfCancelled();
    // The local reference keeps the animation alive during its step, even if SetAnimation puts
    // another in its place.
    Facade::Animation animation = _anim;
    co_await (animation.Get()->*step)();
  }
  rt::Task<> DoEnd(rt::CancelToken token) {
    Report("20.070.0300 SceneSwitch.DoEnd");
    if (_state != State::SceneLoaded) {
      LogError("当前State：" + std::string(rt::EnumName(_state)) + ",不能结束场景切换!");
      co_return;
    }
    // A second caller does not start the animation again; it waits frame by frame until the first
    // has played it. It does not wait for the Complete phase.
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
    // Set before the Complete phase, so its middlewares already see an ended session.
    _state = State::Ended;
    Report("20.070.0900 SceneSwitch.DoEnd");
    co_await RunPhase(Phase::Complete, token);
    rt::SceneManager::SetLoadingPriority(rt::LoadingPriority::Normal);
    Report("20.070.0910 SceneSwitch.DoEnd.OK");
  }
  // "20.070.0100 SceneSwitch.BeginTask | app=hall target=room"
  void Report(const char* milestone) const {
    DidavUrezi::SendGameState3D(std::string(milestone) + " | app=" + _appId + " target=" + OrNull(_targetScene));
  }

  Facade::Animation _anim;
  rt::Ref<Facade::ISceneLoader> _loader;
  rt::Ref<rt::CancelSource> _run;
  bool _isRunning = false;  // also in the first phase, while the state is still Ready
  bool _isEnding = false;   // while the last animation plays
  bool _endSignalSent = false;
  bool _targetSceneChosen = false;
  bool _targetSceneActivated = false;
  rt::Ref<ISceneRes> _added;  // a scene beside the others, until the caller gets it
  std::string _redirectAppId;
};

class SessionFactory : public rt::Object, public ::ZQV::Scene::ISwitchSessionFactory {
  RT_LOCAL_OBJECT(SessionFactory, ::ZQV::Scene::ISwitchSessionFactory)
  using Session = rt::Ref<::ZQV::Scene::ISwitchSession>;
  Session Create(const std::string& appId, const std::string& sceneName, ::ZQV::Scene::Tag tag) override {
    return rt::New<SceneSwitchSession>(appId, sceneName, tag);
  }
  void Redirect(const std::string& appId, const std::string& sceneName, const Session& session,
                ::ZQV::Scene::Tag tag) override {
    // A session of another class is left alone without an error.
    if (auto own = rt::Cast<SceneSwitchSessionBase>(session)) own->Redirect(appId, sceneName, tag);
  }
};

// Holds the place of the app's own loader.
class SimpleSceneLoader : public rt::Object, public ::ZQV::Scene::ISceneLoader {
  RT_LOCAL_OBJECT(SimpleSceneLoader, ::ZQV::Scene::ISceneLoader)
  rt::Task<rt::Ref<::ZQV::Scene::ISceneActivator>> Load(std::string, std::string sceneName,
                                                        rt::LoadSceneMode) override {
    // Reached only after the cover and, in Single mode, the loading scene are up, because Run asks
    // for the target that late. The error then leaves through LoadTarget and Run.
    throw rt::NotSupportedException("不支持加载" + sceneName + "场景");
  }
};

}  // namespace Nimbo

// An animation that was set earlier stays; the built-in one only fills the gap.
struct Bootstrapper {
  static void Execute() {
    if (!::ZQV::Scene::GetDefaultSwitchSceneAnimation())
      ::ZQV::Scene::SetDefaultSwitchSceneAnimation(rt::New<Nimbo::SimpleSceneSwitchAnimation>());
    ::ZQV::Scene::TrySetSwitchSessionFactory(rt::New<Nimbo::SessionFactory>());
    ::ZQV::Scene::TrySetSceneGoBackManager(rt::New<Nimbo::GoBackManager>());
    ::ZQV::Scene::TrySetSceneLoader(rt::New<Nimbo::SimpleSceneLoader>());
  }
};

struct Cleaner {
  static void Execute() {
    // Only the built-in animation has an overlay to remove here, so the cast passes over others.
    // It must happen before the default is set to null, while the animation can still be reached.
    if (auto own = rt::Cast<Nimbo::SimpleSceneSwitchAnimation>(::ZQV::Scene::GetDefaultSwitchSceneAnimation()))
      own->ClearEverything();
    ::ZQV::Scene::SetDefaultSwitchSceneAnimation(nullptr);
    ::ZQV::Scene::ClearEverything();
    // A switch that was broken off has left it high.
    rt::SceneManager::SetLoadingPriority(rt::LoadingPriority::Normal);
  }
};

static const ModuleSteps steps("Scene", Bootstrapper::Execute, Cleaner::Execute);

}  // namespace ZQV::Impl::Scene
