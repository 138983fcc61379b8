#include "games-2d/boot/LaunchGame2D.h"

#include <algorithm>

#include "engine/assets/Assets.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/device/Screen.h"
#include "engine/graphics/Texture2D.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/loading/UnusedAssets.h"
#include "engine/tasks/GuardedAsync.h"
#include "engine/tasks/Time.h"
#include "engine/tween/Tweens.h"
#include "foundation/union-sampler/TimeSampler.h"
#include "foundation/union/StartupState.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "games-2d/boot/Automation.h"
#include "games-2d/boot/KSEngineHelper.h"
#include "games-2d/boot/KSEngineUtility.h"
#include "games-2d/boot/RecommendManager.h"
#include "games-2d/boot/SceneInit.h"
#include "games-2d/boot/SubManager.h"
#include "games-2d/framework/ErrorLogger.h"
#include "games-2d/framework/Global.h"
#include "games-2d/framework/SceneManager.h"
#include "games-2d/launch-2d/LaunchProcedures.h"
#include "games-2d/launch-2d/NativeMessageHandlerCtrl2D.h"
#include "games-2d/lua/LuaManager.h"
#include "games-2d/sub-app-layer/AudioNeighbour.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "games-2d/sub-app-layer/download/SubAppDownloadManager.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/app-data/VersionCache.h"
#include "services-2d/assets/AssertLoader.h"
#include "services-2d/assets/CatalogKit.h"
#include "services-2d/assets/async-loader/AysncLoaderManger.h"
#include "services-2d/base/CoroutineTool.h"
#include "services-2d/base/Scheduler.h"
#include "services-2d/download/default/Bootstrapper.h"
#include "services-2d/download/default/DownloadTokens.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/host-bridge/NativeMessageCallback.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/luabundle/LuaScriptPathManager.h"
#include "services-2d/prefs/Preferences.h"
#include "services-2d/request/Bootstrapper.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"

namespace Kestrum::App {

RT_CLASS(LaunchGame2D, RT_METHOD(OnStartSystemAsync), RT_METHOD(OnPreExitGameAsync), RT_METHOD(OnExitGameAsync),
         RT_METHOD(ClearEverything));

using Framework::App::Global;
using Framework::Base::Tools::CoroutineTool;
using Framework::Luas::CoroutineRunner;
using Framework::Luas::LuaManager;
using Framework::Schedulers::Scheduler;
using GameEngine::Framework::Scripts::ErrorLogger;
using GameEngine::Framework::Scripts::LogUtilities;
using Modules::Addressable::AssertLoader;
using Modules::Addressable::AysncLoaderManger;
using Modules::Addressable::CatalogKit;
using Modules::EventListener::CustomEventListener;
using Modules::Native::NativePluginEventHandler;
using Modules::Native::NativeProtocol;
using Modules::SubAppSys::SubAppDownloadManager;
using Modules::SubAppSys::SubAppInfo;
using Zaziv::CrashReport::CrashReportHelper;
using Zaziv::Sampler::TimeSampler;

namespace {

// The launch of this run. Whoever boots again meanwhile waits for the same.
rt::Task<> launch;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { launch = nullptr; });

rt::Task<> Run(rt::Routine routine) { return CoroutineTool::GetInstance()->StartRoutine(routine)->GetTask(); }

// A setting that is missing has its usual value, as do all in a section that is missing.
bool ReadSwitch(const char* section, const char* key) {
  const auto settings = AppConfig::GetConfig()->Subset(section);
  return settings && settings->GetBoolean(key, false);
}

}  // namespace

// Enters the start-up of the 2D services.
class BootstrapStarter {
 public:
  static void Execute() {
    Util::Bootstrapper::AddBootstrapper("DL", rt::New<DownLoad::Default::Bootstrapper>());
    Util::Bootstrapper::AddBootstrapper("Request", rt::New<Net::Bootstrapper>());
  }

  static void ClearEverything() { Util::Bootstrapper::ClearEverything(); }
};

// Starts up the 2D framework for one game.
class LaunchGame2DWarp : public rt::Object {
  RT_OBJECT(LaunchGame2DWarp)
  // Prepares the engine and the host's link, and has the product launch the framework. Ends when that is launched.
  rt::Task<> PreLaunch(std::string) {
    SetEngineConfigs();
    TimeSampler::Begin("LaunchGame2DWarp PreLaunch");
    InitializeLogging();
    Info::Initialize();
    Zaziv::PackageReader::PackageAssetsLoader::Initialize();
    co_await NativePluginEventHandler::GetInstance()->Startup();
    const auto helper = KSEngineHelper::GetInstance();
    helper->SetGameLauncher(rt::New<WorldProductEngineListener>());
    helper->BindLaunchAction({this, &LaunchGame2DWarp::Launch});
    helper->OnPostPreLaunch();
    // The load that comes next reads what the launch sets.
    if (launch) co_await launch;
    TimeSampler::End("LaunchGame2DWarp PreLaunch");
  }

