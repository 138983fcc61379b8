#pragma once
#include "engine/core/Disposable.h"
#include "engine/files/Stream.h"
#include "engine/tasks/Task.h"
#include "engine/text/TimeSpan.h"
#include "services/zqv/Pending.h"

namespace Kestrum::Nimbo::Caching {

class NimboCacheItem;
class NimboCachePool;

// Decides when fetches may run.
class INimboCacheQueue : public rt::Interface {
 public:
  RT_INTERFACE(INimboCacheQueue)
  // Ends when the item may start its fetch.
  virtual rt::Task<> Wait(rt::Ref<NimboCacheItem> item, rt::CancelToken token) = 0;
  // The item's fetch has ended, in whatever way.
  virtual void Complete(const rt::Ref<NimboCacheItem>& item) = 0;
};

// A fetch. Awaiting it throws nothing: its exception tells whether it failed.
class NimboCacheOperation : public ::ZQV::Pending<::ZQV::IYieldableAndAwaitable> {
  RT_OBJECT(NimboCacheOperation)
  std::exception_ptr GetException() const { return _exception; }
  // Ends the operation and tells its listeners. Only the first call counts.
  void SetIsDone(std::exception_ptr exception) {
    End([&] { _exception = std::move(exception); });
  }

 private:
  std::exception_ptr _exception;
};

// One URL in one pool: where its copy lies, and how it is fetched. A copy is whole or absent, and is read without
// asking anybody. It is deleted when its item is made after too long without use, and when a checksum changes. Making
// the item counts as a use: many take the copy by its path.
//
// Once the item is disposed, fetching and reading throw an ObjectDisposedException.
class NimboCacheItem : public rt::Object, public rt::IDisposable {
  RT_OBJECT(NimboCacheItem)

  rt::Ref<INimboCacheQueue> Queue;

  const std::string& GetUrl() const { return _url; }
  virtual std::string GetFilePath() const { return _filePath; }
  virtual bool IsCached() const;
  bool GetDestroyed() const { return _destroyed; }
  rt::TimeSpan GetExpireDuration() const { return _expireDuration; }
  void SetExpireDuration(rt::TimeSpan value);

  // Joins the fetch that is running, or starts one. For a cached item it is done at once. The fetch is cancelled when
  // the tokens of all who joined it are.
  virtual rt::Ref<NimboCacheOperation> StartCache(rt::CancelToken token = {});
  virtual void StopCache();

  // The caller closes the stream; until then other readers wait, for ten seconds at most. Without `autoCache` a missing
  // copy is an InvalidOperationException.
  rt::Task<rt::Ref<rt::Stream>> OpenRead(bool autoCache, rt::CancelToken token = {});
  rt::Task<std::string> ReadAllText(bool autoCache, rt::CancelToken token = {});
  rt::Task<std::vector<uint8_t>> ReadAllBytes(bool autoCache, rt::CancelToken token = {});

  // Stops the fetch and deletes the copy when the checksum is not blank and not the one that callers gave last.
  void UpdateChecksum(const std::string& checksum);
  // A local file is no copy, and stays.
  void DeleteCache();
  // Stops the fetch and takes the item out of its pool. The copy stays.
  void Dispose() override;

 protected:
  // The constructor of each kind must call Restore.
  NimboCacheItem(const rt::Ref<NimboCachePool>& pool, std::string url, std::string filePath);
  // Reads what is known of the copy, and deletes that if it is stale.
  void Restore(rt::TimeSpan expireDuration, const std::string& externalChecksum);

  virtual rt::Task<> StartCacheTask(rt::CancelToken token);
  // Brings the copy into its place, or throws.
  virtual rt::Task<> BeginCacheOperation(rt::CancelToken token) = 0;
  virtual void UpdateMetaData();
  // Stops the fetch and deletes the copy, but keeps the checksums on record.
  void DropOutdated();

  const std::string _url, _filePath;
  const rt::WeakRef<NimboCachePool> _pool;
  // What the source says of the copy's version: a server's validator, or the size of a package's file.
  std::string _checksum;

 private:
  void ThrowIfDestroyed() const;
  void AddCaller(const rt::CancelToken& token);
  void OnCallerLeft();
  void ForgetCallers();
  void NoteUse() const;
  // Opens the item's file. Returns null while somebody else has the file open.
  rt::Ref<rt::Stream> TryOpen() const;

  std::string _externalChecksum;  // what callers say of its version
  rt::TimeSpan _expireDuration;
  rt::Ref<NimboCacheOperation> _cacheOperation;
  rt::Ref<rt::CancelSource> _tokenSrc;
  std::vector<rt::CancelToken> _callers;  // of the running fetch
  std::vector<rt::CancelRegistration> _callersEnds;
  bool _destroyed = false;
};

}  // namespace Kestrum::Nimbo::Caching
