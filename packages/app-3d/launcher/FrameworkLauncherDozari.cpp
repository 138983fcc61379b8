#include "app-3d/launcher/FrameworkLauncherDozari.h"

#include "app-3d/launcher/AppCleaner.h"
#include "app-3d/launcher/AppLauncher.h"
#include "app-3d/launcher/AutoWelcome.h"
#include "engine/core/Describe.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/GuardedAsync.h"
#include "engine/tasks/Time.h"
#include "engine/tween/Tweens.h"
#include "foundation/app-starter/AppStartupSystem.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "services/zqv/save/Save.h"
#include "services/zqv/scene/Scene.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Main {

using Kestrum::Nimbo::SubAppSys::SubApp;
using Kestrum::Nimbo::SubAppSys::SubAppSystem;
using Kestrum::Zaziv::DidavUrezi;

static void SaveRegions() {
  if (auto provider = ZQV::Save::GetProvider()) provider->Save();
}

rt::Task<> FrameworkLauncherDozari::PreloadAsync() {
  SetupProjectSettings();
  return rt::Task<>::Completed();
}

rt::Task<> FrameworkLauncherDozari::LoadGameAsync(NativeMessage, rt::CancelToken token) {
  DidavUrezi::SendGameState3D("20.030.0000 StartFramwork.Start | app=" + m_AppId);
  _startup = RunStartup(token);
  co_await _startup;
  DidavUrezi::SendGameState3D("20.030.9666 StartFramwork.Over! | app=" + m_AppId);
  AppLauncher::LoadSubAppWithToken(Kestrum::Zaziv::Core3D::AppCfg3D::Default->GetAppId(), token, &AutoWelcome::Init);
}

rt::Task<> FrameworkLauncherDozari::ExitGameAsync(NativeMessage) {
  // A start-up that still runs ends with its present section. It must not run on into that of the next game, unless it
  // waits for resident code that never gets ready.
  const double deadline = rt::Time::GetAwakeTime() + SubApp::kEndingTime;
  while (!_startup.IsCompleted() && rt::Time::GetAwakeTime() < deadline) co_await rt::NextFrame();
  // The same holds for a game that is just starting: its scene or code would come when all has been cleared away.
  co_await SubApp::EndStarts(deadline);
  if (!SubAppSystem::IsCurrentValid()) {
    DidavUrezi::SendGameState3D("50.030.0400 ExitGame -1");
    // The services stay until the next game comes, and that may be another child's.
    if (Kestrum::Nimbo::AppStarter::AppStartupSystem::IsPlaying()) rt::Guarded(&SaveRegions);
    co_return;
  }
  // Hosts go by these reports and their order, and by the two short waits.
  DidavUrezi::SendGameState3D("50.030.0400 ExitGame 0");
  rt::Guarded([] { SubAppSystem::GetCurrentSubApp()->PrepareUnload(); });
  rt::Guarded([] { rt::Tweens::KillAll(); });

  DidavUrezi::SendGameState3D("50.030.0400 ExitGame 1");
  rt::Guarded(&Ferrowick::SWorld::UnloadAllScenes);
  // In the same frame: the listeners of its objects may hold what has just ended with the scene's class.
  co_await rt::GuardedAsync([] { return Kestrum::Zaziv::DizerUzevudu::GotoEmptySceneAsync(31); });
  co_await rt::Delay(0.05, rt::Clock::Unscaled);

  DidavUrezi::SendGameState3D("50.030.0400 ExitGame 2");
  rt::Guarded(&ZQV::Scene::ClearEverything);
  co_await rt::Delay(0.05, rt::Clock::Unscaled);

  DidavUrezi::SendGameState3D("50.030.0400 ExitGame 3");
  DidavUrezi::SendGameState3D("50.030.0400 Unload.Begin");
  co_await rt::GuardedAsync([] { return SubAppSystem::UnloadAsync(SubAppSystem::GetCurrentSubApp()); });
  // Others may be loaded beside it, or be left from a switch of games that the exit has cut short.
  for (const rt::Ref<SubApp>& other : std::vector(SubAppSystem::GetLoadedSubApps()))
    co_await rt::GuardedAsync([other] { return SubAppSystem::UnloadAsync(other); });

  // These two texts say twice where they come from.
  DidavUrezi::SendGameState3D("[3D] [GS] 50.030.0400 AppCleaner.Begin");
  co_await rt::GuardedAsync(&AppCleaner::StartAsync);
  DidavUrezi::SendGameState3D("[3D] [GS] 50.030.0400 ExitGame 666");
}

RT_CLASS(FrameworkLauncherDozari, RT_BASES(FrameworkLauncher3D));

}  // namespace App::Main
