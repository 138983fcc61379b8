#pragma once
#include "foundation/ksjson/KSJsonObject.h"
#include "games-2d/framework/Global.h"
#include "services-2d/assets/CatalogKit.h"

namespace Kestrum::Framework::Launcher {

// What a 2D game needs of the assets and scripts before its first scene. The options are those of the sub-app's entry:
//
//   {"Modules": ["Cards"], "Common": true, "AssetsMaps": ["map"], "DirtyAssetsMaps": ["group"]}
//
// names the shared modules whose catalogs it needs, whether "Common" is one, the lists of scripts that are read ahead,
// and the groups of scripts that stay.
class ResLoaderHelper {
 public:
  using Texts = std::vector<std::string>;
  using Json = rt::Ref<Brio::KSJsonObject>;
  using CatalogLoaderInfo = Modules::Addressable::CatalogLoaderInfo;
  using CatalogLoaderInfos = std::vector<CatalogLoaderInfo>;

  static inline rt::Ref<rt::LuaEnvironment> LuaEnv;

  // Ends the environment of the game before.
  static rt::Task<> DisposeLuaEnv();
  static rt::Task<> CrateLuaEnv();
  // Boots the scripts in a new environment.
  static void LoadLuaEnv();

  // Loads the sub-app's own catalog, and those of the shared modules that it wants and that are not there. Modules that
  // only the game before wanted go. Updated modules are loaded anew.
  static rt::Task<> LoadCatalogs(Json options, CatalogLoaderInfo catalogLoaderInfo, Texts updatedModules);
  static void UpdateLuaGroupInfo(const Json& options);
  static rt::Task<> LoadAssetMaps(Json options);
  static rt::Task<> CacheLuaByAssetsMaps(Texts keys);

  // Returns none for a module without a catalog, which is logged.
  static std::optional<CatalogLoaderInfo> GetCatalogPath(const std::string& id);
  // Loads them side by side.
  static rt::Task<> LoadCatalogAsync(CatalogLoaderInfos infos);
  // Loads one after the other. Here each path is that of the catalog itself.
  static rt::Task<> LoadCatalog(CatalogLoaderInfos infos);
  // These two load the catalogs of modules, side by side and one after the other.
  static rt::Task<> LoadCatalogsAsync(Texts ids);
  static rt::Task<> LoadCatalogs(Texts ids);
  static void PrintArray(const std::string& title, const Texts& texts);

 private:
  static rt::Task<> LoadCatalog(std::string id);
};

}  // namespace Kestrum::Framework::Launcher