  // Launches the framework, once in a run.
  void Launch() {
    if (launch) return;
    Global::isInitialization = true;
    E2d::Launcher::NativeMessageHandlerCtrl2D::Startup();
    InitializeCrashReport();
    InitializeTweens();
    Global::isBundle = true;
    launch = LaunchGameAsync();
  }

  static void ClearEverything() {
    launch = nullptr;
    Global::ClearEverything();
    Global::isInitialization = false;
  }

 private:
  void SetEngineConfigs() {
    rt::Time::SetMaximumDeltaTime(0.1f);
    rt::Time::SetTargetFrameRate(int(rt::Screen::Get().GetRefreshRate()));
    rt::Screen::Get().sleepTimeout = rt::Screen::kNeverSleep;
    for (rt::LogType type : {rt::LogType::Log, rt::LogType::Warning})
      rt::SetStackTraceMode(type, rt::StackTraceMode::None);
  }

  void InitializeLogging() {
    // It stays for all games of this run.
    if (!Global::ErrorLogger) Global::ErrorLogger = rt::New<ErrorLogger>();
    NativeProtocol::SetCrashTag("Custom", "Init_Framework_Begin");
    NativeProtocol::SetGameState("InitFrameWork", "Begin");
  }

  void InitializeCrashReport() {
    CrashReportHelper::Initialize();
    const auto logs = Log::LogManager::GetDefault();
    logs->RemoveCrashReportMessageReceived(&OnCrashReportMessageReceived);
    logs->AddCrashReportMessageReceived(&OnCrashReportMessageReceived);
  }

  static void OnCrashReportMessageReceived(int type, const std::string& message) {
    CrashReportHelper::PrintLog(type, message);
  }

  void InitializeTweens() { rt::Tweens::GetSettings() = {.isSafe = !Info::IsDebug, .defaultEase = rt::Ease::Linear}; }

  rt::Task<> LaunchGameAsync() {
    SubAppInfo::PreferencesInit();
    SetReadConfigs();
    Modules::Automation::Startup();
    if (Global::isBundle) {
      Global::LaunchProcedure = rt::New<Framework::Launcher::BundleLaunchProcedure>();
    } else {
      Global::LaunchProcedure = rt::New<Framework::Launcher::DevModeLaunchProcedure>();
    }
    Global::LaunchProcedure->BuildStartup();
    BootstrapStarter::Execute();
    // A 3D game's loader would look for the modules' bundles in that game.
    rt::Assets::SetBundleLoader(nullptr);
    CatalogKit::Initialize();
    co_await Run(AssertLoader::GetInstance()->Initialize());
    co_await Run(AysncLoaderManger::GetInstance()->Initialize());
    SubAppManageUtil::CheckInit();
    KSEngineUtility::InstantiatePersistentManager();
    Zaziv::StartupState::Remember();
    if (Global::isInitialization) KSEngineHelper::GetInstance()->OnPostLaunch();
  }

  void SetReadConfigs() {
    const int level = AppConfig::GetApp()->GetInt("logLevel", Info::IsDebug ? 0 : 2);
    Log::LogManager::GetDefault()->SetLevel(Log::Level(level));
    LogUtilities::SetLogLevelLog(level);
    Info::IsSubModule = AppConfig::GetApp()->GetBoolean("isSubModule", false);
    Global::IsSpaceManagementEnabled = ReadSwitch("setting", "IsSpaceManagementEnabled");
  }
};
RT_CLASS(LaunchGame2DWarp);

// ---- The framework for the launcher

rt::Task<> LaunchGame2D::OnStartSystemAsync() { return rt::New<LaunchGame2DWarp>()->PreLaunch(""); }

rt::Task<> LaunchGame2D::OnPreExitGameAsync() {
  rt::Log("LaunchGame2D:OnPreExitGameAsync start");
  SubManager::GetInstance()->ExitGame("");
  rt::Log("LaunchGame2D:OnPreExitGameAsync end");
  co_return;
}

rt::Task<> LaunchGame2D::OnExitGameAsync() {
  rt::Log("LaunchGame2D:OnExitGameAsync start");
  CustomEventListener::Clear(false);
  SubAppInfo::LastSceneName = std::exchange(SubAppInfo::CurSceneName, "Empty");
  CrashReportHelper::SetUserId(GenerateUserId());
  co_await EndGameAsync();
  ClearEverything();
  rt::Log("LaunchGame2D:OnExitGameAsync end");
}

