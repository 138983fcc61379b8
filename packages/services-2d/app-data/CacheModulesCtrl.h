#pragma once
#include "services-2d/app-data/CacheModule.h"

namespace Kestrum::App {

// The sub-apps whose updates are downloaded ahead of their use, and the merging of those updates. Modules are merged
// one after the other. An update that cannot be merged is logged, and goes on waiting.
class CacheModulesCtrl {
 public:
  // The modules whose updates were merged since the last launch. The next one has to load them anew.
  static inline std::vector<std::string> CacheModuleIDs;
  static inline bool EnableAutoSyncCacheModules = true;

  // Merges all that waits, unless the configuration forbids it. Only the first call since ClearEverything does
  // anything.
  static rt::Task<> Initialize();
  // Merges what waits for this sub-app, unless the configuration forbids it.
  static rt::Task<> MergeAhead(std::string id);
  // The list stays as it is.
  static void ClearEverything();

  // Merges the updates of all folders that wait, listed or not.
  static rt::Task<> CheckCopyFromCacheDirs();
  // Merges the updates of the listed modules.
  static rt::Task<> CheckCopyFromCacheAssetsAsync();

  static const std::vector<rt::Ref<CacheModule>>& GetCacheModules();
  static rt::Ref<CacheModule> GetCacheModule(const std::string& supAppId);
  static bool IsCacheModule(const std::string& supAppId) { return !GetCacheModule(supAppId).IsNull(); }
  static bool TryGetCacheModule(const std::string& supAppId, rt::Ref<CacheModule>& module);
  // An id that is listed already changes nothing.
  static void AddCacheModule(const std::string& id);
  static void AddCacheModules(const std::vector<std::string>& ids);
  static void RemoveCacheModule(std::string id);
  static void RemoveCacheModules(const std::vector<std::string>& ids);
  static void ClearCacheModule() { Clears(); }
  static void Clears();
};

}  // namespace Kestrum::App
