#include "sub-apps/asset-toolkit/AssetKitResManager.h"

#include "engine/core/Describe.h"
#include "sub-apps/asset-toolkit/AssetKit.h"

namespace Kestrum::Nimbo::AssetToolkit {

RT_CLASS(AssetKitResManager, RT_BASES(ZQV::Res::IResourceManager));
RT_CLASS(AssetKitResManagerFactory, RT_BASES(ZQV::Res::IResourceManagerFactory));

using rt::Ref;

AssetKitResManager::AssetKitResManager(std::string name, std::string appId)
    : _name(std::move(name)), _appId(std::move(appId)) {
  if (_appId.empty()) throw rt::ArgumentException("AssetKitResManager[" + _name + "]: appId is null or empty");
  _raw = rt::New<AssetKit>(_name, _appId);
}

AssetKitResManager::~AssetKitResManager() = default;

LoadType AssetKitResManager::GetAssetLoadType(ReleasePolicy mode) {
  switch (mode) {
    case ReleasePolicy::OnSceneChange:
      return LoadType::Follow;
    case ReleasePolicy::Manual:
      return LoadType::Manual;
  }
  throw rt::NotSupportedException();
}

bool AssetKitResManager::HasAsset(const rt::Type* type, const std::string& assetUrl) {
  return _raw->HasAsset(type, assetUrl, _appId);
}
rt::Task<bool> AssetKitResManager::HasAssetAsync(const rt::Type* type, std::string assetUrl) {
  return _raw->HasAssetAsync(type, std::move(assetUrl));
}

Ref<ZQV::Res::IRes> AssetKitResManager::Load(const rt::Type* type, const std::string& assetUrl,
                                             ReleasePolicy releasePolicy) {
  return _raw->LoadAsset(type, assetUrl, GetAssetLoadType(releasePolicy));
}
rt::Task<Ref<ZQV::Res::IRes>> AssetKitResManager::LoadAsync(const rt::Type* type, std::string assetUrl,
                                                            rt::CancelToken token, ReleasePolicy releasePolicy) {
  co_return co_await _raw->LoadAssetAsync(type, assetUrl, token, GetAssetLoadType(releasePolicy));
}

Ref<ZQV::Res::ISceneRes> AssetKitResManager::LoadScene(const std::string& assetUrl, bool activateOnLoad,
                                                       bool additive) {
  return _raw->LoadScene(assetUrl, activateOnLoad, additive, LoadType::Manual);
}
rt::Task<Ref<ZQV::Res::ISceneRes>> AssetKitResManager::LoadSceneAsync(std::string assetUrl, bool activateOnLoad,
                                                                      bool additive) {
  co_return co_await _raw->LoadSceneAsync(assetUrl, activateOnLoad, additive, LoadType::Follow);
}

void AssetKitResManager::Unload(const Ref<IRes>& res) { _raw->UnloadAsset(rt::Cast<IAsset>(res)); }
void AssetKitResManager::Unload(const std::string& assetUrl) { _raw->UnloadAsset(assetUrl, _appId); }
void AssetKitResManager::UnloadAll(ReleasePolicy mode) {
  if (mode == ReleasePolicy::OnSceneChange) _raw->UnloadFollowSceneAssets();
  if (mode == ReleasePolicy::Manual) _raw->UnloadManualAssets();
}

bool AssetKitResManager::PreloadBundles(const Locations& locations) { return _raw->PreloadBundles(locations); }
rt::Task<bool> AssetKitResManager::PreloadBundlesAsync(Locations locations, rt::CancelToken token) {
  return _raw->PreloadBundlesAsync(std::move(locations), std::move(token));
}

bool AssetKitResManager::HasStaticAsset(const std::string& assetUrl) { return _raw->HasStaticAsset(assetUrl, _appId); }
std::string AssetKitResManager::GetStaticAssetPath(const std::string& assetUrl) {
  return _raw->GetStaticAssetPath(assetUrl);
}
rt::Task<std::string> AssetKitResManager::GetStaticAssetPathAsync(std::string abPath, rt::CancelToken token) {
  return _raw->GetStaticAssetPathAsync(std::move(abPath), std::move(token));
}

void AssetKitResManager::Dispose() {
  _disposed = true;
  if (Ref<AssetKit> kit = std::exchange(_raw, nullptr)) kit->ClearUp();
}

Ref<ZQV::Res::IResourceManager> AssetKitResManagerFactory::Create(const std::string& name, const std::string& appId) {
  return rt::New<AssetKitResManager>(name, appId);
}

}  // namespace Kestrum::Nimbo::AssetToolkit
