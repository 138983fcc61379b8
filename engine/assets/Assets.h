#pragma once
#include <unordered_set>

#include "engine/assets/AssetHandle.h"
#include "engine/assets/AssetLocation.h"
#include "engine/assets/BundleRequest.h"
#include "engine/assets/Catalog.h"
#include "engine/assets/SceneHandle.h"

namespace rt {

// Finds content by address and loads it, with the bundles that it needs.
//
//   co_await rt::Assets::LoadCatalogAsync("/data/hall/catalog.json");
//   auto lamp = rt::Assets::LoadAsync<rt::Texture2D>(rt::Assets::Find("textures/lamp.png", "hall"));
class Assets {
 public:
  // From now on locations without an app id are looked for in this app's catalogs, and so are scenes that SceneManager
  // finds in no open bundle.
  static void Start(const std::string& appId);
  // Releases everything and forgets all catalogs. What others have installed below stays.
  static void TearDown();

  // From any address that a bundle may have. The result is a Catalog, which counts from then on; releasing the handle
  // changes nothing about that.
  static Ref<AssetHandle> LoadCatalogAsync(const std::string& path);
  static void AddCatalog(const Ref<Catalog>& catalog);
  static void RemoveCatalog(const Ref<Catalog>& catalog);
  static void ClearCatalogs();
  static const std::vector<Ref<Catalog>>& GetCatalogs();

  // In the app's catalogs, the latest first. None where there is no such address, or it doesn't provide the type.
  static Ref<AssetLocation> Find(const std::string& address, const std::string& appId, const Type* type = nullptr);
  template <class T>
  static Ref<AssetLocation> Find(const std::string& address, const std::string& appId) {
    return Find(address, appId, &T::StaticType());
  }

  template <class T>
  static Ref<AssetHandle> LoadAsync(const Ref<AssetLocation>& location) {
    return LoadAsync(location, T::StaticType());
  }
  // ArgumentNullException without a location; everything else that goes wrong is in the handle.
  static Ref<AssetHandle> LoadAsync(const Ref<AssetLocation>& location, const Type& type);
  // The result is an AssetBundle. Its dependencies stay open with it.
  static Ref<AssetHandle> LoadBundleAsync(const Ref<AssetLocation>& location);
  static Ref<SceneHandle> LoadSceneAsync(const Ref<AssetLocation>& location, LoadSceneMode mode,
                                         bool activateOnLoad = true);
  static Ref<SceneHandle> LoadSceneAsync(const std::string& address, const std::string& appId, LoadSceneMode mode,
                                         bool activateOnLoad = true);
  // Releases one handle that has loaded the asset, if possible one that nobody holds any more. Does nothing when there
  // is none.
  static void Release(Ref<Object> asset);

  // Gives the path of a bundle in place of its internal id. Whoever sets one calls the earlier one for what is not his.
  using IdTransform = Delegate<std::string(const Ref<AssetLocation>&)>;
  static const IdTransform& GetIdTransform();
  static void SetIdTransform(IdTransform transform);
  // Opens the bundles in the engine's place. None restores the engine's way.
  static const Ref<BundleLoader>& GetBundleLoader();
  static void SetBundleLoader(const Ref<BundleLoader>& loader);

 private:
  friend class AssetHandle;
  friend class OpenBundle;
  static Ref<BundleRequest> OpenBundleFile(const Ref<AssetLocation>& location);
  static std::unordered_set<Ref<AssetHandle>>& handles;  // not yet released
};

}  // namespace rt
