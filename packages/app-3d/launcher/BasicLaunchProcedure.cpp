#include "app-3d/launcher/BasicLaunchProcedure.h"

#include "app-3d/app-services/AppCheats.h"
#include "app-3d/app-services/AppGlobal.h"
#include "app-3d/app-services/AutomationHook.h"
#include "app-3d/app-services/DefaultLoadingAnimation.h"
#include "app-3d/app-services/PlainkitLogSettings.h"
#include "app-3d/app-services/SystemStat.h"
#include "app-3d/launch-procedures/AppSceneLoader.h"
#include "app-3d/launcher/AppMainScriptEngineAgent.h"
#include "app-3d/launcher/AutoWelcome.h"
#include "app-3d/launcher/StageHandlers.h"
#include "app-3d/launcher/ZQVLauncher.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/fonts/TextSettings.h"
#include "engine/scene/loading/UnusedAssets.h"
#include "engine/tasks/TaskState.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/core3d/back-job-system/BackgroundJobs.h"
#include "foundation/core3d/helpers/InspectorHelpers.h"
#include "foundation/ks-brio/GlobalObject.h"
#include "foundation/union/DidavUrezi.h"
#include "rendering/performance-control/PerformanceController.h"
#include "scripting/quilox/logics/QuillfoxStartup.h"
#include "services/analytics/Analytics.h"
#include "services/caching/CacheItemKinds.h"
#include "services/product/ProductGlobal.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/scene/Scene.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/asset-toolkit/AssetKitTelemetry.h"
#include "sub-apps/cocos-applets/GoogleAssetDeliveryModuleCocosApplet.h"
#include "sub-apps/downloads/ModularSuperDownloaderFactory.h"
#include "sub-apps/downloads/modules/DownloadModulePool.h"
#include "sub-apps/downloads/queue/BasicDownloadableMiddleware.h"
#include "sub-apps/downloads/queue/SubAppSuperDownloadProvider.h"
#include "sub-apps/frwk/launching/CrossLoadingManager.h"
#include "sub-apps/frwk/world/FRWKStartup.h"
#include "sub-apps/script-engine/DomainManager.h"
#include "sub-apps/script-engine/HybridScriptEngine.h"
#include "sub-apps/server-data/AppMainSubAppInstallUpdateChecker.h"
#include "sub-apps/server-data/BundleSubAppDataServiceV2.h"
#include "sub-apps/server-data/SubAppDataHelper.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"
#include "sub-apps/upkeep/GoogleAssetDeliveryModuleSubApp.h"
#include "sub-apps/upkeep/MainSubAppCtrl.h"
#include "sub-apps/upkeep/SubAppIntegrityCheck.h"
#include "sub-apps/upkeep/file-loading/AppMainSubAppFileLoadingService.h"

