#pragma once
#include "services/zqv/res/Res.h"
#include "sub-apps/asset-toolkit/IAsset.h"

namespace Kestrum::Nimbo::AssetToolkit {

class AssetKit;

// A resource manager of Res, with an asset kit of its own. Once it is disposed only its properties can be used.
class AssetKitResManager : public rt::Object, public ZQV::Res::IResourceManager {
  RT_OBJECT(AssetKitResManager)
  using IRes = ZQV::Res::IRes;
  using ISceneRes = ZQV::Res::ISceneRes;
  using ReleasePolicy = ZQV::Res::ReleasePolicy;

  // ArgumentException without an app id.
  AssetKitResManager(std::string name, std::string appId);
  ~AssetKitResManager() override;
  const std::string& GetAppId() const override { return _appId; }
  const std::string& GetName() const override { return _name; }
  bool GetDisposed() const override { return _disposed; }
  // Returns the AssetKit behind this manager, or null once the manager is disposed.
  const rt::Ref<AssetKit>& GetRaw() const { return _raw; }

  using IResourceManager::HasAsset;
  using IResourceManager::HasAssetAsync;
  using IResourceManager::Load;
  using IResourceManager::LoadAsync;
  bool HasAsset(const rt::Type* type, const std::string& assetUrl) override;
  rt::Task<bool> HasAssetAsync(const rt::Type* type, std::string assetUrl) override;
  rt::Ref<IRes> Load(const rt::Type* type, const std::string& assetUrl, ReleasePolicy releasePolicy) override;
  rt::Task<rt::Ref<IRes>> LoadAsync(const rt::Type* type, std::string assetUrl, rt::CancelToken token,
                                    ReleasePolicy releasePolicy) override;
  rt::Ref<ISceneRes> LoadScene(const std::string& assetUrl, bool activateOnLoad, bool additive) override;
  rt::Task<rt::Ref<ISceneRes>> LoadSceneAsync(std::string assetUrl, bool activateOnLoad, bool additive) override;
  void Unload(const rt::Ref<IRes>& res) override;
  void Unload(const std::string& assetUrl) override;
  void UnloadAll(ReleasePolicy mode) override;
  bool PreloadBundles(const Locations& locations) override;
  rt::Task<bool> PreloadBundlesAsync(Locations locations, rt::CancelToken token) override;
  bool HasStaticAsset(const std::string& assetUrl) override;
  std::string GetStaticAssetPath(const std::string& assetUrl) override;
  rt::Task<std::string> GetStaticAssetPathAsync(std::string abPath, rt::CancelToken token) override;
  void Dispose() override;

  // NotSupportedException for what is no policy.
  static LoadType GetAssetLoadType(ReleasePolicy mode);

 private:
  const std::string _name;
  const std::string _appId;
  rt::Ref<AssetKit> _raw;
  bool _disposed = false;
};

class AssetKitResManagerFactory : public rt::Object, public ZQV::Res::IResourceManagerFactory {
  RT_OBJECT(AssetKitResManagerFactory)
  rt::Ref<ZQV::Res::IResourceManager> Create(const std::string& name, const std::string& appId) override;
};

}  // namespace Kestrum::Nimbo::AssetToolkit
