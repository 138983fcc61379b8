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

namespace {

rt::LoadSceneMode ModeOf(bool additive) { return additive ? rt::LoadSceneMode::Additive : rt::LoadSceneMode::Single; }

std::exception_ptr NoPath() { return std::make_exception_ptr(rt::ArgumentNullException("abPath")); }

}  // namespace

AssetKit::Scene AssetKit::LoadScene(const std::string& abPath, bool activateOnLoad, bool additive, LoadType loadType) {
  ThrowIfDestoryed();
  if (rt::IsBlank(abPath)) {
    LogError("[LoadScene] Param assetName is null");
    return SceneAsset::Empty("", _appId, NoPath());
  }
  std::exception_ptr lastError;
  for (const std::string& name : _languages.BuildAddressNames(abPath)) {
    if (!Assets::Find<rt::Scene>(name, _appId)) {
      lastError = LogForMissing("[LoadScene] 无效的Key", name, "无效的Key: " + name);
      continue;
    }
    Ref<rt::SceneHandle> handle = Assets::LoadSceneAsync(name, _appId, ModeOf(additive), activateOnLoad);
    handle->WaitForCompletion();
    if (handle->GetScene()) return CompleteSceneLoad(handle, abPath, name, activateOnLoad, additive, loadType);
    lastError = LogForBroken("[LoadScene]", name, abPath, handle, lastError);
  }
  return CreateErrorSceneAsset(abPath, lastError);
}

rt::Task<AssetKit::Scene> AssetKit::LoadSceneAsync(std::string abPath, bool activateOnLoad, bool additive,
                                                   LoadType loadType) {
  ThrowIfDestoryed();
  if (rt::IsBlank(abPath)) {
    LogError("[LoadSceneAsync] Param assetName is null");
    co_return SceneAsset::Empty("", _appId, NoPath());
  }
  std::exception_ptr lastError;
  const std::vector<std::string> names = _languages.BuildAddressNames(abPath);
  for (const std::string& name : names) {
    Ref<rt::AssetLocation> location = Assets::Find<rt::Scene>(name, _appId);
    if (!location) {
      lastError = LogForMissing("[LoadSceneAsync] 无效的Key", name, "无效的Key: " + name);
      continue;
    }
    Ref<rt::SceneHandle> handle = Assets::LoadSceneAsync(location, ModeOf(additive), activateOnLoad);
    co_await handle;
    co_await rt::LastUpdate();
    if (handle->GetScene()) co_return CompleteSceneLoad(handle, abPath, name, activateOnLoad, additive, loadType);
    lastError = LogForBroken("[LoadSceneAsync]", name, name, handle, lastError);
  }
  co_return CreateErrorSceneAsset(abPath, lastError);
}

AssetKit::Scene AssetKit::CompleteSceneLoad(const Ref<rt::SceneHandle>& handle, const std::string& abPath,
                                            const std::string& name, bool activateOnLoad, bool additive,
                                            LoadType loadType) {
  _languages.SetRollbackLanguage(abPath, name);
  return rt::New<SceneAsset>(name, _appId, handle, activateOnLoad, additive, loadType);
}

AssetKit::Scene AssetKit::CreateErrorSceneAsset(const std::string& abPath, const std::exception_ptr& error) {
  LogError("加载错误，创建空的SceneAsset. appId: " + _appId + ", address: " + abPath);
  return SceneAsset::Empty(abPath, _appId, error);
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

bool AssetKit::PreloadBundles(const Locations& locations) {
  if (locations.empty()) {
    LogError("[PreloadAssetBundles] 预加载失败：资源列表不能为空");
    return false;
  }
  Ref<rt::AssetHandle> handle = StartPreload(locations);
  handle->WaitForCompletion();
  return EndPreload(handle, locations);
}

rt::Task<bool> AssetKit::PreloadBundlesAsync(Locations locations, rt::CancelToken token) {
  token.ThrowIfCancelled();
  if (locations.empty()) {
    LogError("[PreloadAssetBundles]预加载失败：资源列表不能为空");
    co_return false;
  }
  Ref<rt::AssetHandle> handle = StartPreload(locations);
  co_await handle;
  co_await rt::LastUpdate(token);
  co_return EndPreload(handle, locations);
}

Ref<rt::AssetHandle> AssetKit::StartPreload(const Locations& locations) {
  const rt::AssetLocation& first = *locations.front();
  return Assets::LoadBundleAsync(rt::New<rt::AssetLocation>(
      first.GetAppId(), first.GetInternalId(), first.GetInternalId(), first.GetProviderId(), first.GetResourceTypes(),
      Locations(locations.begin() + 1, locations.end()), first.GetCrc()));
}

bool AssetKit::EndPreload(const Ref<rt::AssetHandle>& handle, const Locations& locations) {
  if (handle->GetStatus() == rt::AssetStatus::Succeeded) return true;
  LogForLoadFailed("[PreloadAssetBundles] 预加载失败", locations.front()->GetInternalId(), handle->GetError());
  return false;
}

}  // namespace Kestrum::Nimbo::AssetToolkit
