#pragma once
#include <memory>

#include "engine/assets/Catalog.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"

namespace Kestrum::Nimbo::AssetToolkit {

// The catalogs of each app: its main one, and further ones for languages, segments and sub-packages, told apart by the
// identifier that their file names. The main one comes first.
//
//   CatalogKit::StartUp();
//   co_await CatalogKit::LoadCatalogAsync(folder + "/catalog.json", "hall");
//   co_await CatalogKit::LoadSubCatalogAsync(folder + "/res#lang_en/catalog.json", "hall", "en");
//
// No app is called "main": ArgumentException.
class CatalogKit {
 public:
  using Map = rt::Ref<rt::Catalog>;
  using Maps = std::vector<Map>;

  // Before everything else, for each app that starts.
  static void StartUp();
  // Returns the catalogs by app id, each app's in the order of loading.
  static const rt::OrderedMap<std::string, Maps>& GetCatalogDic();

  // Loads the app's first catalog and returns its map. Returns null when the catalog cannot be loaded, the load was
  // cancelled, or the app has catalogs already.
  static rt::Task<Map> LoadCatalogAsync(std::string catalogPath, std::string appId, rt::CancelToken token = {});
  // One that is loaded already is given as it is. None when the app's catalogs are removed meanwhile.
  static rt::Task<Map> LoadSubCatalogAsync(std::string catalogPath, std::string appId, std::string identifier,
                                           rt::CancelToken token = {});
  // Removes all catalogs of the app. Returns false when it has none.
  static bool RemoveCatalog(const std::string& appId);
  static bool RemoveSubCatalog(const std::string& appId, const std::string& identifier);
  // Returns the bundle locations to preload: those of the identified catalog, or of all the app's catalogs when
  // `identifier` is empty.
  static std::vector<rt::Ref<rt::AssetLocation>> GetAssetBundleLocations(const std::string& appId,
                                                                         const std::string& identifier = "");
  // The engine keeps the catalogs until it is torn down itself.
  static void ClearEverything();

 private:
  static rt::Task<Map> DoLoadCatalogAsync(std::string catalogPath, std::string appId, rt::CancelToken token,
                                          std::shared_ptr<bool> isRemoved = nullptr);
  static void LogError(const std::string& key, const std::string& message, const std::exception_ptr& exception);
};

}  // namespace Kestrum::Nimbo::AssetToolkit
