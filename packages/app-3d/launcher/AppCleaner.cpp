/*
 * Clears the static state of the app's systems in one sweep. StartAsync checks and sets a shared
 * status, lets three builders register named steps with a Sweeper as Front, Middle or Back, awaits
 * the run, and then marks the end and completes the shared CompletionSource. Some related clears
 * share one step, which fixes their order. A new system that keeps static state between games
 * needs to be cleared from one of these steps.
 */
#include "app-3d/launcher/AppCleaner.h"

#include "app-3d/app-services/AppGlobal.h"
#include "app-3d/app-services/AutomationHook.h"
#include "app-3d/ingame-ad/ImmersiveAdManager.h"
#include "app-3d/launcher/AppLauncher.h"
#include "app-3d/launcher/AutoWelcome.h"
#include "app-3d/launcher/BasicLaunchProcedure.h"
#include "app-3d/launcher/Sweeper.h"
#include "engine/assets/AssetBundle.h"
#include "engine/assets/Assets.h"
#include "engine/core/Log.h"
#include "engine/tween/Tweens.h"
#include "foundation/app-starter/AppLogHandler.h"
#include "foundation/app-starter/AppStartupSystem.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/core3d/SecureActionUtils.h"
#include "foundation/core3d/back-job-system/BackgroundJobs.h"
#include "foundation/core3d/helpers/InspectorHelpers.h"
#include "foundation/ks-brio/GlobalObject.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/plainkit/LoggerMan.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/natives/GameStatusSender.h"
#include "rendering/performance-control/PerformanceController.h"
#include "saving/stowbin-hybrid/StowbinCleaner.h"
#include "scene-tools/effects/EffectManager.h"
#include "scene-tools/scroll-panel/TimerSystem.h"
#include "scene-tools/simple-animation/SimpleAnimationCurveGen.h"
#include "scene-tools/simple-animation/SimpleAnimationDatabase.h"
#include "scripting/quilox/logics/QuillfoxStartup.h"
#include "services/analytics/Analytics.h"
#include "services/caching/NimboCaching.h"
#include "services/product/ParentVerification.h"
#include "services/product/ProductGlobal.h"
#include "services/product/Welcome.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "sub-apps/asset-toolkit/AssetBundleManager.h"
#include "sub-apps/asset-toolkit/AssetKit.h"
#include "sub-apps/asset-toolkit/CatalogKit.h"
#include "sub-apps/frwk/launching/CrossLoadingManager.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/world/FRWKStartup.h"
#include "sub-apps/script-engine/DomainManager.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"
#include "sub-apps/sub-app-system/super-download/SubAppSuperDownloadMan.h"
#include "sub-apps/upkeep/MainSubAppCtrl.h"
#include "sub-apps/upkeep/file-loading/AppMainSubAppFileLoadingService.h"
#include "world/simworld/SimWorldMan.h"

