#pragma once
#include "engine/assets/AssetBundle.h"
#include "engine/tasks/Task.h"

namespace Kestrum::Nimbo::SubAppSys {
class SubAppManagementData;
}

namespace Kestrum::Nimbo::AssetToolkit {

// Bundles that an app ships without a catalog: the manifest "AssetBundles" names what each of them needs. They stay
// loaded until they are unloaded by name, or all together.
//
//   co_await AssetBundleManager::Init(data);
//   auto lamp = co_await AssetBundleManager::LoadAssetAsync<rt::Texture2D>("lamp.png", "hall.bundle");
class AssetBundleManager {
 public:
  static constexpr const char* kManifestName = "AssetBundles";

  static rt::Task<> Init(rt::Ref<SubAppSys::SubAppManagementData> data);
  // Returns the group's bundle, loading it first if needed. Returns null when the bundle cannot be loaded.
  static rt::Task<rt::Ref<rt::AssetBundle>> LoadAssetBundleAsync(std::string groupName);
  // The asset `bundleName` of the bundle `groupName`, with all bundles that this one needs. InvalidOperationException
  // unless Init has found a manifest.
  template <class T>
  static rt::Task<rt::Ref<T>> LoadAssetAsync(std::string bundleName, std::string groupName) {
    co_return rt::Cast<T>(co_await LoadAssetAsync(&T::StaticType(), std::move(bundleName), std::move(groupName)));
  }
  static rt::Task<rt::Ref<rt::EngineObject>> LoadAssetAsync(const rt::Type* type, std::string bundleName,
                                                            std::string groupName);
  static void Unload(const std::string& groupName, bool unloadAllLoadedObjects);
  static void Cleanup();
};

}  // namespace Kestrum::Nimbo::AssetToolkit