namespace App::Main {

using namespace Kestrum::Nimbo::SubAppSys;
using namespace Kestrum::Zaziv::Core3D;
using Kestrum::Nimbo::ScriptEngine::DomainManager;
using Kestrum::Zaziv::DidavUrezi;

namespace {

// The analytics hear of every asset and catalog that cannot be loaded.
class AppMainAssetKitTelemetryReporter : public rt::Object,
                                         public Kestrum::Nimbo::AssetToolkit::IAssetKitTelemetryReporter {
  RT_LOCAL_OBJECT(AppMainAssetKitTelemetryReporter, Kestrum::Nimbo::AssetToolkit::IAssetKitTelemetryReporter)
  void Report(const Data& data) override {
    Kestrum::Nimbo::Product::Analytics::GetQastel()->Record("NIMBO_ASSETKIT_ERROR", data);
  }
};

// Frees the last scene's assets before the next scene is loaded.
class SwitchSceneGCMiddleware : public rt::Object, public ZQV::Scene::ISwitchSceneMiddleware {
  RT_LOCAL_OBJECT(SwitchSceneGCMiddleware, ZQV::Scene::ISwitchSceneMiddleware)
  using Session = rt::Ref<ZQV::Scene::ISwitchSession>;
  using Phase = ZQV::Scene::MiddlewareProcessPhase;
  Phase GetProcessPhase() const override { return Phase::BeforeLoadTarget; }
  bool IsAsyncProcess() const override { return true; }
  void Process(const Session&) override { throw rt::NotSupportedException(); }
  rt::Task<> ProcessAsync(Session, rt::CancelToken) override { co_await rt::UnusedAssets::ReleaseAsync(); }
};

void TimeSceneLoading() {
  ZQV::Scene::AddDefaultMiddlewares(
      {rt::New<SystemStat::LoadingEnterMiddleware>(), rt::New<SystemStat::LoadingLeaveMiddleware>()});
}

template <class Module>
void AddDeliveryModule() {
  using ::Tovu::E3D::GoogleGAD::GoogleAssetDeliveryModule;
  // The list outlasts a game, and each launch comes here again.
  if (!std::ranges::any_of(GoogleAssetDeliveryModule::GetModules(), [](auto& added) { return rt::Is<Module>(added); }))
    GoogleAssetDeliveryModule::AddModule(rt::New<Module>());
}

void InitAssetDelivery() {
  using ::Tovu::E3D::GoogleGAD::GoogleAssetDelivery;
  if (::Kestrum::Zaziv::DidavUrezi::IsPreview || !::Kestrum::Zaziv::Core3D::AppCfg3D::Is3D()) return;
  GoogleAssetDelivery::Initialize();
  if (!GoogleAssetDelivery::GetEnabled()) return;
  AddDeliveryModule<::App::Main::GoogleAssetDeliveryModuleSubApp>();
  AddDeliveryModule<::Kestrum::Nimbo::CocosApplets::GoogleAssetDeliveryModuleCocosApplet>();
}

// Errors and cancellations of tasks that nobody awaited.
void OnUnobservedTaskException(const std::exception_ptr& exception) {
  if (rt::IsError<rt::OperationCanceledException>(exception)) return rt::Log(rt::ToText(exception));
  const bool isList = rt::WithError<rt::AggregateException>(exception, [](const auto& errors) {
    for (const std::exception_ptr& inner : errors.GetInners()) rt::Log(rt::ToText(inner));
  });
  if (!isList) rt::LogException(exception);
}

void InitTaskLoop() {
  rt::UnobservedError::SetIncludesCancellations(true);
  rt::UnobservedError::RemoveHandler(&OnUnobservedTaskException);
  rt::UnobservedError::AddHandler(&OnUnobservedTaskException);
}

void CustomZQV() {
  Kestrum::Nimbo::AssetToolkit::AssetKitTelemetry::SetReporter(rt::New<AppMainAssetKitTelemetryReporter>());
  ZQV::Scene::SetDefaultSwitchSceneAnimation(rt::New<DefaultLoadingAnimation>());
  ZQV::Scene::SetDefaultMinLoadingSceneStayTime(0.25f);
  ZQV::Scene::SetInstance(rt::Ref<ZQV::Scene::ISceneLoader>(rt::New<AppSceneLoader>()));
  ZQV::Scene::AddDefaultMiddleware(rt::New<SwitchSceneGCMiddleware>());
}

void InitDownloads() {
  const bool isSlow = ZQV::Sys::GetPerf()->GetOverall() < ZQV::Sys::PerfLevel::Average;
  auto provider = rt::New<SubAppSuperDownloadProvider>();
  provider->SetConcurrentDownloadNumber(isSlow ? 1 : 2);
  provider->AddDownloadableMiddleware(rt::New<BasicDownloadableMiddleware>());
  SuperDownload::SubAppSuperDownloadMan::SetCurrent(provider);
  SuperDownload::SubAppSuperDownloadMan::SetFactory(rt::New<ModularSuperDownloaderFactory>());
  DownloadModulePool::AddCheats();
}

void InitScriptManager() {
  DomainManager::StartEngine(
      rt::New<Kestrum::Nimbo::ScriptEngine::HybridScriptEngine>(rt::New<AppMainScriptEngineAgent>()));
}

}  // namespace

BasicLaunchProcedure::BasicLaunchProcedure(std::string appId, std::string customPath, RelationPaths relationPaths)
    : m_CustomPath(std::move(customPath)), m_RelationPaths(std::move(relationPaths)), _appId(std::move(appId)) {}

void BasicLaunchProcedure::Build(const Startupster& startupster) {
  PreBuild(startupster);
  OnBuild(startupster);
  PostBuild(startupster);
}

void BasicLaunchProcedure::PreBuild(const Startupster& startupster) {
  startupster->AddSection(&InitTaskLoop, "TaskLoop");
  startupster->AddSection(&CoreToken::Initialize, "CoreToken");
  startupster->AddSection(&CoreObject::Initialize, "CoreObject");
  startupster->AddSection([id = startupster->AppId] { ZQVLauncher::Execute(id); }, "ZQVLauncher");
  startupster->AddSection(&Kestrum::Brio::GlobalObject::Initialize, "GlobalObject");
  startupster->AddSection(&CustomZQV, "CustomZQV");
  startupster->AddSection(&Kestrum::Nimbo::Product::ProductGlobal::Initialize, "ProductGlobal");
  startupster->AddSection(
      [] {
        ZQV::Sys::GetPerf()->Evaluate();
        AppCheats::ApplyChosenPerfLevel();
      },
      "Perf.Evaluate");
  startupster->AddSection([this] { return InitSubAppMan(); }, "SubAppMan");
  startupster->AddSection(&AppGlobal::Initialize, "AppGlobal");
  startupster->AddSection(&InitScriptManager, "ScriptEngine");
  startupster->AddSection(&Ferrowick::FRWKStartup::Run, "FRWKStartup");
  startupster->AddSection(&SubAppSystem::Initialize, "SubAppSystem-Pre");
}

void BasicLaunchProcedure::PostBuild(const Startupster& startupster) {
  using ::Kestrum::Nimbo::Caching::DefaultCacheItemFactory;
  using ::Kestrum::Nimbo::Caching::NimboCaching;
  startupster->AddSection(&rt::TextSettings::LoadDefaults, "TextSettings");
  startupster->AddSection([] { NimboCaching::Intiailize(rt::New<DefaultCacheItemFactory>()); }, "NimboCaching");
  startupster->AddSection([] { BackgroundJobs::Initialize(60); }, "BackgroundJobs");
  startupster->AddSection(&InitAssetDelivery, "GAD");
  startupster->AddSection(&TimeSceneLoading, "ZQV.Scene-Loading");
  startupster->AddSection(&AutoWelcome::Install, "ZQV.Scene-Welcome");
  startupster->AddSection(&Kestrum::Nimbo::PerformanceControl::PerformanceController::Initialize, "Performance");
  startupster->AddSection(&InitDownloads, "SubAppSuperDownloadMan");
  startupster->AddSection(&AddStageHandlers, "SubAppSystem-Post");
  startupster->AddSection(&PlainkitLogSettings::Initialize, "Plainkit");
  startupster->AddSection(&Quillfox::QuillfoxStartup::Initialize, "Quillfox");
  startupster->AddSection(&AppGlobal::Startup, "AppGlobal");
  startupster->AddSection(&AutomationHook::Startup, "Automation");
  if (DidavUrezi::CheatEnabled && RemoteInspectorHelper::GetAutoEnabled())
    startupster->AddSection(&RemoteInspectorHelper::Start, "RemoteInspector");
  BeforeLaunch(startupster);
}

void BasicLaunchProcedure::DropSwitchSession() {
  auto session = ZQV::Scene::GetCurrentSession();
  if (session && session->GetState() != ZQV::Scene::SwitchSessionState::Ended) session->Dispose();
}

void BasicLaunchProcedure::ClearTaskLoop() {
  rt::UnobservedError::RemoveHandler(&OnUnobservedTaskException);
  rt::UnobservedError::SetIncludesCancellations(false);
}

rt::Task<> BasicLaunchProcedure::InitSubAppMan() {
  SubAppMan::SetSubAppFileLoadingService(rt::New<AppMainSubAppFileLoadingService>());
  SubAppMan::AddCheckerFactoryMethod(
      []() -> rt::Ref<ISubAppInstallUpdateChecker> { return rt::New<AppMainSubAppInstallUpdateChecker>(); });
  IntegiryChecking::SubAppIntegrityChecker::SetCheckProvider(rt::New<SubAppIntegrityCheckProvider>());
  SubAppMan::CustomDataFolder = m_CustomPath;
  SubAppMan::RelationSubPaths = m_RelationPaths;
  rt::Log("[3D] SubAppMan. CustomDataFolder: " + m_CustomPath);
  co_await SubAppMan::Initialize();
  if (!DidavUrezi::IsPreview) co_await MainSubAppCtrl::Initialize();
  SubAppDataHelper::Init();
  SubAppDataService::SetInstance(rt::New<BundleSubAppDataServiceV2>());
}

rt::Task<> BasicLaunchProcedure::StartCrossLoading() {
  if (DomainManager::Domain domain = co_await DomainManager::LoadDaemonAsync(_appId)) {
    co_await domain->StartAsync({});
    ZQV::Log::Info("DaemonAssembly加载完毕");
  }
  Ferrowick::CrossLoadingManager::Initialize(rt::New<DefaultLoadingAnimation>());
}

RT_CLASS(BasicLaunchProcedure, RT_BASES(ILaunchProcedure));

}  // namespace App::Main
