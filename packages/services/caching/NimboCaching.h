#pragma once
#include "engine/files/AppFolders.h"
#include "services/caching/NimboCachePool.h"

namespace Kestrum::Nimbo::Caching {

// Makes the kind of item that can fetch a URL.
class INimboCacheItemFactory : public rt::Interface {
 public:
  RT_INTERFACE(INimboCacheItemFactory)
  virtual rt::Ref<NimboCacheItem> Create(const rt::Ref<NimboCachePool>& pool, const std::string& url,
                                         const std::string& filePath, rt::TimeSpan expireDuration,
                                         const std::string& externalChecksum) = 0;
};

// Copies of what URLs name, kept in the temporary cache so that they are fetched once. All of it is for the main
// thread. An empty pool name, checksum or key means none.
//
//   auto item = NimboCaching::GetCacheFile(url);
//   std::string text = co_await item->ReadAllText(true);        fetches it first where that is needed
//
// Before Intiailize() and after ClearEverything() the other calls throw an InvalidOperationException.
class NimboCaching {
 public:
  static constexpr const char* BASE_PATH = rt::AppFolders::kCopies;
  static constexpr const char* DEFAULT_POOL_NAME = "default";

  // Pools that are made from now on give it to their items.
  static inline rt::Ref<INimboCacheQueue> DefaultQueue;

  // A second call does nothing. A minute later all pools are trimmed to their capacity.
  static void Intiailize(rt::Ref<INimboCacheItemFactory> factory);
  // Another checksum than the pool's last one empties it.
  static rt::Ref<NimboCachePool> GetPool(const std::string& poolName = "", const std::string& checksum = "");
  // Another checksum than the item's last one deletes its copy. The copy is named after the custom key, or the URL.
  static rt::Ref<NimboCacheItem> GetCacheFile(const std::string& url, const std::string& poolName = "",
                                              const std::string& checksum = "", const std::string& customKey = "");
  // Returns the path where the URL's copy is or would be. It makes no pool and no item.
  static std::string GetCachePath(const std::string& url, const std::string& poolName = "",
                                  const std::string& customKey = "");
  // Trims or empties the pools on the disk, one after the other and a few files at a time. Errors are logged.
  static void CleanAllPool(bool cleanAll) { CleanAllPoolAsync(cleanAll).Forget(); }
  static rt::Task<> CleanAllPoolAsync(bool cleanAll);
  // Trims the open pools and forgets them.
  static void ClearEverything();

 private:
  friend class NimboCachePool;
  static inline int BATCH_PROCESS_FILE_NUM = 1;
  static rt::Ref<INimboCacheItemFactory> GetFactory();
};

}  // namespace Kestrum::Nimbo::Caching
