/*
 * Hands out one item per URL and keeps the pool's folder within a byte limit. Cleaning and
 * checksum changes share one path: a limit is chosen, files are listed by last use, and the excess
 * is deleted with its metadata, in one go or in batches with pauses. Whether the constructor could
 * read the settings decides later if they may be written and if a checksum or capacity counts.
 */
#include "services/caching/NimboCachePool.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "services/caching/NimboCaching.h"
#include "services/caching/internal/CacheFiles.h"

namespace Kestrum::Nimbo::Caching {
namespace {

// The files that must go for the rest to fit, the least recently used first.
std::vector<std::string> FindExcess(const std::string& folder, int64_t limit) {
  // Adds up all sizes, then drops files from the oldest on until the sum is within the limit. With
  // sizes 60, 50 and 30, oldest first, and a limit of 100, the sum is 140; dropping the 60 leaves
  // 80 and ends the loop. A negative limit is never reached, so every file is listed.
  std::vector<std::string> excess;
  if (!rt::Directory::Exists(folder)) return excess;
  std::vector<std::tuple<rt::DateTime, std::string, int64_t>> files;
  int64_t total = 0;
  for (const std::string& path : rt::Directory::GetFiles(folder, "*", rt::Directory::Search::AllBelow)) {
    // Metadata does not count towards the limit and goes with its file. This also spares the
    // pool's own settings when everything is cleared.
    if (path.ends_with(".meta")) continue;
    try {
      total += std::get<int64_t>(files.emplace_back(rt::File::GetLastAccessTime(path), path, rt::File::GetSize(path)));
    } catch (const rt::FileNotFoundException&) {
      // A transfer has just ended.
    }
  }
  std::ranges::sort(files);
  for (const auto& [used, path, size] : files) {
    if (total <= limit) break;
    total -= size;
    excess.push_back(path);
  }
  return excess;
}

void DeleteWithMetaData(const std::string& path) {
  try {
    rt::File::Delete(path);
    rt::File::Delete(path + ".meta");
    LogInfo("file deleted: " + path);
  } catch (const rt::IOException& error) {
    LogInfo("IOException: " + path + "\n" + error.ToString());
  }
}

}  // namespace

NimboCachePool::NimboCachePool(std::string name, rt::Ref<INimboCacheQueue> queue)
    : DefaultQueue(std::move(queue)), _name(std::move(name)), _poolPath(GetPoolPath(_name)) {
  if (_name.empty()) throw rt::ArgumentNullException("name");
  try {
    // Settings that are absent or cannot be parsed give no data and lead to the emptying below.
    // Only an exception, such as a failed read, leads to the catch and keeps the copies.
    if (const auto data = ReadMetaData(GetMetaPath(), "poolName:" + _name)) {
      _checksum = data->checksum.value_or("");
      _maxCapacity = data->capacity;
      _defaultExpire = data->expire;
      return;
    }
  } catch (const rt::Exception& error) {
    LogInfo(error.ToString());
    // From here on no settings are written, no checksum is accepted and no capacity is enforced.
    _isRead = false;
    return;
  }
  Remove(true);
  UpdateMetaData();
}

std::string NimboCachePool::GetMetaPath() const {
  return rt::Path::Combine(_poolPath, rt::Replace(_name, "/", "_") + ".meta");
}

void NimboCachePool::UpdateMetaData() const {
  if (!_isRead) return;
  WriteMetaData(
      GetMetaPath(),
      {{"checksum", TextOrNull(_checksum)}, {"capacity", _maxCapacity}, {"expire", _defaultExpire}, {"version", 0}});
}

void NimboCachePool::SetMaxCapacityInMB(int32_t value) {
  if (std::exchange(_maxCapacity, value) != value) UpdateMetaData();
}

void NimboCachePool::SetDefaultExpireDuration(rt::TimeSpan value) {
  if (std::exchange(_defaultExpire, value) != value) UpdateMetaData();
}

std::string NimboCachePool::GetFilePath(const std::string& url, const std::string& customKey) const {
  return GetCacheFilePathInternal(_poolPath, url, customKey);
}

rt::Ref<NimboCacheItem> NimboCachePool::GetCacheItem(const std::string& url, const std::string& checksum,
                                                     const std::string& customKey) {
  return GetCacheItem(url, nullptr, checksum, customKey);
}

rt::Ref<NimboCacheItem> NimboCachePool::GetCacheItem(const std::string& url, const rt::Ref<INimboCacheQueue>& queue,
                                                     const std::string& checksum, const std::string& customKey) {
  if (const auto found = _instances.find(url); found != _instances.end()) {
    const auto item = found->second;
    item->UpdateChecksum(checksum);
    return item;
  }
  const auto item =
      NimboCaching::GetFactory()->Create(rt::Ref(this), url, GetFilePath(url, customKey), _defaultExpire, checksum);
  item->Queue = queue ? queue : DefaultQueue;
  return _instances[url] = item;
}

void NimboCachePool::CloseFile(const NimboCacheItem& item) { _instances.erase(item.GetUrl()); }

// Takes the new checksum over in memory at once, so a second call with the same one during a slow
// removal does nothing. Case does not matter: "ABC" equals "abc".
bool NimboCachePool::TakeChecksum(const std::string& checksum) {
  if (!_isRead || rt::IsBlank(checksum) || rt::EqualsIgnoringCase(checksum, _checksum)) return false;
  LogInfo("校验码不匹配，正在删除所有文件");
  _checksum = checksum;
  return true;
}

// The checksum is written last: an app that ends before that finds the old one, and begins again.
void NimboCachePool::UpdateChecksum(const std::string& checksum) {
  if (!TakeChecksum(checksum)) return;
  Remove(true);
  UpdateMetaData();
}

rt::Task<> NimboCachePool::UpdateChecksumAsync(std::string checksum, rt::CancelToken) {
  if (!TakeChecksum(checksum)) co_return;
  co_await RemoveAsync(true);
  UpdateMetaData();
}

void NimboCachePool::CleanPool(bool clearAll) {
  if (!_isCleaning) Remove(clearAll);
}

rt::Task<> NimboCachePool::CleanPoolAsync(bool clearAll) {
  if (std::exchange(_isCleaning, true)) co_return;
  const rt::Task<> removal = RemoveAsync(clearAll);
  // Waits for the end first, so that the flag is lowered after a failure too; the second await
  // then passes the failure on to the caller.
  co_await removal.End();
  _isCleaning = false;
  co_await removal;
}

int64_t NimboCachePool::GetLimit(bool clearAll) const {
  if (clearAll) return -1;
  // The product needs 64 bits: a capacity of 3000 gives 3,000,000,000 bytes, more than an int32_t
  // holds. With unread settings the limit is so high that a trim deletes nothing.
  return _isRead ? _maxCapacity * int64_t{1'000'000} : std::numeric_limits<int64_t>::max();
}

void NimboCachePool::Remove(bool clearAll) {
  for (const std::string& path : FindExcess(_poolPath, GetLimit(clearAll))) DeleteWithMetaData(path);
}

rt::Task<> NimboCachePool::RemoveAsync(bool clearAll) {
  // The worker gets copies of the folder and the limit, so it touches no member of the pool.
  const auto paths =
      co_await rt::RunOnWorker([folder = _poolPath, limit = GetLimit(clearAll)] { return FindExcess(folder, limit); });
  for (size_t i = 0; i < paths.size(); ++i) {
    // With a batch of 3 the pauses come before the files with index 3, 6, 9 and so on.
    if (i > 0 && i % NimboCaching::BATCH_PROCESS_FILE_NUM == 0) co_await rt::Delay(0.1, rt::Clock::Unscaled);
    DeleteWithMetaData(paths[i]);
  }
}

RT_CLASS(NimboCachePool);

}  // namespace Kestrum::Nimbo::Caching
