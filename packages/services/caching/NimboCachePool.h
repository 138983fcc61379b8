#pragma once
#include <unordered_map>

#include "services/caching/NimboCacheItem.h"

namespace Kestrum::Nimbo::Caching {

// One folder of the URL cache, with its own capacity and checksum; NimboCaching::GetPool gives it. Its settings are
// kept on the disk, and a pool that finds none there starts empty. One that cannot read them keeps its copies and the
// settings as they are until the app starts again.
class NimboCachePool : public rt::Object {
  RT_OBJECT(NimboCachePool)
  NimboCachePool(std::string name, rt::Ref<INimboCacheQueue> queue);

  // New items get it unless the caller names another.
  rt::Ref<INimboCacheQueue> DefaultQueue;

  const std::string& GetName() const { return _name; }
  const std::string& GetChecksum() const { return _checksum; }
  // Returns the pool's capacity in millions of bytes. A new capacity is enforced by the next clean.
  int32_t GetMaxCapacityInMB() const { return _maxCapacity; }
  void SetMaxCapacityInMB(int32_t value);
  // How long the copies of items that are made from now on may stay unused.
  rt::TimeSpan GetDefaultExpireDuration() const { return _defaultExpire; }
  void SetDefaultExpireDuration(rt::TimeSpan value);

  std::string GetFilePath(const std::string& url, const std::string& customKey = "") const;
  // The same item for a URL until that is disposed. The queue and the key count only for a new one.
  rt::Ref<NimboCacheItem> GetCacheItem(const std::string& url, const std::string& checksum = "",
                                       const std::string& customKey = "");
  rt::Ref<NimboCacheItem> GetCacheItem(const std::string& url, const rt::Ref<INimboCacheQueue>& queue,
                                       const std::string& checksum, const std::string& customKey);

  // Empties the pool when the checksum is not blank and not the last one, also while a clean is running.
  void UpdateChecksum(const std::string& checksum);
  rt::Task<> UpdateChecksumAsync(std::string checksum, rt::CancelToken token = {});
  // Deletes all files, or the least recently used ones until the rest fit. Nothing happens while a clean is running.
  void CleanPool(bool clearAll);
  // The same with pauses, so that no frame is held up.
  rt::Task<> CleanPoolAsync(bool clearAll);

 private:
  friend class NimboCacheItem;
  void CloseFile(const NimboCacheItem& item);
  bool TakeChecksum(const std::string& checksum);
  // The number of bytes that may stay; negative for none of the files, not even empty ones.
  int64_t GetLimit(bool clearAll) const;
  void Remove(bool clearAll);
  rt::Task<> RemoveAsync(bool clearAll);
  std::string GetMetaPath() const;
  void UpdateMetaData() const;

  const std::string _name, _poolPath;
  std::string _checksum;
  int32_t _maxCapacity = 1000;
  rt::TimeSpan _defaultExpire{30 * rt::TimeSpan::kDay};
  bool _isRead = true;
  bool _isCleaning = false;
  std::unordered_map<std::string, rt::Ref<NimboCacheItem>> _instances;
};

}  // namespace Kestrum::Nimbo::Caching
