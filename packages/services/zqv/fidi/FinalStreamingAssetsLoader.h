#pragma once
#include <mutex>

#include "engine/core/Disposable.h"
#include "engine/files/Stream.h"
#include "engine/tasks/CancelToken.h"

namespace ZQV::Defaults {

// Copies one file of the application package to where it can be read like any other. Used once:
//
//   auto loader = rt::New<FinalStreamingAssetsLoader>("subapp/hall/a.ogg");
//   loader->BeginRead();
//   while (!loader->IsDone()) co_await rt::NextTurn();       or loader->ForceCompleteSync();
//   ... loader->GetException(), loader->GetLoadedStream() ...
//   loader->Dispose();
class FinalStreamingAssetsLoader : public rt::Object, public rt::IDisposable {
  RT_OBJECT(FinalStreamingAssetsLoader)
  // Without a cache path the copy goes to the loader's own cache.
  explicit FinalStreamingAssetsLoader(std::string relativePath, std::string cachePath = {});

  // Deletes the cache's files unless `useCache` is set.
  static void Init(bool useCache);
  static std::string GetCachePath(const std::string& path);
  // Whether the loader's own cache has the package's file. A copy from before an update of the app is deleted.
  static bool HasCurrentCopy(const std::string& relativePath);

  // Opens the copy too. The stream belongs to the caller.
  void BeginRead(rt::CancelToken token = {}) { Begin(std::move(token), true); }
  void BeginCache(rt::CancelToken token = {}) { Begin(std::move(token), false); }
  // Does on this thread what no other has begun to do.
  void ForceCompleteSync();

  // Returns whether the load is done; any thread may ask. The members below are known once it is done.
  bool IsDone() const { return _isDone; }
  std::exception_ptr GetException() const { return _exception; }
  const rt::Ref<rt::Stream>& GetLoadedStream() const { return _loadedStream; }
  const std::string& GetTargetFilePath() const { return _toPath; }
  // Ends a load that is still going on.
  void Dispose() override;

 private:
  void Begin(rt::CancelToken token, bool openFileOnEnd);
  // Whoever comes while another thread loads waits for that one.
  void Load();
  // Lets the engine's web request copy the file by its address inside the package. Returns false when it could not.
  bool Fetch() const;
  // The first end stays.
  void End(std::exception_ptr exception, rt::Ref<rt::Stream> loadedStream = nullptr);

  const std::string _fromPath;
  const std::string _toPath;
  bool _openFileOnEnd = false;
  rt::Ref<rt::CancelSource> _tokenSrc;
  rt::CancelToken _token;  // none before the start
  std::mutex _loading;
  std::mutex _ending;
  std::atomic<bool> _isDone = false;
  std::exception_ptr _exception;
  rt::Ref<rt::Stream> _loadedStream;
};

}  // namespace ZQV::Defaults
