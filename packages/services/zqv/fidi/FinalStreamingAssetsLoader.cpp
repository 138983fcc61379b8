/*
 * Copies one package file to disk and records a single outcome. Begin() creates the cancel token
 * and hands Load() to a worker, while ForceCompleteSync() runs the same Load() on the calling
 * thread; `_loading` makes the later of the two wait and then find the work done. Load() tries the
 * web request first and the package reader second, and passes the result or the exception to
 * End(), which keeps the first outcome it gets.
 */
#include "services/zqv/fidi/FinalStreamingAssetsLoader.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/crypto/Hash.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/FileAddress.h"
#include "engine/files/Path.h"
#include "engine/net/WebRequest.h"
#include "engine/tasks/Threads.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/plainkit/CancellationTokenSourceExtensions.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "foundation/union/package-reader/PathHelper.h"

namespace ZQV::Defaults {

RT_CLASS(FinalStreamingAssetsLoader, RT_BASES(rt::IDisposable));

using ::Kestrum::Zaziv::Core3D::CoreToken;
using ::Kestrum::Zaziv::PackageReader::PackageAssetsLoader;
using ::Kestrum::Zaziv::PackageReader::PathHelper;
using ::Kestrum::Zaziv::PackageReader::ReadInfo;

namespace {

// The file on disk that holds an entry: its archive, or itself where a folder stands for the archive.
std::string FileOf(const ReadInfo& info) {
  rt::FileAddress address(info.readPath);
  bool isFolder = rt::Directory::Exists(address.GetPath());
  return isFolder ? rt::Path::Combine(address.GetPath(), address.GetEntry()) : address.GetPath();
}

}  // namespace

// `_fromPath` is declared before `_toPath` and so is set first, which lets GetCachePath() read it
// here. An empty path skips that call and is refused in the body.
FinalStreamingAssetsLoader::FinalStreamingAssetsLoader(std::string relativePath, std::string cachePath)
    : _fromPath(std::move(relativePath)),
      _toPath(cachePath.empty() && !_fromPath.empty() ? GetCachePath(_fromPath) : std::move(cachePath)) {
  if (_fromPath.empty()) throw rt::ArgumentNullException("relativePath");
}

void FinalStreamingAssetsLoader::Init(bool useCache) {
  rt::Log(std::string("FSAL useCache: ") + (useCache ? "True" : "False"));
  PackageAssetsLoader::ClearCachesFor3D(useCache);
}

std::string FinalStreamingAssetsLoader::GetCachePath(const std::string& path) {
  // A relative path keeps its shape below the cache folder, so its copy can be found by name.
  bool isRelative = !path.starts_with("jar") && !path.starts_with('/') && path.find("://") == std::string::npos &&
                    path.find(":\\") == std::string::npos;
  if (isRelative) return PathHelper::Combine({PackageAssetsLoader::GetCopies(false), path});
  // Other paths cannot be joined to a folder, so their hash names the copy: a hash that starts
  // with 12 and a path that ends in .json give objects/12/12….json.
  std::string hash = rt::ToHex(rt::Hash::Of(rt::HashKind::Sha1, path));
  return PathHelper::Combine(
      {PackageAssetsLoader::GetCopies(true), "objects", hash.substr(0, 2), hash + rt::Path::GetExtension(path)});
}

bool FinalStreamingAssetsLoader::HasCurrentCopy(const std::string& relativePath) {
  std::string copy = GetCachePath(relativePath);
  if (!rt::File::Exists(copy)) return false;
  ReadInfo info = PackageAssetsLoader::GetInfoOrThrow(relativePath);
  // Both checks are needed. The size finds a copy that was cut short, and the time finds an update
  // that left the size as it was. The time is that of the archive, since an entry is no file of
  // its own.
  if (rt::File::GetSize(copy) == info.size &&
      rt::File::GetLastWriteTime(copy) >= rt::File::GetLastWriteTime(FileOf(info)))
    return true;
  rt::File::Delete(copy);
  return false;
}

void FinalStreamingAssetsLoader::Begin(rt::CancelToken token, bool openFileOnEnd) {
  // Dispose() empties `_tokenSrc`, so IsDone() is what keeps a disposed loader from starting
  // again.
  if (_tokenSrc || IsDone()) return;
  _openFileOnEnd = openFileOnEnd;
  _tokenSrc = CoreToken::Create({std::move(token)});
  _token = _tokenSrc->GetToken();
  // What cannot be found fails at once.
  if (!PackageAssetsLoader::FileExists(_fromPath)) return Load();
  // `self` keeps the loader alive until the worker is through. Nobody awaits the task, as Load()
  // reports its failures through End().
  rt::RunOnWorker([self = rt::Ref(this)] { self->Load(); }).Forget();
}

void FinalStreamingAssetsLoader::ForceCompleteSync() {
  if (IsDone()) return;
  // A token that cannot be cancelled is the default one, which means that Begin() has not run.
  if (!_token.CanBeCancelled()) throw rt::InvalidOperationException("please invoke BeginRead or BeginCache first!");
  Load();
}

void FinalStreamingAssetsLoader::Load() {
  std::lock_guard guard(_loading);
  // Asked again under the lock, as another thread may have ended the load while this one waited.
  if (IsDone()) return;
  try {
    _token.ThrowIfCancelled();
    if (!Fetch()) {
      // An aborted request looks like a failed one. Without this check a cancelled load would go
      // on to the package reader.
      _token.ThrowIfCancelled();
      PackageAssetsLoader::CopyOut(_fromPath, _toPath);
    }
    End(nullptr, _openFileOnEnd ? rt::File::OpenRead(_toPath) : nullptr);
  } catch (...) {
    End(std::current_exception());
  }
}

bool FinalStreamingAssetsLoader::Fetch() const {
  const std::string address = PathHelper::ToWebRequestUrl(PackageAssetsLoader::GetInfoOrThrow(_fromPath).readPath);
  auto request = rt::New<rt::WebRequest>(address, "GET", rt::New<rt::DownloadFile>(_toPath));
  request->Send();
  // Registered after Send(), so a cancel from another thread aborts a request that is under way.
  rt::CancelRegistration cancelled = _token.Register({request, &rt::WebRequest::Abort});
  request->SleepUntilDone();
  cancelled.Unregister();
  if (request->GetError().empty()) return true;
  rt::LogError("无法使用WebRequest拷贝StreamingAssets:" + _fromPath + "\n" + address + "\n" + request->GetError());
  return false;
}

void FinalStreamingAssetsLoader::End(std::exception_ptr exception, rt::Ref<rt::Stream> loadedStream) {
  // A lock of its own: Load() calls this while it holds `_loading`, and Dispose() must be able to
  // end a load without waiting for the copy.
  std::lock_guard guard(_ending);
  if (IsDone()) return;
  if (exception) rt::LogError(rt::ToText(exception));
  _exception = std::move(exception);
  _loadedStream = std::move(loadedStream);
  // Set last, because the getters take no lock and rely on the two fields above being in place
  // once IsDone() is true.
  _isDone = true;
}

void FinalStreamingAssetsLoader::Dispose() {
  // First, or the worker may end it as cancelled.
  End(std::make_exception_ptr(rt::ObjectDisposedException("disposed")));
  ::Plainkit::Terminate(std::exchange(_tokenSrc, nullptr));
}

}  // namespace ZQV::Defaults
