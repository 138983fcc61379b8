#pragma once
#include "engine/assets/AssetBundle.h"
#include "engine/tasks/Task.h"

namespace Kestrum::Framework::Luas {

// Reads all scripts of a bundle into a group of LuaScriptManager, from which the bundle can then be closed. An asset
// map is a text asset in the same bundle that lists the scripts, a path on each line.
//
//   co_await LuaScriptLoaderUtility::CacheLuaByAssetsMap(mapKey, mapKey);
//
// A key that nobody knows caches nothing. What goes wrong is logged, and the scripts read until then stay.
class LuaScriptLoaderUtility {
 public:
  static constexpr int TaskNum = 10;  // so many scripts are loaded at once

  // The scripts that an asset map's text lists.
  static std::vector<std::string> ListScripts(std::string_view map);
  // One script after the other. A script that the bundle lacks ends it.
  static rt::Task<> CacheLuaByAssetsMap(std::string assetsMapKey, std::string groupId);
  // Several at once. A script that the bundle lacks is passed over.
  static rt::Task<> CacheLuaByAssetsMapAsync(std::string assetsMapKey, std::string groupId);
  static rt::Task<> LoadLuaScriptAsync(rt::Ref<rt::AssetBundle> assetBundle, std::string lua, bool isModule,
                                       std::string groupId);
  // Every text asset of the bundle's file, without a map and without a word about errors.
  static rt::Task<> CacheLuaByBundlePath(std::string assetBundlePath, bool isModule, std::string groupId);
};

}  // namespace Kestrum::Framework::Luas
