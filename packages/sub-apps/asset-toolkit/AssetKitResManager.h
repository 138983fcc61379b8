#pragma once
#include "sub-apps/asset-toolkit/AssetKit.h"

namespace Kestrum::Nimbo::AssetToolkit {

// A resource manager of Res, with an asset kit of its own. Once it is disposed only its properties can be used.
class AssetKitResManager : public rt::Object, public ZQV::Res::IResourceManager {
  RT_OBJECT(AssetKitResManager)
  using IRes = ZQV::Res::IRes;
  using ISceneRes = ZQV::Res::ISceneRes;
  using ReleasePolicy = ZQV::Res::ReleasePolicy;

  // ArgumentException without an app id.
  AssetKitResManager(std::string name, std::string appId) : _name(std::move(name)), _appId(std::move(appId)) {
    if (_appId.empty()) throw rt::ArgumentException("AssetKitResManager[" + _name + "]: appId is null or empty");
    _raw = rt::New<AssetKit>(_name, _appId);
  }
  const std::string& GetAppId() const override { return _appId; }
  const std::string& GetName() const override { return _name; }
  bool GetDisposed() const override { return _disposed; }
  // Returns the AssetKit behind this manager, or null once the manager is disposed.
  const rt::Ref<AssetKit>& GetRaw() const { return _raw; }

  using IResourceManager::HasAsset;
  using IResourceManager::HasAssetAsync;
  using IResourceManager::Load;
  using IResourceManager::LoadAsync;
  bool HasAsset(const rt::Type* type, const std::string& assetUrl) override {
    return _raw->HasAsset(type, assetUrl, _appId);
  }
  rt::Task<bool> HasAssetAsync(const rt::Type* type, std::string assetUrl) override {
    return _raw->HasAssetAsync(type, std::move(assetUrl));
  }
  rt::Ref<IRes> Load(const rt::Type* type, const std::string& assetUrl, ReleasePolicy releasePolicy) override {
    return _raw->LoadAsset(type, assetUrl, GetAssetLoadType(releasePolicy));
  }
  rt::Task<rt::Ref<IRes>> LoadAsync(const rt::Type* type, std::string assetUrl, rt::CancelToken token,
                                    ReleasePolicy releasePolicy) override {
    co_return co_await _raw->LoadAssetAsync(type, assetUrl, token, GetAssetLoadType(releasePolicy));
  }
  rt::Ref<ISceneRes> LoadScene(const std::string& assetUrl, bool activateOnLoad, bool additive) override {
    return _raw->LoadScene(assetUrl, activateOnLoad, additive, LoadType::Manual);
  }
  rt::Task<rt::Ref<ISceneRes>> LoadSceneAsync(std::string assetUrl, bool activateOnLoad, bool additive) override {
    co_return co_await _raw->LoadSceneAsync(assetUrl, activateOnLoad, additive, LoadType::Follow);
  }
  void Unload(const rt::Ref<IRes>& res) override { _raw->UnloadAsset(rt::Cast<IAsset>(res)); }
  void Unload(const std::string& assetUrl) override { _raw->UnloadAsset(assetUrl, _appId); }
  void UnloadAll(ReleasePolicy mode) override {
    if (mode == ReleasePolicy::OnSceneChange) _raw->UnloadFollowSceneAssets();
    if (mode == ReleasePolicy::Manual) _raw->UnloadManualAssets();
  }
  bool PreloadBundles(const Locations& locations) override { return _raw->PreloadBundles(locations); }
  rt::Task<bool> PreloadBundlesAsync(Locations locations, rt::CancelToken token) override {
    return _raw->PreloadBundlesAsync(std::move(locations), std::move(token));
  }
  bool HasStaticAsset(const std::string& assetUrl) override { return _raw->HasStaticAsset(assetUrl, _appId); }
  std::string GetStaticAssetPath(const std::string& assetUrl) override { return _raw->GetStaticAssetPath(assetUrl); }
  rt::Task<std::string> GetStaticAssetPathAsync(std::string abPath, rt::CancelToken token) override {
    return _raw->GetStaticAssetPathAsync(std::move(abPath), std::move(token));
  }
  void Dispose() override {
    _disposed = true;
    if (rt::Ref<AssetKit> kit = std::exchange(_raw, nullptr)) kit->ClearUp();
  }

  // NotSupportedException for what is no policy.
  static LoadType GetAssetLoadType(ReleasePolicy mode) {
    if (mode == ReleasePolicy::OnSceneChange) return LoadType::Follow;
    if (mode == ReleasePolicy::Manual) return LoadType::Manual;
    throw rt::NotSupportedException();
  }

 private:
  const std::string _name;
  const std::string _appId;
  rt::Ref<AssetKit> _raw;
  bool _disposed = false;
};

}  // namespace Kestrum::Nimbo::AssetToolkit
