/*
 * Takes a sub-app from its id to a running game, in step with the host. A launch waits for the
 * host's load signal, creates the sub-app and starts it with a shared switch animation, which
 * holds the first scene until the start signal and then reports the game as started. While the
 * start-up runs, the launch hooks a splash wait into the current scene session.
 * LoadSubAppWithToken also tells the host about a failure; the other two entry points do not.
 */
#include "app-3d/launcher/AppLauncher.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Time.h"
#include "foundation/union-sampler/TimeSampler.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "foundation/union/natives/GameStatusSender.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/sub-app-system/launching/MessageNames.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Main {

using namespace Kestrum::Nimbo::SubAppSys;
using Kestrum::Zaziv::DidavUrezi;
using Kestrum::Zaziv::DizerUzevudu;
using Kestrum::Zaziv::Natives::GameStatus;
using Kestrum::Zaziv::Natives::GameStatusSender;
using Kestrum::Zaziv::Sampler::TimeSampler;

namespace {

using Callback = AppLauncher::Callback;

// Also marks the framework as ready: while it is set, InitFramework returns at once, and after
// ClearEverything the next launch waits on the load signal again.
SubApp::Animation _animation;  // there once the host's load is over

void ReportStartup(const char* step) { Kestrum::Nimbo::Product::Analytics::GetZephra()->Event("NIMBO_STARTUP", step); }

// Holds the first scene back until the host says start.
class SceneSwitchAnimation : public rt::Object, public ZQV::Scene::ISwitchSceneAnimation {
  RT_LOCAL_OBJECT(SceneSwitchAnimation, ZQV::Scene::ISwitchSceneAnimation)
  rt::Task<> CurrentToLoadingPhase() override { return rt::Task<>::Completed(); }
  rt::Task<> LoadingPhaseComplete() override {
    ReportStartup("44");
    return rt::Task<>::Completed();
  }
  rt::Task<> LoadingToTargetPhase() override {
    ReportStartup("47");
    co_await DizerUzevudu::FrameLauncher->StartGameSource.GetTask();
    ReportStartup("60");
  }
  rt::Task<> TargetPhaseComplete() override {
    // The sub-app is fetched after both waits, because it may change or leave during them.
    co_await rt::LastUpdate();
    co_await rt::LastUpdate();
    const rt::Ref<SubApp> subApp = SubAppSystem::GetCurrentSubApp();
    if (!HasStarted(subApp)) co_return;
    GameStatusSender::GameStarted();
    subApp->GetCaster()->Send(MessageNames::GameStart);
  }

