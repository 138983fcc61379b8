/*
 * Opens an asset bundle in stages that hand over by callback: GetLoader settles the source path
 * and whether a copy is needed, Start picks a way to get a stream, OnFileStreamLoaded turns the
 * stream into an engine request, and OnBundleLoaded takes the bundle from it. A folder skips the
 * stream stage. Loaders under way stand in a map by source path, guarded by a lock, and leave it
 * just before they complete or fail. Failures after GetLoader has registered the loader go through
 * FailWith.
 */
#include "sub-apps/upkeep/file-loading/AppMainAssetBundleLoader.h"

#include "engine/assets/AssetBundle.h"
#include "engine/assets/ContentFolder.h"
#include "engine/files/Path.h"
#include "services/zqv/fidi/FiDi.h"
#include "sub-apps/asset-toolkit/CatalogKitIdTransformer.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"
#include "sub-apps/upkeep/file-loading/AppMainSubAppFileLoadingService.h"

namespace App::Main {

using ::Kestrum::Nimbo::AssetToolkit::CatalogKitIdTransformer;
using namespace ::Kestrum::Nimbo::SubAppSys;
using FileLoading = AppMainSubAppFileLoadingService;

namespace {

constexpr std::string_view mainFolder = "app-launch";
constexpr std::string_view subAppFolder = "subapp";

// What follows the folder that holds all sub-apps: "subapp/hall/a.bundle", "app-launch/a.bundle".
std::string_view FindPlace(std::string_view path) {
  const std::string& package = SubAppManUtil::GetStreamingAssetDataPath();
  if (path.starts_with(package)) {
    path.remove_prefix(package.size());
    return path.starts_with('/') ? path.substr(1) : path;
  }
  // A failed find gives npos, the largest size_t, so min turns it into path.size(), which stands
  // for "not found" here. In "x/subapp/hall/a.bundle" the start is 2; only without "subapp" is
  // "app-launch" looked for.
  size_t start = std::min(path.find(subAppFolder), path.size());
  if (start == path.size()) start = path.find(mainFolder);
  if (start == std::string_view::npos)
    throw rt::BundleLoadException(rt::BundleFailure::NotSupported, "无法获取子包父级目录：" + std::string(path));
  return path.substr(start);
}

// In the cache folder of the sub-app that it belongs to.
std::string FindCopy(const std::string& path) {
  std::string_view place = FindPlace(path);
  SubAppMan::Data data = SubAppMan::GetDefaultSubAppData();
  // Counts the folder name and its slash. "app-launch/a.bundle" is cut at 11; in
  // "subapp/hall/a.bundle" the id runs from 7 to 11, so the sub-app is "hall" and the cut is at
  // 12. Both leave "a.bundle".
  size_t start = mainFolder.size() + 1;
  if (!place.starts_with(mainFolder)) {
    size_t idStart = subAppFolder.size() + 1;
    size_t idEnd = place.find('/', idStart);
    if (idEnd == std::string_view::npos)
      throw rt::BundleLoadException(rt::BundleFailure::NotSupported, "无法获取子包父级目录：" + path);
    data = SubAppMan::GetData(std::string(place.substr(idStart, idEnd - idStart)), true);
    start = idEnd + 1;
  }
  // A place that is just "app-launch" has 10 characters, fewer than the start of 11; without min,
  // substr would throw.
  return rt::Path::CombineInside(data->GetCacheFolder(), place.substr(std::min(start, place.size())));
}

}  // namespace

rt::Ref<AppMainAssetBundleLoader> AppMainAssetBundleLoader::GetLoader(const std::string& appId,
                                                                      const std::string& path) {
  std::string source = CatalogKitIdTransformer::Transform(appId, path);
  {
    std::scoped_lock guard(_lock);
    auto running = _runningLoaders.find(source);
    if (running != _runningLoaders.end()) return running->second;
  }
  // FindCopy may throw for such a file. This happens before the loader is registered, so no entry
  // is left behind.
  bool needsCopy =
      FileLoading::IsJarFile(source) && !SubAppMan::Options.loadToMemNoCopy && ::ZQV::FiDi::FileExists(source);
  auto loader = rt::New<AppMainAssetBundleLoader>(source, needsCopy ? FindCopy(source) : source);
  {
    std::scoped_lock guard(_lock);
    _runningLoaders[source] = loader;
  }
  // Start may fail or finish at once and then calls Unregister. The entry must therefore be in the
  // map already, and the lock, which isn't recursive, must be free.
  loader->Start();
  return loader;
}

void AppMainAssetBundleLoader::Start() {
  FileLoading::LogInfo("即将加载：" + _srcPath);
  // A folder that stands for a bundle has no stream.
  if (rt::ContentFolder::Exists(_srcPath)) return LoadBundle(rt::AssetBundle::LoadAsync(_srcPath));
  if (!::ZQV::FiDi::FileExists(_srcPath)) return FailWith(rt::BundleFailure::FileNotFound, "文件不存在: " + _srcPath);
  rt::Ref<IFileStreamLoadingStep> step;
  // Differing paths are the sign that GetLoader chose to copy.
  if (_finalPath != _srcPath)
    step = rt::New<TryCopyAndReadStep>(_srcPath, _finalPath);
  else
    step = rt::New<LoadIntoMemoryStep>(_srcPath);
  _fileStreamLoader = AppMainFileStreamLoader::Run(step);
  // The stream loader may be done when Run returns. It has raised OnComplete by then, so a handler
  // added now would not be called.
  if (_fileStreamLoader->IsDone())
    OnFileStreamLoaded(_fileStreamLoader);
  else
    _fileStreamLoader->OnComplete.Add({this, &AppMainAssetBundleLoader::OnFileStreamLoaded});
}

void AppMainAssetBundleLoader::OnFileStreamLoaded(const rt::Ref<IFileStreamLoader>& loader) {
  if (loader->GetException()) return FailWith(loader->GetException());
  if (!loader->GetLoadedStream()) return FailWith(rt::BundleFailure::NullReference, "无法读取文件流:" + _finalPath);
  FileLoading::LogInfo("正在创建AssetBundleRequest for: " + _finalPath);
  try {
    LoadBundle(rt::AssetBundle::LoadAsync(loader->GetLoadedStream()));
  } catch (...) {
    FailWith(rt::BundleFailure::AssetBundleLoadFailed, _finalPath + "无法被正确加载", std::current_exception());
  }
}

void AppMainAssetBundleLoader::LoadBundle(const rt::Ref<rt::BundleRequest>& request) {
  // Stored before the callback is attached, because OnBundleLoaded takes the bundle out of this
  // field.
  _bundleReq = request;
  request->AddCompleted({this, &AppMainAssetBundleLoader::OnBundleLoaded});
}

void AppMainAssetBundleLoader::OnBundleLoaded(const rt::Ref<rt::AsyncOperation>&) {
  _bundle = std::exchange(_bundleReq, nullptr)->GetAssetBundle();
  if (!_bundle) return FailWith(rt::BundleFailure::NullReference, "无法加载AssetBundle:" + _finalPath);
  FileLoading::LogInfo("bundle包加载完成:" + _finalPath);
  // Leaves the map first, so that a callback that asks for the same path again starts a new load.
  Unregister();
  Complete();
}

void AppMainAssetBundleLoader::FailWith(rt::BundleFailure kind, const std::string& message, std::exception_ptr inner) {
  FailWith(std::make_exception_ptr(rt::BundleLoadException(kind, message, std::move(inner))));
}
void AppMainAssetBundleLoader::FailWith(std::exception_ptr error) {
  Unregister();
  Fail(std::move(error));
}

void AppMainAssetBundleLoader::Unregister() {
  // Keeps the loader alive while its entry is erased. Declared before the guard, it is released
  // after the lock.
  rt::Ref<AppMainAssetBundleLoader> self(this);
  std::scoped_lock guard(_lock);
  _runningLoaders.erase(_srcPath);
}

void AppMainAssetBundleLoader::WaitForCompletion() {
  // The end of the stream loader calls OnFileStreamLoaded, which sets _bundleReq; that is why the
  // request is read only afterwards. The local reference is needed because OnBundleLoaded clears
  // the field.
  if (_fileStreamLoader) _fileStreamLoader->WaitForCompletion();
  if (rt::Ref<rt::BundleRequest> request = _bundleReq) request->WaitForCompletion();
}

rt::Ref<rt::AssetBundle> AppMainAssetBundleLoader::GetAssetBundle() {
  if (!IsDone()) WaitForCompletion();
  return _bundle;
}

}  // namespace App::Main
