/*
 * Finds a sub-app's file by its relative path and leaves the reading or copying to a stream
 * loader. The blocking and the asynchronous methods start the same loader through shared helpers;
 * the former wait on it, the latter look at it once a frame. Bundles take another way, through
 * AppMainAssetBundleLoader. The constructor makes the service the engine's bundle loader, and
 * ClearEverything takes that back, after which LogInfo stays silent.
 */
#include "sub-apps/upkeep/file-loading/AppMainSubAppFileLoadingService.h"

#include "engine/assets/AssetBundle.h"
#include "engine/assets/Assets.h"
#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/fidi/FiDi.h"
#include "sub-apps/sub-app-system/registry/SubAppManagementData.h"
#include "sub-apps/upkeep/file-loading/AppMainAssetBundleLoader.h"

namespace App::Main {

using ::ZQV::FiDi;

namespace {

using Service = AppMainSubAppFileLoadingService;
using Data = rt::Ref<::Kestrum::Nimbo::SubAppSys::SubAppManagementData>;
using Loader = rt::Ref<AppMainFileStreamLoader>;

// Where a packaged file is copied to. A "/" at the beginning of its path stands for the sub-app's folder.
std::string FindCopy(const Data& data, std::string_view path) {
  while (path.starts_with('/')) path.remove_prefix(1);
  // "/a/b.txt" and "a/b.txt" both end up as a/b.txt below the cache folder.
  return rt::Path::CombineInside(data->GetCacheFolder(), path);
}

std::optional<std::string> FindFile(const Data& data, const std::string& path) {
  // CheckFileExists deletes an empty copy, so the second lookup can give another path than the
  // first, or none.
  std::optional<std::string> existing = data->GetExistingFilePath(path);
  // Behind an empty copy there is the file in the package.
  if (existing && existing->starts_with(data->GetCacheFolder()) && !Service::CheckFileExists(*existing))
    return data->GetExistingFilePath(path);
  return existing;
}

Loader GetStreamInternal(const Data& data, const std::string& path, bool forceIntoMemory) {
  std::optional<std::string> existing = FindFile(data, path);
  // Thrown before there is a loader, with the path as the caller gave it.
  if (!existing) throw rt::FileNotFoundException(path);
  bool isPackaged = Service::IsJarFile(*existing);
  // forceIntoMemory matters only for packaged files.
  if (isPackaged && forceIntoMemory) return AppMainFileStreamLoader::Run(rt::New<LoadIntoMemoryStep>(*existing));
  // For a file outside the package, source and target are the same. The copy step then finds its
  // target in place and just opens it.
  std::string target = isPackaged ? FindCopy(data, path) : *existing;
  return AppMainFileStreamLoader::Run(rt::New<TryCopyAndReadStep>(*existing, target));
}

rt::Ref<rt::Stream> TakeStream(const Loader& loader) {
  // A loader keeps its failure instead of throwing it, so it has to be raised here, in the
  // caller's context.
  if (loader->GetException()) std::rethrow_exception(loader->GetException());
  return loader->GetLoadedStream();
}

// Starts copying the file out of the app's package and returns the loader that does so. Returns null when the file is
// missing or lies outside the package.
Loader DoMakeSure(const Data& data, const std::string& path) {
  std::optional<std::string> existing = FindFile(data, path);
  Service::LogInfo(data->GetAppId() + " rel:" + path + ", existing: " + existing.value_or(""));
  if (!existing || !Service::IsJarFile(*existing)) return nullptr;
  return AppMainFileStreamLoader::Run(rt::New<TryCopyFileStep>(*existing, FindCopy(data, path)));
}

}  // namespace

AppMainSubAppFileLoadingService::AppMainSubAppFileLoadingService() { rt::Assets::SetBundleLoader(this); }

const rt::Ref<::ZQV::ILogger>& AppMainSubAppFileLoadingService::GetLogMaker() {
  // Made at the first message and again if asked for after ClearEverything; LogInfo prevents the
  // latter by its own check.
  if (!_logMaker) _logMaker = ::ZQV::Log::GetLogger("FileLoadingService", ::ZQV::LogLevel::Error);
  return _logMaker;
}
void AppMainSubAppFileLoadingService::LogInfo(const std::string& text) {
  // The registered bundle loader serves as the sign that the service is running. Without this
  // check a late message would create the logger anew.
  if (!rt::Assets::GetBundleLoader()) return;
  if (const rt::Ref<::ZQV::ILogger>& logger = GetLogMaker()) logger->Info(text);
}

void AppMainSubAppFileLoadingService::ClearEverything() {
  // Comes first, so that LogInfo already returns early when the logger is dropped.
  rt::Assets::SetBundleLoader(nullptr);
  _logMaker = nullptr;
}

bool AppMainSubAppFileLoadingService::CheckFileExists(const std::string& path) {
  if (!FiDi::FileExists(path)) return false;
  if (FiDi::GetFileSize(path) > 0) return true;
  // The check has this side effect: after it, an empty file is gone from the disk. Call it only
  // for paths where that is acceptable.
  FiDi::DeleteFile(path);
  return false;
}

bool AppMainSubAppFileLoadingService::IsJarFile(const std::string& path) {
  // "jar:x/a.bundle" counts on Android and nowhere else; "/data/a.bundle" counts on no platform.
  return ::Kestrum::Zaziv::DidavUrezi::IsAndroid() && path.starts_with("jar:");
}

rt::Ref<rt::Stream> AppMainSubAppFileLoadingService::OpenRead(const Data& data, const std::string& path,
                                                              bool forceIntoMemory) {
  Loader loader = GetStreamInternal(data, path, forceIntoMemory);
  loader->WaitForCompletion();
  return TakeStream(loader);
}
// The parameters are taken by value because the coroutine goes on after the caller's own variables
// may be gone.
rt::Task<rt::Ref<rt::Stream>> AppMainSubAppFileLoadingService::OpenReadAsync(Data data, std::string path,
                                                                             bool forceIntoMemory,
                                                                             rt::CancelToken token) {
  // The token reaches only the wait for the next frame, not the loader, so cancelling gives the
  // copy or read no signal to stop.
  Loader loader = GetStreamInternal(data, path, forceIntoMemory);
  while (!loader->IsDone()) co_await rt::NextFrame(token);
  co_return TakeStream(loader);
}

void AppMainSubAppFileLoadingService::MakeSureFileReady(const Data& data, const std::string& path) {
  // A null loader means there is nothing to copy. The loader's exception is not looked at, so a
  // failed copy does not throw here.
  if (Loader loader = DoMakeSure(data, path)) loader->WaitForCompletion();
}
rt::Task<> AppMainSubAppFileLoadingService::MakeSureFileReadyAsync(Data data, std::string path, rt::CancelToken token) {
  Loader loader = DoMakeSure(data, path);
  while (loader && !loader->IsDone()) co_await rt::NextFrame(token);
}

rt::Ref<rt::AssetBundle> AppMainSubAppFileLoadingService::LoadBundle(const std::string& appId, const std::string& path,
                                                                     uint32_t crc) {
  // If the bundle is already being loaded asynchronously, this waits on that same loader. After a
  // failed load the result is null.
  auto request = LoadBundleAsync(appId, path, crc);
  request->WaitForCompletion();
  return request->GetAssetBundle();
}
rt::Ref<rt::BundleRequest> AppMainSubAppFileLoadingService::LoadBundleAsync(const std::string& appId,
                                                                            const std::string& path, uint32_t) {
  return AppMainAssetBundleLoader::GetLoader(appId, path);
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &AppMainSubAppFileLoadingService::ClearEverything);

RT_CLASS(AppMainSubAppFileLoadingService,
         RT_BASES(Kestrum::Nimbo::SubAppSys::ISubAppFileLoadingService, rt::BundleLoader));

}  // namespace App::Main
