#include "services-2d/app-data/CacheModulesCtrl.h"

#include "engine/core/StateReset.h"
#include "engine/core/TakeOut.h"
#include "engine/files/Path.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::App {

namespace {

std::vector<rt::Ref<CacheModule>> cacheModules;
bool _isInitialize = false;

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger("CacheModulesCtrl"); }

bool MayMerge() {
  return CacheModulesCtrl::EnableAutoSyncCacheModules =
             AppConfig::GetApp()->GetBoolean("enableAutoSyncCacheModules", true);
}

// An update that cannot be merged, because the disk is full for instance, holds up none of the others and no game.
rt::Task<> Merge(rt::Ref<CacheModule> module) {
  try {
    co_await module->CheckCopyFromCacheAssetsAsync();
  } catch (...) {
    Logger()->Error("The update of " + module->SubappID + " cannot be merged", std::current_exception());
  }
}

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  std::exchange(cacheModules, {});
  _isInitialize = false;
  CacheModulesCtrl::CacheModuleIDs.clear();
  CacheModulesCtrl::EnableAutoSyncCacheModules = true;
});

}  // namespace

rt::Task<> CacheModulesCtrl::Initialize() {
  if (std::exchange(_isInitialize, true)) co_return;
  if (MayMerge()) co_await CheckCopyFromCacheDirs();
}

rt::Task<> CacheModulesCtrl::MergeAhead(std::string id) {
  if (rt::Path::IsFileName(id) && MayMerge()) co_await Merge(rt::New<CacheModule>(id, id));
}

void CacheModulesCtrl::ClearEverything() { _isInitialize = false; }

rt::Task<> CacheModulesCtrl::CheckCopyFromCacheDirs() {
  Logger()->Debug("try CheckCopyFromCacheDirsAsync");
  const std::string root = SubAppManageUtil::GetSubAppCachePath();
  if (!rt::Directory::Exists(root)) co_return;
  for (const std::string& folder : rt::Directory::GetDirectories(root)) {
    const std::string id = rt::Path::GetFileName(folder);
    co_await Merge(rt::New<CacheModule>(id, id));
  }
}

rt::Task<> CacheModulesCtrl::CheckCopyFromCacheAssetsAsync() {
  Logger()->Info("try CheckCopyFromCacheAssetsAsync");
  // The list may change during a merge.
  for (const auto& module : std::vector(cacheModules)) co_await Merge(module);
}

const std::vector<rt::Ref<CacheModule>>& CacheModulesCtrl::GetCacheModules() { return cacheModules; }

rt::Ref<CacheModule> CacheModulesCtrl::GetCacheModule(const std::string& supAppId) {
  auto found = std::ranges::find(cacheModules, supAppId, [](const auto& module) { return module->SubappID; });
  return found == cacheModules.end() ? nullptr : *found;
}

bool CacheModulesCtrl::TryGetCacheModule(const std::string& supAppId, rt::Ref<CacheModule>& module) {
  module = GetCacheModule(supAppId);
  return !module.IsNull();
}

void CacheModulesCtrl::AddCacheModule(const std::string& id) {
  if (!IsCacheModule(id)) cacheModules.push_back(rt::New<CacheModule>(id, id));
}

void CacheModulesCtrl::AddCacheModules(const std::vector<std::string>& ids) {
  for (const std::string& id : ids) AddCacheModule(id);
}

void CacheModulesCtrl::RemoveCacheModule(std::string id) {
  rt::TakeOut(cacheModules, [&](const auto& module) { return module->SubappID == id; });
}

void CacheModulesCtrl::RemoveCacheModules(const std::vector<std::string>& ids) {
  for (const std::string& id : ids) RemoveCacheModule(id);
}

void CacheModulesCtrl::Clears() { std::exchange(cacheModules, {}); }

}  // namespace Kestrum::App
