#pragma once
#include <set>

#include "engine/assets/Catalog.h"
#include "engine/tasks/Task.h"
#include "services-2d/assets/AddressablesIdTransformer.h"

namespace Kestrum::Modules::Addressable {

struct CatalogLoaderInfo {
  std::string ID;
  std::string Path;  // the folder that holds the catalog
  bool IsStreamingAssetsPath = false;
};

// Keeps one catalog for each 2D sub-app or module. A catalog names its bundles "#Common#/main.bundle"; as a transformer
// the kit puts the folder of the catalog that was loaded as "Common" in the place of "#Common#".
//
//   CatalogKit::Initialize();
//   co_await CatalogKit::LoadCatalog(folder + "/catalog_ab.json", "Common");
//
// Every load gives null for an empty path and, with a warning, for an id that has a catalog.
class CatalogKit : public rt::Object, public ICustomIdTransormer {
  RT_OBJECT(CatalogKit)
  using Catalog = rt::Ref<rt::Catalog>;

  // The ids of the catalogs that the launcher keeps from one game to the next.
  static inline std::set<std::string> RetainCatalogs;

  // Installs a transformer, and has assets without an app id looked for in the modules' catalogs. Catalogs that the
  // engine no longer has are forgotten.
  static void Initialize();
  // Forgets all catalogs. The engine keeps those that were not removed first.
  static void ClearEverything();

  // Reads the catalog on the spot. One that is missing or damaged fails the task.
  static rt::Task<Catalog> LoadCatalog(std::string catalogPath, std::string subAppId, bool isStreamingAssets = false);
  // Has the engine read it in the background. One that is missing or damaged gives null and a warning.
  static rt::Task<Catalog> LoadCatalogAsync(std::string catalogPath, std::string subAppId);
  // Does either. In the background it joins a load of the same id that is under way.
  static rt::Task<Catalog> LoadCatalogForLua(std::string catalogPath, std::string subAppId, bool async = true);
  // Returns false when the id has no catalog.
  static bool RemoveCatalog(std::string subAppId);
  static bool HasCatelog(const std::string& subAppId);
  static const rt::OrderedMap<std::string, Catalog>& GetCatalogDic();

  std::string Transform(const rt::Ref<rt::AssetLocation>& location) override;
};

}  // namespace Kestrum::Modules::Addressable