// A step that fails stops no other: what it left would keep the next game from launching.
rt::Task<> LaunchGame2D::EndGameAsync(rt::CancelToken next) {
  co_await rt::GuardedAsync([] { return SubAppInfo::CloseModuleAsync(true); });
  if (next.IsCancelled()) co_return;
  // They hold functions of the game's scripts.
  if (const auto stopAll = Modules::SubAppSys::AudioNeighbour::Get().stopAll) rt::Guarded([&] { stopAll(true); });
  SubManager::GetInstance()->reset();
  RecommendManager::GetInstance()->reset();
  co_await CleanUpAsync();
  if (next.IsCancelled()) co_return;
  rt::Guarded(&ResetCatalogKit);
  co_await rt::UnusedAssets::ReleaseAsync();
  if (next.IsCancelled()) co_return;
  SubAppSys::SubAppSystem::Clear();
  NativeProtocol::RemoveAd();
  if (NativeProtocol::isShowDemoPackageEntrance) NativeProtocol::HideDemoPackageEntrance();
  // Nobody hears the host say so any more.
  Framework::App::SceneInit::hasAd = Framework::App::SceneInit::isAddAd = false;
}

std::string LaunchGame2D::GenerateUserId() {
  return SubAppInfo::CurrentModuleKey + "=" + SubAppInfo::LastSceneName + "-" + SubAppInfo::CurSceneName;
}

rt::Task<> LaunchGame2D::CleanUpAsync() {
  if (LuaManager::GetIsInit() && LuaManager::HasInstance())
    co_await rt::GuardedAsync([] { return LuaManager::GetInstance()->DisposeAsync(); });
  // A game that had no scripts yet may have loaded them.
  if (AysncLoaderManger::HasInstance()) rt::Guarded([] { AysncLoaderManger::GetInstance()->ReleaseEverything(); });
  rt::Guarded(&AssertLoader::DeleteAll);
  if (SubAppDownloadManager::HasInstance()) rt::Guarded([] { SubAppDownloadManager::GetInstance()->Dispose(); });
}

void LaunchGame2D::ResetCatalogKit() {
  const auto& kept = Framework::Launcher::SpecialProjectCodes::DefaultModules;
  const auto catalogs = CatalogKit::GetCatalogDic();
  for (const auto& [id, catalog] : catalogs) {
    if (std::ranges::find(kept, id) != kept.end()) continue;
    CatalogKit::RemoveCatalog(id);
    Tovu::LuaBundle::LuaScriptPathManager::GetInstance()->RemoveLuaPath(id);
  }
  CacheModulesCtrl::ClearCacheModule();
}

void LaunchGame2D::ClearEverything() {
  KSEngineHelper::Release();
  Global::ClearEverything();
  Info::ClearEverything();
  E2d::Launcher::NativeMessageHandlerCtrl2D::ClearEverything();
  BootstrapStarter::ClearEverything();
  if (const auto clearAudio = Modules::SubAppSys::AudioNeighbour::Get().clearEverything) clearAudio();
  if (Scheduler::HasInstance()) Scheduler::GetInstance()->DestroySelf();
  AysncLoaderManger::ClearEverything();
  AysncLoaderManger::Release();
  if (LuaManager::HasInstance()) LuaManager::GetInstance()->DestroySelf();
  if (CoroutineRunner::HasInstance()) CoroutineRunner::GetInstance()->DestroySelf();
  LuaManager::ClearEverything();
  LaunchGame2DWarp::ClearEverything();

  // A switch that the exit has overtaken leaves its capture.
  rt::Destroy(std::exchange(SubAppInfo::ScreenTexture2D, nullptr));
  Modules::Automation::ClearEverything();
  DownLoad::Default::DownloadTokens::CancelAll();
  BuildInModulesCtrl::ClearEverything();
  CacheModulesCtrl::ClearEverything();
  Cache::VersionCache::ClearEverything();
  Prefs::Preferences::ClearEverything();
  Framework::App::SceneManager::EnableLoadingSettings(false);
  rt::Tweens::KillAll();
  rt::TweenDriver::DestroyInstance();
}

// Old scenes have these two. They do nothing.
class InitializationLoader : public rt::Behaviour {
  RT_OBJECT(InitializationLoader)
  rt::Ease defaultEaseType = rt::Ease::Linear;
};
RT_CLASS(InitializationLoader, RT_BASES(rt::Behaviour), RT_FIELD(defaultEaseType));

class EditorColdStartup : public InitializationLoader {
  RT_OBJECT(EditorColdStartup)
};
RT_CLASS(EditorColdStartup, RT_BASES(InitializationLoader));

}  // namespace Kestrum::App