 private:
  // The loading screen also goes when a start has failed, or when the child has left meanwhile.
  bool HasStarted(const rt::Ref<SubApp>& subApp) const {
    // The comparison silences an animation whose launch has been cleared meanwhile: _animation is
    // then null or a newer object.
    if (DidavUrezi::GameExiting() || !subApp || _animation.IsNull() || &_animation->AsObject() != this) return false;
    // The state Starting alone is no refusal: with a switch session the sub-app still counts as
    // started.
    return subApp->GetState() != SubApp::StateValue::Starting || subApp->GetSwitchSession();
  }
};

rt::Task<> InitFramework() {
  if (_animation) co_return;
  ReportStartup("20");
  co_await DizerUzevudu::FrameLauncher->LoadGameSource.GetTask();
  ReportStartup("27");
  _animation = rt::New<SceneSwitchAnimation>();
  ZQV::Log::Info("AppStartup Complete");
}

// Where the app's own splash screen is about to come, the scene behind it would start unseen.
rt::Task<> WaitForSplash(std::string appId, rt::CancelToken token) {
  ReportStartup("45");
  DidavUrezi::SendGameState3D("20.040.0032 AppLauncher.Session.Wait | app=" + appId);
  const double now = rt::Time::GetRealTime();
  // At 3 seconds there is no wait, at 4.2 it waits 1.3, at 5.2 it waits 0.3, and from 5.5 on there
  // is none. With IsLoadGame set it does not wait either.
  if (now <= 4 || DizerUzevudu::FrameLauncher->IsLoadGame) co_return;
  rt::Log("准备加载下个场景，但开屏页面即将展示，遂等待1~1.5s");
  if (now < 5.5) co_await rt::Delay(5.5 - now, rt::Clock::Real, token);
}

rt::Task<rt::Ref<SubApp>> LoadSubAppAsyncInternal(std::string appId, rt::CancelToken token, Callback onLoaded,
                                                  Callback onStarted) {
  const std::string sample = "AppLauncher.LoadSubApp: " + appId;
  TimeSampler::Begin(sample);
  DidavUrezi::SendGameState3D("20.040.0010 AppLauncher.Init | app=" + appId);
  co_await InitFramework();

  DidavUrezi::SendGameState3D("20.040.0020 AppLauncher.CreateSubApp | app=" + appId);
  ReportStartup("40");
  // A null sub-app ends the launch with a null result and without either callback; LoadAndReport
  // counts that as a failure.
  rt::Ref<SubApp> subApp = SubAppSystem::CreateSubApp(appId, SubAppLaunchMode::Single);
  if (!subApp) co_return nullptr;
  if (onLoaded) onLoaded(subApp);

  DidavUrezi::SendGameState3D("20.040.0030 AppLauncher.Startup | app=" + appId);
  // The start-up is not awaited yet, since the session appears while it runs and the middleware
  // has to be in place before the target scene loads. The loop also ends when the start-up
  // completes, or a start without a session would wait for ever.
  rt::Task<> startup = subApp->StartupAsync(token, _animation);
  while (!ZQV::Scene::GetCurrentSession() && !startup.IsCompleted()) co_await rt::NextFrame(token);
  if (auto session = ZQV::Scene::GetCurrentSession()) {
    session->AddMiddleware(rt::New<ZQV::Scene::AsyncActionMiddleware>(
        ZQV::Scene::AsyncActionMiddleware::Func([appId, token] { return WaitForSplash(appId, token); }),
        ZQV::Scene::MiddlewareProcessPhase::BeforeLoadTarget));
  } else {
    // The launch goes on without a session, only without the splash wait.
    DidavUrezi::SendGameState3D("20.040.0031 AppLauncher.Session.Null | app=" + appId);
    ZQV::Log::Error("无法劫持子包加载任务");
  }
  // An error in the start-up comes out here, so onStarted and the OK state are reached only on
  // success.
  co_await startup;
  ReportStartup("85");
  if (onStarted) onStarted(subApp);
  DidavUrezi::SendGameState3D("20.040.0066 AppLauncher.OK | app=" + appId);
  TimeSampler::End(sample);
  co_return subApp;
}

rt::Task<> LoadAndReport(std::string appId, rt::CancelToken token, Callback onLoaded) {
  rt::Task<rt::Ref<SubApp>> launch = LoadSubAppAsyncInternal(appId, token, std::move(onLoaded), {});
  // Waits for the end of the launch in whatever way it comes, so that the outcome can be sorted
  // into cancelled, running and failed.
  co_await launch.End();
  if (launch.GetStatus() == rt::TaskStatus::Cancelled) {
    Kestrum::Zaziv::CrashReport::CrashReportHelper::PrintLog("子包加载被取消. " + rt::MessageOf(launch.GetError()));
    co_return;
  }
  const bool isRunning = !launch.GetError() && launch.GetResult();
  if (isRunning) {
    DidavUrezi::SendGameState3D("20.999.9999 AppLauncher.LoadSubApp.OK | app=" + appId);
  } else {
    // Without this the host would wait for the game for ever. First it hears that its load is over; and once it has
    // said exit it waits for that alone.
    co_await rt::NextTurn();
    // The token is read again, as it may have been cancelled during the turn before.
    if (!token.IsCancelled()) GameStatusSender::SendGameStatus(GameStatus::Error);
  }
  launch.GetResult();
}

}  // namespace

void AppLauncher::LoadSubApp(const std::string& appId, Callback onLoaded, Callback onStarted) {
  LoadSubAppAsync(appId, std::move(onLoaded), std::move(onStarted)).Forget();
}

rt::Task<rt::Ref<SubApp>> AppLauncher::LoadSubAppAsync(std::string appId, Callback onLoaded, Callback onStarted) {
  // The empty token gives callers no way to cancel this launch.
  return LoadSubAppAsyncInternal(std::move(appId), {}, std::move(onLoaded), std::move(onStarted));
}

void AppLauncher::LoadSubAppWithToken(const std::string& appId, rt::CancelToken token, Callback onLoaded) {
  // With a token that is already cancelled nothing starts: the callback does not run and the host
  // gets no status.
  if (!token.IsCancelled()) LoadAndReport(appId, std::move(token), std::move(onLoaded)).Forget();
}

void AppLauncher::ClearEverything() { _animation = nullptr; }

// Drops the animation when the process ends as well; between games AppCleaner calls the same
// function as one of its steps.
static const rt::StateReset reset(rt::Until::ProcessEnds, &AppLauncher::ClearEverything);

}  // namespace App::Main
