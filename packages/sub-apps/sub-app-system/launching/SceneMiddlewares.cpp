// What every scene switch does for the scenes of games. Scenes that are added beside others concern none of them.
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Time.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/scene/PlainMiddleware.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/script-engine/DomainManager.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace Kestrum::Nimbo::SubAppSys {

using Phase = ZQV::Scene::MiddlewareProcessPhase;
using Session = rt::Ref<ZQV::Scene::ISwitchSession>;
using Ferrowick::FRWKSceneLauncher;
using Ferrowick::SScene;
using Ferrowick::SWorld;
using ScriptEngine::DomainManager;
using ScriptEngine::HotfixDomain;
using Zaziv::CrashReport::CrashReportHelper;

namespace {

// Answers what scene switches ask.
class ForSceneSwitches : public rt::Object, public ZQV::Impl::Scene::ISubApps {
  RT_LOCAL_OBJECT(ForSceneSwitches, ZQV::Impl::Scene::ISubApps)
  rt::Ref<ZQV::Impl::Scene::ISubApp> GetCurrentSubApp() override { return SubAppSystem::GetCurrentSubApp(); }
  rt::Ref<ZQV::Impl::Scene::ISubApp> CreateSubApp(const std::string& appId) override {
    return SubAppSystem::CreateSubApp(appId, SubAppLaunchMode::Single);
  }
};

// An additive scene leaves the present ones in place, so all three middlewares do nothing for it.
bool IsAdditive(const Session& session) { return session->GetLoadSceneMode() == rt::LoadSceneMode::Additive; }

// A sub-app holds the session of its own start until EndStartupSession or a failure clears it.
// Later switches no longer match and are handled here.
bool IsStartOfSubApp(const Session& session) {
  return std::ranges::any_of(SubAppSystem::GetLoadedSubApps(),
                             [&](const rt::Ref<SubApp>& subApp) { return subApp->GetSwitchSession() == session; });
}

// Polls until one of three things happens: the SceneReady message sets the flag, the scene itself
// says that it is ready, or the domain is disposed. The last ends the wait without an error. A
// cancelled token ends it by throwing.
rt::Task<> WaitUntilReady(rt::Ref<SubApp> subApp, rt::Ref<HotfixDomain> domain, rt::Ref<SScene> scene,
                          std::string names, rt::CancelToken token) {
  // Shared with the handler, so that the flag stays valid for as long as either the handler or
  // this coroutine holds it.
  const auto isReady = std::make_shared<bool>(false);
  const ZQV::Cast::Handler onReady = [isReady, names] {
    CrashReportHelper::PrintLog("[3D] SScene IsReady: Sent 2. " + names);
    *isReady = true;
  };
  subApp->GetCaster()->Add("SceneReady", onReady);
  // Its destructor takes the listener off on every way out, also when a cancel throws.
  struct Remover {
    std::string appId;
    ZQV::Cast::Handler handler;
    ~Remover() { ZQV::Cast::TryRemove(appId, "SceneReady", handler); }
  } const remover{subApp->GetAppId(), onReady};
  const double start = rt::Time::GetAwakeTime();
  CrashReportHelper::PrintLog("[3D] SScene IsReady: Waiting. " + names);
  while (!*isReady) {
    token.ThrowIfCancelled();
    if (domain->GetIsGenericDisposed()) {
      rt::Log("[3D] SScene IsReady: Domain disposed. " + names);
      break;
    }
    if (scene->GetIsReady()) {
      rt::Log("[3D] SScene IsReady: True. " + names);
      break;
    }
    ZQV::Log::Info("[3D] SScene IsReady: Checking. " + names);
    int seconds = int(rt::Time::GetAwakeTime() - start);
    // Complains from 12 seconds on, in every third second: 12 passes both tests, while 10, 11 and
    // 13 fail the second. The longer delay of 0.55 keeps this to about two errors in such a
    // second, where 0.1 would give about ten.
    bool complains = seconds >= 10 && seconds % 3 == 0;
    if (complains) ZQV::Log::Error("[3D] SScene IsReady: 场景尚未发送Ready通知! " + names);
    // Unscaled time lets the polling go on while the game's time scale is 0.
    co_await rt::Delay(complains ? 0.55 : 0.1, rt::Clock::Unscaled, token);
  }
}

}  // namespace

// Stops what the present scenes do, before the engine's scene goes.
class FRWKPrepareDisposeCurrentSceneMiddleware : public ZQV::PlainMiddleware<Phase::BeforeUnloadPrevious> {
  RT_OBJECT(FRWKPrepareDisposeCurrentSceneMiddleware)
  void Process(const Session& session) override {
    if (!IsAdditive(session)) SWorld::PrepareSwitchScene();
  }
};

// Ends them, once it is gone.
class FRWKDisposeCurrentSceneMiddleware : public ZQV::PlainMiddleware<Phase::AfterUnloadPrevious> {
  RT_OBJECT(FRWKDisposeCurrentSceneMiddleware)
  void Process(const Session& session) override {
    if (!IsAdditive(session)) SWorld::SwitchScene();
  }
};

// Launches the scene of a running sub-app that belongs to the new one, and waits until it is ready. The first scene of
// a sub-app is launched by its start.
class FRWKSceneSwitchingMiddleware : public rt::Object, public ZQV::Scene::ISwitchSceneMiddleware {
  RT_OBJECT(FRWKSceneSwitchingMiddleware)
  Phase GetProcessPhase() const override { return Phase::AfterLoadTarget; }
  bool IsAsyncProcess() const override { return true; }
  void Process(const Session&) override { throw rt::NotImplementedException(); }
  // Asks the loaded sub-apps from the back of the list. Those that are not Running or have no
  // domain are passed over, and the first launch that gives a scene ends the search, after waiting
  // for that scene if it is not ready yet.
  rt::Task<> ProcessAsync(Session session, rt::CancelToken token) override {
    if (IsAdditive(session) || IsStartOfSubApp(session)) co_return;
    const std::string target = session->GetTargetScene();
    bool hasAsked = false;
    // A copy, since the loaded sub-apps can change while this waits for a scene.
    std::vector<rt::Ref<SubApp>> subApps = SubAppSystem::GetLoadedSubApps();
    for (; !subApps.empty(); subApps.pop_back()) {
      rt::Ref<SubApp> subApp = subApps.back();
      if (subApp->GetState() != SubApp::StateValue::Running) continue;
      rt::Ref<HotfixDomain> domain = DomainManager::GetHotfixDomain(subApp->GetAppId());
      if (!domain) continue;
      // Tells two silent outcomes apart: with no running code to ask, a missing scene is normal;
      // once a sub-app was asked and none had the scene, it is logged as an error.
      hasAsked = true;
      token.ThrowIfCancelled();
      const std::string names = subApp->GetAppId() + ", " + target;
      ZQV::Log::Info("[3D] SScene IsReady: Try launch scene. " + names);
      rt::Ref<SScene> scene = FRWKSceneLauncher::TryLaunch(target);
      if (!scene) continue;
      // Checked only after a scene was found, so a sub-app in another domain state does no harm as
      // long as it has nothing to launch.
      if (domain->GetState() != ScriptEngine::DomainState::Started)
        throw rt::Exception(
            rt::Format("子包 {0} 域状态异常 {1}，无法启动场景", subApp->GetAppId(), domain->GetState()));
      if (!scene->GetIsReady()) co_await WaitUntilReady(subApp, domain, scene, names, token);
      ZQV::Log::Info("[3D] SScene IsReady: Complete. " + names);
      co_return;
    }
    if (hasAsked) ZQV::Log::Error("当前运行的所有子包程序集中没有对应场景的可执行代码. scenePath: " + target);
  }
};

// The phases, not the order of these lines, place the steps in a switch: the present scenes are
// stopped before the unload and ended after it, and the new one is launched once the target is
// loaded.
void SubAppSystem::Initialize() {
  ZQV::Scene::AddDefaultMiddleware(rt::New<FRWKSceneSwitchingMiddleware>());
  ZQV::Scene::AddDefaultMiddleware(rt::New<FRWKPrepareDisposeCurrentSceneMiddleware>());
  ZQV::Scene::AddDefaultMiddleware(rt::New<FRWKDisposeCurrentSceneMiddleware>());
  ZQV::Impl::Scene::ISubApps::Current = rt::New<ForSceneSwitches>();
}

RT_CLASS(FRWKPrepareDisposeCurrentSceneMiddleware, RT_BASES(ZQV::Scene::ISwitchSceneMiddleware));
RT_CLASS(FRWKDisposeCurrentSceneMiddleware, RT_BASES(ZQV::Scene::ISwitchSceneMiddleware));
RT_CLASS(FRWKSceneSwitchingMiddleware, RT_BASES(ZQV::Scene::ISwitchSceneMiddleware));

}  // namespace Kestrum::Nimbo::SubAppSys
