#include "services/zqv/fidi/FinalStreamingAssetsLoader.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/crypto/Hash.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/FileAddress.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/plainkit/CancellationTokenSourceExtensions.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "foundation/union/package-reader/PathHelper.h"
#include "services/zqv/fidi/WebRequestCacheStep.h"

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

// The last one that there is so far.
rt::Ref<ILoaderStep> Follow(rt::Ref<ILoaderStep> step) {
  while (step->IsDone() && step->GetNextStep()) step = step->GetNextStep();
  return step;
}

}  // namespace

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
  bool isRelative = !path.starts_with("jar") && !path.starts_with('/') && path.find("://") == std::string::npos &&
                    path.find(":\\") == std::string::npos;
  if (isRelative) return PathHelper::Combine({PackageAssetsLoader::GetCopies(false), path});
  std::string hash = rt::ToHex(rt::Hash::Of(rt::HashKind::Sha1, path));
  return PathHelper::Combine({PackageAssetsLoader::GetCopies(true), "objects", hash.substr(0, 2), hash + rt::Path::GetExtension(path)});
}

bool FinalStreamingAssetsLoader::HasCurrentCopy(const std::string& relativePath) {
  std::string copy = GetCachePath(relativePath);
  if (!rt::File::Exists(copy)) return false;
  ReadInfo info = PackageAssetsLoader::GetInfoOrThrow(relativePath);
  if (rt::File::GetSize(copy) == info.size &&
      rt::File::GetLastWriteTime(copy) >= rt::File::GetLastWriteTime(FileOf(info)))
    return true;
  rt::File::Delete(copy);
  return false;
}

void FinalStreamingAssetsLoader::Begin(rt::CancelToken token, bool openFileOnEnd) {
  if (_isLoading || IsDone()) return;
  _isLoading = true;
  _openFileOnEnd = openFileOnEnd;
  try {
    _tokenSrc = CoreToken::Create({token});
    auto first = rt::New<WebRequestCacheStep>(_tokenSrc->GetToken(), _fromPath, _toPath);
    _loadStep = first;
    first->Begin();
  } catch (...) {
    return SetIsDone(std::current_exception());
  }
  FollowSteps().Forget();
}

rt::Task<> FinalStreamingAssetsLoader::FollowSteps() {
  rt::Ref<ILoaderStep> step = Follow(_loadStep);
  while (!step->IsDone() && !IsDone()) {
    co_await rt::NextTurn();
    step = Follow(step);
  }
  if (IsDone()) co_return;
  if (step->GetException())
    SetIsDone(step->GetException());
  else
    OnLoadComplete();
}

void FinalStreamingAssetsLoader::ForceCompleteSync() {
  if (IsDone()) return;
  if (!_isLoading) throw rt::InvalidOperationException("please invoke BeginRead or BeginCache first!");
  rt::Ref<ILoaderStep> step = Follow(_loadStep);
  while (!step->IsDone()) {
    step->ForceCompleteSync();
    step = Follow(step);
  }
  if (step->GetException())
    SetIsDone(step->GetException());
  else
    OnLoadComplete();
  _end.Await();
}

void FinalStreamingAssetsLoader::OnLoadComplete() {
  if (!_end.TryClaim()) return;
  try {
    if (_openFileOnEnd) {
      if (rt::File::Exists(_toPath))
        _loadedStream = rt::File::OpenRead(_toPath);
      else
        _loadedStream = PackageAssetsLoader::OpenRead(_fromPath);
    }
    Publish(nullptr);
  } catch (...) {
    Publish(std::current_exception());
  }
}

void FinalStreamingAssetsLoader::SetIsDone(std::exception_ptr exception) {
  if (_end.TryClaim()) Publish(std::move(exception));
}

void FinalStreamingAssetsLoader::Publish(std::exception_ptr exception) {
  if (exception) rt::LogError(rt::ToText(exception));
  _exception = std::move(exception);
  _end.Publish();
}

void FinalStreamingAssetsLoader::Dispose() {
  ::Plainkit::Terminate(std::exchange(_tokenSrc, nullptr));
  SetIsDone(std::make_exception_ptr(rt::ObjectDisposedException("disposed")));
}

}  // namespace ZQV::Defaults