namespace App::Main {

using namespace Kestrum::Nimbo::AppStarter;
using namespace Kestrum::Nimbo::SubAppSys;
using namespace Kestrum::Zaziv::Core3D;
using namespace Kestrum::Nimbo;

namespace {

using Tovu::E3D::Sweepers::Sweeper;

rt::Task<> ClearDaemonAssembly() {
  co_await Ferrowick::DaemonAssembly::ClearEverything();
  // A game that was left while it started is cleaned up after by the next one's start, when the configuration is
  // already that one's.
  co_await ScriptEngine::DomainManager::UnloadDaemons();
}

void ClearProduct() {
  Kestrum::Engine::IngameAd::ImmersiveAdManager::ClearEverything();
  AutoWelcome::ClearEverything();
  Product::Welcome::ClearEverything();
  Product::ParentVerification::Clear();
  // The flag is a plain static and has to be reset by hand; otherwise the next game would already
  // count as started.
  Kestrum::Zaziv::Natives::GameStatusSender::IsGameStarted = false;
  Product::ProductGlobal::ClearEverything();
}

void ClearTweens() {
  // The tweens are killed before their driver is destroyed.
  rt::Tweens::KillAll();
  rt::TweenDriver::DestroyInstance();
}

void ClearMessengerHub() {
  // The hub may be unset. It is emptied but not released, so the pointer itself stays as it was.
  if (auto& hub = Kestrum::Zaziv::DizerUzevudu::MessengerHub) hub->Clear();
}

// The group comes from the method called, not from the builder: DaemonAssembly is registered here
// as a Back step, ahead of those that BuildBack adds, DomainManager among them.
void BuildFront(const rt::Ref<Sweeper>& sweeper) {
  sweeper->Front("CoreToken", &CoreToken::ClearEverything);
  // Cross loading is cleared before the bundles, and a single step keeps the two in this order.
  sweeper->Front("AssetBundleManager", [] {
    Ferrowick::CrossLoadingManager::ClearEverything();
    AssetToolkit::AssetBundleManager::Cleanup();
  });
  sweeper->Front("SubAppDataService", &SubAppDataService::ClearEverything);
  sweeper->Back("DaemonAssembly", &ClearDaemonAssembly);
}

void BuildMiddle(const rt::Ref<Sweeper>& sweeper) {
  sweeper->Middle("AutomationHook", &AutomationHook::ClearEverything);
  sweeper->Middle("QuillfoxCleanup", &Quillfox::QuillfoxStartup::Cleanup);
  // Only TearDown is wrapped in Guarded; the Stowbin cleanup follows it in the same step.
  sweeper->Middle("SimworldTearDown", [] {
    rt::Guarded(&SimWorld::SimWorldMan::TearDown);
    Stowbin::Hybrid::StowbinCleaner::Cleanup();
  });
  sweeper->Middle("LoggerMan.Cleanup", &Plainkit::LoggerMan::Cleanup);
  sweeper->Middle("SubAppSuperDownloadMan", &SuperDownload::SubAppSuperDownloadMan::ClearEverything);
  // The performance controller is cleared in two parts: BeforeClear here, and ClearEverything as a
  // Back step. This step's name does not mention the class, so search by the function.
  sweeper->Middle("QualitySettings", &PerformanceControl::PerformanceController::BeforeClear);
  sweeper->Middle("BackgroundJobs", &BackgroundJobs::ClearEverything);
  sweeper->Middle("NimboCaching", &Caching::NimboCaching::ClearEverything);
}

void BuildBack(const rt::Ref<Sweeper>& sweeper) {
  sweeper->Back("FRWKSceneLauncher", &Ferrowick::FRWKSceneLauncher::ClearEverything);
  sweeper->Back("AppLauncher", &AppLauncher::ClearEverything);
  sweeper->Back("FRWKStartup", &Ferrowick::FRWKStartup::ClearEverything);
  sweeper->Back("AppGlobal", &AppGlobal::ClearEverything);
  sweeper->Back("MainSubAppCtrl", &MainSubAppCtrl::ClearEverything);
  sweeper->Back("SubAppSystem", &SubAppSystem::ClearEverything);
  // SubAppMan is cleared before the file loading service.
  sweeper->Back("SubAppMan", [] {
    SubAppMan::ClearEverything();
    AppMainSubAppFileLoadingService::ClearEverything();
  });
  // This step covers more than its name says: ads, the welcome screens, parent verification and
  // the started flag go with it.
  sweeper->Back("ProductGlobal", &ClearProduct);
  sweeper->Back("Analytics", &Product::Analytics::ClearEverything);
  sweeper->Back("DomainManager", &ScriptEngine::DomainManager::ClearEverything);
  sweeper->Back("Brio", &Kestrum::Brio::BRIO::ClearEverything);
  sweeper->Back("KSJson", &Kestrum::Brio::KSJson::ClearEverything);
  sweeper->Back("EffectManager", &EffectManager::ClearEverything);
  // An exit unloads no game when the current one has ended by itself, and others may be loaded beside that.
  sweeper->Back("AssetKit", [] {
    // Catalogs go first, then the engine's assets, and AssetKit last. Split into separate steps,
    // this order would depend on the sweeper.
    AssetToolkit::CatalogKit::ClearEverything();
    rt::Assets::TearDown();
    AssetToolkit::AssetKit::ClearEverything();
  });
  sweeper->Back("Tweens", &ClearTweens);
  sweeper->Back("SimpleAnimation", [] {
    SimpleAnim::SimpleAnimationCurveGenScript::ClearEverything();
    SimpleAnim::SimpleAnimationDatabase::ClearEverything();
  });
  sweeper->Back("TimerSystem", &ScrollPanel::TimerSystem::ClearEverything);
  sweeper->Back("ZQV", &ZQV::Impl::Cleaner::Execute);
  sweeper->Back("ZQV Bootstrapper", &ZQV::Bootstrapper::ClearEverything);
  sweeper->Back("AppLogHandler", &AppLogHandler::ClearEverything);
  sweeper->Back("AppStartupSystem", &AppStartupSystem::Reset);
  sweeper->Back("PerformanceController", &PerformanceControl::PerformanceController::ClearEverything);
  sweeper->Back("MessengerHub", &ClearMessengerHub);
  sweeper->Back("CoreObject", &CoreObject::ClearEverything);
  sweeper->Back("com.kestrum.e3d.runtime-inspector", &RuntimeInspectorHelper::ClearEverything);
  sweeper->Back("TaskLoop", &BasicLaunchProcedure::ClearTaskLoop);
  sweeper->Back("SecureActionUtils", &SecureActionUtils::ClearEverything);
}

}  // namespace

// Only the status Unknown lets a run begin. During a run it is Begining and afterwards Ended, so a
// second call logs an error and returns; nothing in this function sets it back to Unknown.
rt::Task<> AppCleaner::StartAsync() {
  if (AppCleanerSystem::State != AppCleanerSystem::Status::Unknown) {
    rt::LogError("No Need To Clean Again");
    co_return;
  }
  // Status and source are set before the first co_await, so code that runs during the sweep sees a
  // run in progress and finds the new source, not one completed earlier.
  AppCleanerSystem::State = AppCleanerSystem::Status::Begining;
  AppCleanerSystem::CompletionSource = rt::TaskSource<bool>();
  // The start-up counts as not started from here on, ahead of AppStartupSystem::Reset, which is
  // one of the Back steps.
  AppStartupSystem::State = AppStartupSystem::StateValue::NotStarted;
  rt::Log("AppCleaner开始运行！");
  rt::Guarded(&rt::AssetBundle::ClearDownloads);
  auto sweeper = rt::New<Sweeper>();
  BuildFront(sweeper);
  BuildMiddle(sweeper);
  BuildBack(sweeper);
  co_await sweeper->RunAsync();
  // Ended is set before the source completes, so whoever wakes from it already reads the final
  // status.
  AppCleanerSystem::State = AppCleanerSystem::Status::Ended;
  AppCleanerSystem::CompletionSource.TrySetResult(true);
}

}  // namespace App::Main
