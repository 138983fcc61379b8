#include "services-2d/app-data/BuildInModulesCtrl.h"

#include "engine/core/StateReset.h"
#include "engine/files/Path.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::App {

namespace {

rt::OrderedMap<std::string, rt::Ref<IBuildInModule>> buildInModules;
bool _isInitialize = false;

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  buildInModules.clear();
  _isInitialize = false;
});

}  // namespace

rt::Task<> BuildInModulesCtrl::Initialize(std::vector<std::string> buildInModuleIds) {
  if (std::exchange(_isInitialize, true)) co_return;
  const auto listed = AppConfig::GetConfig()->GetCocosArray<std::string>("BUILD_IN_MODULE");
  const auto copied = AppConfig::GetConfig()->GetCocosArray<std::string>("COPY_BUILD_IN_MODULE");
  auto add = [&](const std::string& id, const char* root) {
    auto module = rt::New<BuildInModule>(id, rt::Path::Combine(root, id));
    module->SetIsLaunchCopy(std::ranges::find(copied, id) != copied.end());
    AddBuildInModule(module);
  };
  buildInModules.clear();
  for (const std::string& id : buildInModuleIds) {
    bool isFramework = id == SubAppManageUtil::FRAMEWORK_NAEM;
    add(id, isFramework ? SubAppManageUtil::FRAMEWORK_FOLDER_NAME : SubAppManageUtil::SUB_APP_FOLDER_NAME);
  }
  for (const std::string& id : listed) {
    if (!id.empty()) add(id, SubAppManageUtil::SUB_APP_FOLDER_NAME);
  }
  co_await CheckCopyFromStreamingAssets(true, true);
}

void BuildInModulesCtrl::ClearEverything() { _isInitialize = false; }

rt::Task<> BuildInModulesCtrl::CheckCopyFromStreamingAssets(bool isCheck, bool isRevision) {
  Log::LogManager::GetLogger("BuildInModulesCtrl")
      ->DebugFormat("try CheckCopyFromStreamingAssets isCheck:{0} isRevision:{1}", isCheck, isRevision);
  // Modules may come and go during a copy.
  const auto modules = buildInModules;
  for (const auto& [id, module] : modules)
    co_await module->CheckCopyFromStreamingAssets(isCheck, isRevision, module->GetIsLaunchCopy());
}

rt::Ref<IBuildInModule> BuildInModulesCtrl::GetBuildInModule(const std::string& subAppId) {
  auto found = buildInModules.find(subAppId);
  return found == buildInModules.end() ? nullptr : found->second;
}

bool BuildInModulesCtrl::TryGetBuildInModule(const std::string& supAppId, rt::Ref<IBuildInModule>& module) {
  module = GetBuildInModule(supAppId);
  return !module.IsNull();
}

bool BuildInModulesCtrl::IsBuildInModule(const std::string& supAppId) {
  auto module = GetBuildInModule(supAppId);
  return module && module->GetVersion()->IsBuildInModule;
}

std::string BuildInModulesCtrl::GetResourceRoot(const std::string& subAppId) {
  const auto module = GetBuildInModule(subAppId);
  return module ? module->GetResourceRoot() : GetInstallRoot(subAppId);
}

std::string BuildInModulesCtrl::GetInstallRoot(const std::string& subAppId) {
  if (const auto module = GetBuildInModule(subAppId)) return module->GetPersistantRoot();
  if (!rt::Path::IsFileName(subAppId)) throw rt::ArgumentException("'" + subAppId + "' is no id of a sub-app");
  if (!Info::IsGameDataPath)
    return rt::Path::Combine(SubAppManageUtil::PersistantDataPath, SubAppManageUtil::SUB_APP_FOLDER_NAME, subAppId);
  const bool isRunning = Info::LoadGameData && Info::LoadGameData->ident == subAppId;
  if (isRunning && !Info::GamePath.empty()) return Info::GamePath;
  return rt::Path::Combine(Info::GameDataPath, subAppId);
}

void BuildInModulesCtrl::AddBuildInModule(rt::Ref<IBuildInModule> buildInModule) {
  const std::string id = buildInModule->GetSubappID();
  if (!buildInModules.contains(id)) buildInModules[id] = buildInModule;
}

void BuildInModulesCtrl::RemoveBuildInModule(rt::Ref<IBuildInModule> buildInModule) {
  buildInModules.erase(buildInModule->GetSubappID());
}

void BuildInModulesCtrl::ReMoveBuildInModuleByType(EModuleType eModuleType) {
  const auto modules = buildInModules;
  for (const auto& [id, module] : modules) {
    if (module->GetModuleType() == eModuleType) buildInModules.erase(id);
  }
}

}  // namespace Kestrum::App
