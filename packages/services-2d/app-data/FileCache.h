#pragma once
#include <map>
#include <mutex>

#include "engine/files/File.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::App::Cache {

// Parsed files by their paths, for as long as the files do not change. All readers of a path get the same object, and
// see what one of them changes in it. It may be used from any thread.
template <class T>
class FileCache : public rt::Object {
  RT_LOCAL_OBJECT(FileCache)
  // Beyond so many entries the one that was read longest ago goes.
  static constexpr size_t MAX_CACHE_ITEMS = 20;

  // Returns null when there is no such file. An entry that is made now is parsed again after `expire`.
  rt::Ref<T> GetOrCreate(const std::string& sourcePath, std::optional<rt::TimeSpan> expire = {}) {
    if (!ValidateSourcePath(sourcePath)) return nullptr;
    std::lock_guard guard(_lock);
    const rt::DateTime modified = GetModified(sourcePath);
    if (auto found = _cache.find(sourcePath); found != _cache.end()) {
      if (IsCacheValid(found->second, modified)) {
        found->second.LastAccess = ++_accesses;
        return found->second.Data;
      }
      _cache.erase(found);
    }
    rt::Ref<T> data = ParseSource(sourcePath);
    if (!data) return nullptr;
    AddToCache(sourcePath,
               {data, ++_accesses, modified, expire ? std::optional(rt::DateTime::UtcNow() + *expire) : std::nullopt});
    return data;
  }

  // Writes the file. The next read parses it, so that nobody is given what has not reached the disk.
  void Update(const std::string& sourcePath, rt::Ref<T> newData) {
    std::lock_guard guard(_lock);
    _cache.erase(sourcePath);
    WriteToSource(sourcePath, newData);
  }

 protected:
  virtual rt::Ref<T> ParseSource(const std::string& sourcePath) = 0;
  virtual void WriteToSource(const std::string& sourcePath, const rt::Ref<T>& data) = 0;
  virtual bool ValidateSourcePath(const std::string& path) { return rt::File::Exists(path); }

 private:
  struct CacheMeta {
    rt::Ref<T> Data;
    uint64_t LastAccess;  // the number of the read
    rt::DateTime SourceModified;
    std::optional<rt::DateTime> ExpireTime;
  };

  // A file of the package has no time, and never changes.
  static rt::DateTime GetModified(const std::string& path) {
    return rt::File::Exists(path) ? rt::File::GetLastWriteTime(path) : rt::DateTime();
  }
  // An older time is a change too: files that are moved in or unpacked bring theirs along.
  static bool IsCacheValid(const CacheMeta& meta, rt::DateTime modified) {
    return meta.SourceModified == modified && (!meta.ExpireTime || rt::DateTime::UtcNow() < *meta.ExpireTime);
  }
  void AddToCache(const std::string& sourcePath, CacheMeta meta) {
    if (_cache.size() >= MAX_CACHE_ITEMS)
      _cache.erase(std::ranges::min_element(_cache, {}, [](const auto& entry) { return entry.second.LastAccess; }));
    Log::LogManager::GetLogger("FileCache")->DebugFormat("_cache.count:{0}", static_cast<int>(_cache.size()));
    _cache[sourcePath] = std::move(meta);
  }

  std::recursive_mutex _lock;
  std::map<std::string, CacheMeta> _cache;
  uint64_t _accesses = 0;
};

}  // namespace Kestrum::App::Cache
