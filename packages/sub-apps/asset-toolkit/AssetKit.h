#pragma once
#include <map>

#include "sub-apps/asset-toolkit/AddressLanguages.h"
#include "sub-apps/asset-toolkit/BundleAsset.h"
#include "sub-apps/asset-toolkit/SceneAsset.h"

namespace rt {
class AssetLocation;
}

namespace Kestrum::Nimbo::AssetToolkit {

class AssetKitDestoryedException : public rt::OperationCanceledException {
 public:
  explicit AssetKitDestoryedException(const std::string& name)
      : OperationCanceledException("The instance " + name + " has been destroyed.") {}
  std::string_view GetTypeName() const override { return "AssetKitDestoryedException"; }
};

// Loads what one app's catalogs offer, by address. Assets are kept until they are unloaded: `Follow` assets when the
// scene ends in which they were loaded, `Manual` ones by hand. Scenes belong to who loads them.
//
//   auto kit = rt::New<AssetKit>("ui", "hall");
//   auto lamp = co_await kit->LoadAssetAsync<rt::Texture2D>("lamp.png");
//   if (lamp->IsLoaded()) Show(lamp->GetResult<rt::Texture2D>());     else lamp->GetException() tells why not
//   kit->ClearUp();
//
// What is missing or broken gives a record without an asset. It never throws, apart from cancellation and, once the kit
// is cleared up, AssetKitDestoryedException. An address with "$" in front: see AddressLanguages.
class AssetKit : public rt::Object, public IAssetKit {
  RT_OBJECT(AssetKit)
  using Asset = rt::Ref<BundleAsset>;
  using Scene = rt::Ref<SceneAsset>;
  using Locations = std::vector<rt::Ref<rt::AssetLocation>>;

  AssetKit(std::string name, std::string appId);
  // Releases everything. Only unloading, static files and preloading still work afterwards.
  void ClearUp();
  static void ClearEverything();

  const std::string& GetName() const { return _name; }
  void SetName(std::string name) { _name = std::move(name); }
  const std::string& GetAppId() const { return _appId; }

  template <class T>
  Asset LoadAsset(const std::string& abPath, LoadType loadType = LoadType::Follow) {
    return LoadAsset(&T::StaticType(), abPath, loadType);
  }
  Asset LoadAsset(const rt::Type* type, const std::string& abPath, LoadType loadType);
  template <class T>
  rt::Task<Asset> LoadAssetAsync(std::string abPath, rt::CancelToken token = {}, LoadType loadType = LoadType::Follow) {
    return LoadAssetAsync(&T::StaticType(), std::move(abPath), std::move(token), loadType);
  }
  rt::Task<Asset> LoadAssetAsync(const rt::Type* type, std::string abPath, rt::CancelToken token, LoadType loadType);
  template <class T>
  bool HasAsset(const std::string& abPath, const std::string& appId) {
    return HasAsset(&T::StaticType(), abPath, appId);
  }
  bool HasAsset(const rt::Type* type, const std::string& abPath, const std::string& appId);
  rt::Task<bool> HasAssetAsync(const rt::Type* type, std::string abPath);

  // Unloads the assets of this address, and also those whose address goes on with "-" behind it.
  void UnloadAsset(const std::string& abPath, const std::string& appId) override;
  template <class T>
  void UnloadAsset(const std::string& abPath, const std::string& appId) {
    UnloadAsset(&T::StaticType(), abPath, appId);
  }
  void UnloadAsset(const rt::Type* type, const std::string& abPath, const std::string& appId);
  void UnloadAsset(const rt::Ref<IAsset>& asset) override;
  // Unloads the assets that follow the given scene, or those of every scene when none is given. Their loads under way
  // are dropped too.
  void UnloadFollowSceneAssets(const rt::Ref<rt::Scene>& scene = {});
  // Unloads the app's manually loaded assets, or those of every app when `appId` is empty. Loads under way go on.
  void UnloadManualAssets(const std::string& appId = "");
  void UnloadAll();

  // "hall-lamp.png-rt.Texture2D"
  static std::string GetKey(const std::string& address, const rt::Type& type, const std::string& appId);
  template <class T>
  static std::string GetKey(const std::string& address, const std::string& appId) {
    return GetKey(address, T::StaticType(), appId);
  }

  // A scene that is not activated on loading waits for its record's Activate().
  Scene LoadScene(const std::string& abPath, bool activateOnLoad = true, bool additive = false,
                  LoadType loadType = LoadType::Follow);
  rt::Task<Scene> LoadSceneAsync(std::string abPath, bool activateOnLoad = true, bool additive = false,
                                 LoadType loadType = LoadType::Follow);

  // Files that are read directly. The path is "" when there is none.
  bool HasStaticAsset(const std::string& abPath, const std::string& appId);
  std::string GetStaticAssetPath(const std::string& abPath);
  rt::Task<std::string> GetStaticAssetPathAsync(std::string abPath, rt::CancelToken token = {});
  // Opens bundles for good. CatalogKit::GetAssetBundleLocations knows an app's.
  bool PreloadBundles(const Locations& locations);
  rt::Task<bool> PreloadBundlesAsync(Locations locations, rt::CancelToken token = {});

  // The log of all kits.
  static void LogInfo(const std::string& text);
  static void LogWarning(const std::string& text);
  static void LogError(const std::string& text);

 private:
  class AsyncRecord;
  void ThrowIfDestoryed() const;
  rt::Ref<rt::AssetLocation> FindLocation(const rt::Type& type, const std::string& name) const;
  static void CheckLoadType(const Asset& asset, LoadType loadType);
  Asset LoadFromCache(const std::string& key, LoadType loadType);
  Asset CompleteLoadAsset(const rt::Ref<rt::AssetHandle>& handle, const std::string& key, LoadType loadType);
  Asset CreateErrorAsset(const std::string& name, const std::exception_ptr& error);
  // These do the same whether the caller waits here or not.
  rt::Task<Scene> OpenScene(bool isAsync, std::string abPath, bool activateOnLoad, bool additive, LoadType loadType);
  rt::Task<bool> OpenBundles(bool isAsync, Locations locations, rt::CancelToken token);
  rt::Ref<rt::AssetLocation> FindStaticAsset(const std::string& abPath, const rt::CancelToken& token);
  // Both give the error to remember.
  std::exception_ptr LogForMissing(const std::string& msg, const std::string& name, const std::string& error);
  std::exception_ptr LogForBroken(const std::string& caller, const std::string& name, const std::string& address,
                                  const rt::Ref<rt::AssetHandle>& handle, const std::exception_ptr& lastError);
  void LogForLoadFailed(const std::string& msg, const std::string& address,
                        const std::exception_ptr& exception = nullptr, bool showWarning = false);
  template <class F>
  void UnloadFinished(F isMeant);

  std::string _name;
  const std::string _appId;
  AddressLanguages _languages;
  std::vector<Asset> _loadingBundles;             // one for each load, also where several load the same
  std::map<std::string, Asset> _finishedBundles;  // by key
  bool _destroyed = false;
};

}  // namespace Kestrum::Nimbo::AssetToolkit
