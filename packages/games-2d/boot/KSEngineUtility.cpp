#include "games-2d/boot/KSEngineUtility.h"

#include "engine/assets/Resources.h"
#include "engine/core/Log.h"
#include "engine/scene/KeepForApp.h"
#include "engine/scene/content/Copy.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "games-2d/framework/GameUtility.h"
#include "games-2d/framework/Global.h"
#include "games-2d/launch-2d/LaunchProcedures.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/assets/AddressablesManager.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"

namespace Kestrum::App {

using Framework::App::Global;
using Framework::Launcher::SpecialProjectCodes;
using Modules::Native::NativeProtocol;
using SubAppSys::SubAppSystem;

static rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger("KSEngineUtility"); }
static std::string GetModuleName() { return AppConfig::GetApp()->GetString("moduleName", ""); }

rt::Task<> KSEngineUtility::CreatModule() {
  co_await BuildInModulesCtrl::Initialize();
  co_await CacheModulesCtrl::Initialize();
  co_await Framework::Utilities::GameUtility::WaitForDebugConnection();
  const std::string id = Global::isBundle ? GetModuleName() : SpecialProjectCodes::DevMode;
  Modules::SubAppSys::SubAppInfo::CurrentModuleKey = id;
  co_await SubAppSystem::LaunchAsync(id, SubAppSys::SubAppLaunchMode::Single);
}

static rt::Task<> EnterScene(std::string address) {
  const auto handle = Modules::Addressable::AddressablesManager::LoadSceneAsync(address);
  co_await handle;
  if (handle->GetScene()) {
    Zaziv::CrashReport::CrashReportHelper::PrintLog(0, "Initialization scene loaded successfully.");
  } else {
    Logger()->Warn("加载场景:" + address + "错误");
  }
}

void KSEngineUtility::OnEnterModuleScene() {
  NativeProtocol::SetCrashTag("Custom", "Init_Framework_Finish");
  NativeProtocol::SetGameState("InitFrameWork", "Finish");
  Logger()->Debug("OnEnterModuleScene");
  const auto subApp = SubAppSystem::GetSubApp(GetModuleName());
  if (!subApp || !subApp->entry) return;
  Logger()->Debug("enterScene:" + subApp->entry->resKey);
  EnterScene(subApp->entry->resKey).Forget();
}

static rt::Task<> CreateAndEnter() {
  co_await KSEngineUtility::CreatModule();
  KSEngineUtility::OnEnterModuleScene();
}

void KSEngineUtility::LoadModule() { CreateAndEnter().Forget(); }

void KSEngineUtility::InstantiatePersistentManager() {
  if (Global::PersistentManagers) return;
  const auto original = rt::Resources::Load<rt::SceneObject>("PersistentManagers");
  if (!original) return rt::LogError("there is no resource PersistentManagers");
  Global::PersistentManagers = rt::Copy(original);
  rt::KeepForApp(Global::PersistentManagers);
}

}  // namespace Kestrum::App
