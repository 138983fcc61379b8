/*
 * Offers the global AssertManager as static functions, so games need not hold a manager. Templates
 * serve C++ callers that know the type, and the overloads with a TypeRef serve those that learn it
 * at run time, such as scripts. Assets loaded here land in the global manager's table, and the
 * unload calls at the end work on that same table. Scenes take another way, through AssertLoader.
 */
#pragma once
#include "services-2d/assets/AssertLoader.h"

namespace Kestrum::Modules::Addressable {

// How 2D games load their assets: the global AssertManager, which says what each call does, as static calls.
//
//   auto handle = AddressablesManager::LoadAssetAsync<rt::Sprite>("pictures/lamp.png");
//   co_await handle;
//   auto lamp = handle->GetResult<rt::Sprite>();
class AddressablesManager {
 public:
  RT_RECORD(AddressablesManager)
  using Handle = AssertManager::Handle;
  using Keys = AssertManager::Keys;
  using EachAsset = AssertManager::EachAsset;

  // While scripts have set it, the calls that wait log a warning.
  static inline bool _isNotAwaked = false;

  static void Initialize() {}
  // Asks the loader on each call instead of keeping a reference, so a manager that was deleted and
  // made anew is picked up at once.
  static rt::Ref<AssertManager> GetAssertManager() { return AssertLoader::GetGlobalAssertManager(); }

  template <class T>
  static Handle LoadAssetAsync(const std::string& key, LoadType loadType = LoadType::Follow) {
    return GetAssertManager()->LoadAssetAsync<T>(key, "", loadType);
  }
  // Follow is the default, so an asset goes with its catalog or its scene. One that has to outlive
  // the scene needs Manual or Global.
  static Handle LoadAssetAsync(const std::string& key, rt::TypeRef assetType, LoadType loadType = LoadType::Follow);
  static rt::Ref<rt::EngineObject> LoadAsset(const std::string& key, rt::TypeRef assetType,
                                             LoadType loadType = LoadType::Follow);
  // The merge mode has to be given here, while the overload with a TypeRef falls back to
  // Intersection, which takes the assets that match all keys together.
  template <class T>
  static Handle LoadAssetsAsync(const Keys& keys, EachAsset callback, rt::MergeMode mode,
                                LoadType loadType = LoadType::Follow) {
    return GetAssertManager()->LoadAssetsAsync<T>(keys, std::move(callback), mode, loadType);
  }
  static Handle LoadAssetsAsync(const Keys& keys, EachAsset callback, rt::TypeRef assetType,
                                rt::MergeMode mode = rt::MergeMode::Intersection, LoadType loadType = LoadType::Follow);
  static std::vector<rt::Ref<rt::EngineObject>> LoadAssets(const Keys& keys, EachAsset callback, rt::TypeRef assetType,
                                                           rt::MergeMode mode = rt::MergeMode::Intersection,
                                                           LoadType loadType = LoadType::Follow);
  // The scene is not entered in the manager's table, so the unload calls below do not reach it.
  // The caller holds the handle, and an address without a scene shows as an error in it.
  static rt::Ref<rt::SceneHandle> LoadSceneAsync(const std::string& key,
                                                 rt::LoadSceneMode loadMode = rt::LoadSceneMode::Single,
                                                 bool activateOnLoad = true, int priority = 100) {
    return AssertLoader::LoadSceneAsync(key, loadMode, activateOnLoad, priority);
  }

  // Tells whether anything can be loaded by this key.
  static bool IsAssetBundleExist(const std::string& bundleName);
  template <class T>
  static rt::Ref<rt::AssetLocation> LoadResourceLocation(const std::string& bundleName, const std::string& appId = "") {
    return AssertManager::LoadResourceLocation<T>(bundleName, appId);
  }

  static void UnLoadAsset(const std::string& address) { GetAssertManager()->UnLoadAsset(address); }
  static void UnLoadAssets(const Keys& addresses) { GetAssertManager()->UnLoadAssets(addresses); }
  static void UnloadFollowSceneAssets() { GetAssertManager()->UnloadFollowSceneAssets(); }
  // Leaves assets loaded as Follow or Global alone.
  static void UnloadManualAssets() { GetAssertManager()->UnloadManualAssets(); }
  // Clears the global manager whatever the load type. Managers with other names keep their assets;
  // AssertLoader::DeleteAll reaches those too.
  static void UnloadAllAsset() { GetAssertManager()->UnloadAllAsset(); }
  static void ClearUp() { UnloadAllAsset(); }
};

}  // namespace Kestrum::Modules::Addressable
