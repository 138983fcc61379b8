// What an asset kit does beside loading assets: scenes, files that are read directly, and preloaded bundles.
#include "engine/assets/Assets.h"
#include "engine/core/text/Text.h"
#include "engine/tasks/Delay.h"
#include "sub-apps/asset-toolkit/AssetKit.h"
#include "sub-apps/asset-toolkit/CatalogKitIdTransformer.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace Kestrum::Nimbo::AssetToolkit {

using rt::Assets;
using rt::Ref;

AssetKit::Scene AssetKit::LoadScene(const std::string& abPath, bool activateOnLoad, bool additive, LoadType loadType) {
  return OpenScene(false, abPath, activateOnLoad, additive, loadType).GetResult();
}

rt::Task<AssetKit::Scene> AssetKit::LoadSceneAsync(std::string abPath, bool activateOnLoad, bool additive,
                                                   LoadType loadType) {
  return OpenScene(true, std::move(abPath), activateOnLoad, additive, loadType);
}

rt::Task<AssetKit::Scene> AssetKit::OpenScene(bool isAsync, std::string abPath, bool activateOnLoad, bool additive,
                                              LoadType loadType) {
  ThrowIfDestoryed();
  const std::string caller = isAsync ? "[LoadSceneAsync]" : "[LoadScene]";
  if (rt::IsBlank(abPath)) {
    LogError(caller + " Param assetName is null");
    co_return SceneAsset::Empty("", _appId, std::make_exception_ptr(rt::ArgumentNullException("abPath")));
  }
  const rt::LoadSceneMode mode = additive ? rt::LoadSceneMode::Additive : rt::LoadSceneMode::Single;
  std::exception_ptr lastError;
  const std::vector<std::string> names = _languages.BuildAddressNames(abPath);
  for (const std::string& name : names) {
    Ref<rt::AssetLocation> location = Assets::Find<rt::Scene>(name, _appId);
    if (!location) {
      lastError = LogForMissing(caller + " 无效的Key", name, "无效的Key: " + name);
      continue;
    }
    Ref<rt::SceneHandle> handle = Assets::LoadSceneAsync(location, mode, activateOnLoad);
    if (isAsync) {
      co_await handle;
      co_await rt::LastUpdate();
      // The game's end has released it meanwhile.
      if (!handle->IsValid()) throw rt::OperationCanceledException();
    } else {
      handle->WaitForCompletion();
    }
    if (handle->GetScene()) {
      _languages.SetRollbackLanguage(abPath, name);
      co_return rt::New<SceneAsset>(name, _appId, handle, activateOnLoad, additive, loadType);
    }
    lastError = LogForBroken(caller, name, isAsync ? name : abPath, handle, lastError);
  }
  LogError("加载错误，创建空的SceneAsset. appId: " + _appId + ", address: " + abPath);
  co_return SceneAsset::Empty(abPath, _appId, lastError);
}

bool AssetKit::HasStaticAsset(const std::string& abPath, const std::string& appId) {
  return !rt::IsBlank(abPath) && Assets::Find(_languages.BuildAddressNames(abPath).front(), appId);
}

Ref<rt::AssetLocation> AssetKit::FindStaticAsset(const std::string& abPath, const rt::CancelToken& token) {
  token.ThrowIfCancelled();
  if (rt::IsBlank(abPath)) {
    LogError("[GetStaticAssetPath] Param assetName is null");
    return nullptr;
  }
  SubAppSys::SubAppMan::Data data = SubAppSys::SubAppMan::GetData(_appId, false);
  if (!data || !data->GetExists()) {
    LogForLoadFailed("[GetStaticAssetPath] 子包" + _appId + "不存在", abPath);
    return nullptr;
  }
  for (const std::string& name : _languages.BuildAddressNames(abPath)) {
    token.ThrowIfCancelled();
    if (Ref<rt::AssetLocation> location = Assets::Find(name, _appId)) return location;
    LogForLoadFailed("[GetStaticAssetPath] 无效的Key", name);
  }
  LogForLoadFailed("[GetStaticAssetPath] 无法找到正确的文件路径", abPath);
  return nullptr;
}

std::string AssetKit::GetStaticAssetPath(const std::string& abPath) {
  Ref<rt::AssetLocation> location = FindStaticAsset(abPath, {});
  if (!location) return "";
  std::string path = CatalogKitIdTransformer::Transform(_appId, location->GetInternalId());
  return SubAppSys::SubAppMan::GetData(_appId, false)->GetBetterPerfFilePathSync(path).value_or("");
}

rt::Task<std::string> AssetKit::GetStaticAssetPathAsync(std::string abPath, rt::CancelToken token) {
  Ref<rt::AssetLocation> location = FindStaticAsset(abPath, token);
  if (!location) co_return "";
  std::string path = CatalogKitIdTransformer::Transform(_appId, location->GetInternalId());
  SubAppSys::SubAppMan::Data data = SubAppSys::SubAppMan::GetData(_appId, false);
  std::optional<std::string> ready = co_await data->GetBetterPerfFilePathAsync(path, token);
  co_return ready.value_or("");
}

bool AssetKit::PreloadBundles(const Locations& locations) { return OpenBundles(false, locations, {}).GetResult(); }

rt::Task<bool> AssetKit::PreloadBundlesAsync(Locations locations, rt::CancelToken token) {
  return OpenBundles(true, std::move(locations), std::move(token));
}

rt::Task<bool> AssetKit::OpenBundles(bool isAsync, Locations locations, rt::CancelToken token) {
  token.ThrowIfCancelled();
  if (locations.empty()) {
    LogError(isAsync ? "[PreloadAssetBundles]预加载失败：资源列表不能为空"
                     : "[PreloadAssetBundles] 预加载失败：资源列表不能为空");
    co_return false;
  }
  const rt::AssetLocation& first = *locations.front();
  Ref<rt::AssetHandle> handle = Assets::LoadBundleAsync(rt::New<rt::AssetLocation>(
      first.GetAppId(), first.GetInternalId(), first.GetInternalId(), first.GetProviderId(), first.GetResourceTypes(),
      Locations(locations.begin() + 1, locations.end()), first.GetCrc()));
  if (isAsync) {
    co_await handle;
    co_await rt::LastUpdate(token);
  } else {
    handle->WaitForCompletion();
  }
  if (handle->GetStatus() == rt::AssetStatus::Succeeded) co_return true;
  LogForLoadFailed("[PreloadAssetBundles] 预加载失败", first.GetInternalId(), handle->GetError());
  co_return false;
}

}  // namespace Kestrum::Nimbo::AssetToolkit
