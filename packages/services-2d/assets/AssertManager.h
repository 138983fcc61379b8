#pragma once
#include "engine/assets/AssetsByKey.h"
#include "engine/core/OrderedMap.h"
#include "engine/core/TypeRef.h"
#include "services-2d/assets/AddressableAsset.h"

namespace rt {
class Scene;
}

namespace Kestrum::Modules::Addressable {

// A table of loaded assets by their keys. All who load one key share one handle, and one unload ends it for all.
//
// Where the asset's type is an argument, sprites, textures, text assets, templates, audio clips and video clips are
// loaded as such, and everything else as any engine object.
class AssertManager : public rt::Object {
  RT_OBJECT(AssertManager)
  using Handle = rt::Ref<rt::AssetHandle>;
  using Keys = std::vector<std::string>;
  using EachAsset = rt::AssetsByKey::EachAsset;
  using Condition = rt::Delegate<bool(const rt::Ref<AddressableAsset>&)>;

  // Gives the handle of an earlier load of the key, unless that has failed or was for another class.
  template <class T>
  Handle LoadAssetAsync(const std::string& key, const std::string& appId = "", LoadType loadType = LoadType::Follow) {
    return LoadAs(T::StaticType(), key, appId, loadType);
  }
  template <class T>
  Handle LoadLocalizationAssetAsync(const std::string& key, const std::string& code, const std::string& appId = "",
                                    LoadType loadType = LoadType::Follow) {
    return LoadAssetAsync<T>(key + "_" + code, appId, loadType);
  }
  Handle LoadAssetAsync(const std::string& key, rt::TypeRef assetType, const std::string& appId = "",
                        LoadType loadType = LoadType::Follow);
  Handle LoadAssetByNumAsync(const std::string& key, rt::TypeRef assetType, const std::string& appId = "",
                             int loadType = 0);
  // Waits for the asset, and returns null when it cannot be loaded.
  rt::Ref<rt::EngineObject> LoadAssetByNum(const std::string& key, rt::TypeRef assetType, const std::string& appId = "",
                                           int loadType = 0);

  // These load what the keys stand for as one entry, whose result is an rt::AssetList. The callback hears of each
  // asset, but not when the keys were loaded before.
  template <class T>
  Handle LoadAssetsAsync(const Keys& keys, EachAsset callback, rt::MergeMode mode,
                         LoadType loadType = LoadType::Follow) {
    return LoadAllAs(T::StaticType(), keys, std::move(callback), mode, loadType);
  }
  Handle LoadAssetsAsync(const Keys& keys, EachAsset callback, rt::TypeRef assetType,
                         rt::MergeMode mode = rt::MergeMode::Intersection, LoadType loadType = LoadType::Follow);
  // Waits for the assets, and returns none of them when one cannot be loaded.
  std::vector<rt::Ref<rt::EngineObject>> LoadAssets(const Keys& keys, EachAsset callback, rt::TypeRef assetType,
                                                    rt::MergeMode mode = rt::MergeMode::Intersection,
                                                    LoadType loadType = LoadType::Follow);

  // These three also end loads that are under way.
  void UnLoadAsset(const std::string& address, const std::string& appId = "");
  void UnLoadAssets(const Keys& addresses, const std::string& appId = "");
  void UnloadAllAsset();
  // These leave what is still loading in the table.
  void UnloadFollowSceneAssets();
  void UnloadManualAssets();
  void UnloadCatalogIdAssets(const std::string& catalogId);
  void UnloadAssets(Condition condition, const std::string& logTag);
  void UnloadAssetsByKeyList(const Keys& keys);
  Keys GetAssetsToUnload(Condition condition, const std::string& logTag);

  // An address that the table has keeps its entry.
  void AddAsset(const std::string& address, Handle handle, LoadType loadType = LoadType::Follow,
                std::optional<std::string> moduleId = "");
  // Finds the handle of a load that has not failed, whose asset belongs to the active scene from then on.
  bool TryLoadFromCache(const std::string& key, Handle& handle);
  bool TryLoadFromCache(const std::string& key, const std::string& appId, Handle& handle);
  // Returns the module that the location's bundle belongs to.
  static std::optional<std::string> ExtractCatalogId(const rt::Ref<rt::AssetLocation>& location);
  // Returns the last location of the key that is exactly a T, else one of a class derived from it, else null.
  template <class T>
  static rt::Ref<rt::AssetLocation> LoadResourceLocation(const std::string& bundleName, const std::string& appId = "") {
    return FindLocation(T::StaticType(), bundleName, appId);
  }
  // Gives the new scene the following assets that were loaded while no scene was active.
  void OnActiveSceneChanged(const rt::Ref<rt::Scene>& oldScene, const rt::Ref<rt::Scene>& newScene);

  std::string Name;

 private:
  Handle LoadAs(const rt::Type& type, const std::string& key, const std::string& appId, LoadType loadType);
  // Finds the handle of an earlier load. An entry whose address leads to another module by now is unloaded.
  Handle FindKnown(const std::string& address, const std::optional<std::string>& moduleId);
  Handle LoadAllAs(const rt::Type& type, const Keys& keys, EachAsset callback, rt::MergeMode mode, LoadType loadType);
  static rt::Ref<rt::AssetLocation> FindLocation(const rt::Type& type, const std::string& key,
                                                 const std::string& appId);

  rt::OrderedMap<std::string, rt::Ref<AddressableAsset>> _assetsHandleCache;
};

// Warns that the key is loaded between the end of one scene and the start of the next.
void WarnOfEarlyLoad(const std::string& key);

}  // namespace Kestrum::Modules::Addressable
