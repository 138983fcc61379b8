/*
 * Reads the project and module names from the 2D settings and turns asset paths into bundle names
 * and file locations. The location functions put a path below the AssetBundles folder, in the
 * persistent data or in the package, and the persistent file goes first where both could serve.
 * Nothing is stored here, so the results follow the settings and the disk at the time of the call.
 */
#include "services-2d/assets/AddressableConfig.h"

#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "services-2d/app-data/AppConfig.h"

namespace Kestrum::Modules::Addressable {

std::optional<std::string> AddressableConfig::GetProjectTarget() {
  return App::AppConfig::GetApp()->GetString("project_name");
}

std::optional<std::string> AddressableConfig::GetModuleTarget() {
  return App::AppConfig::GetApp()->GetString("moduleName");
}

std::string AssetBundleUtility::FormatKey(const std::vector<std::string>& keys) { return rt::Join(",", keys); }

std::optional<std::string> AssetBundleUtility::GetPlatformName(rt::Platform platform) {
  if (platform == rt::Platform::Android) return "Android";
  if (platform == rt::Platform::IPhone) return "IOS";
  rt::LogError("Error platform!!!");
  return {};
}

std::string AssetBundleUtility::GetStreamingAssetsDataPath(const std::string& path) {
  return rt::Path::Combine(rt::AppFolders::GetStreamingAssets(), AddressableConfig::AssetBundlesFolderName, path);
}

std::string AssetBundleUtility::GetPersistentDataPath(const std::string& path) {
  return rt::Path::Combine(rt::AppFolders::GetPersistentData(), AddressableConfig::AssetBundlesFolderName, path);
}

bool AssetBundleUtility::CheckPersistentFileExsits(const std::string& path) {
  return rt::File::Exists(GetPersistentDataPath(path));
}

std::string AssetBundleUtility::GetAssetBundleFileUrl(const std::string& path) {
  return CheckPersistentFileExsits(path) ? GetPersistentFilePath(path) : GetStreamingAssetsFilePath(path);
}

std::string AssetBundleUtility::AssetsPathToPackagePath(const std::string& path) {
  // Cuts the root including its slash: "Assets/AssetsPackage/ui/a.png" becomes "ui/a.png".
  if (IsPackagePath(path)) return path.substr(kPackageRoot.size());
  rt::LogError("Asset path is not a package path!");
  return path;
}

std::optional<std::string> AssetBundleUtility::AssetBundlePathToAssetBundleName(const std::string& path) {
  if (path.empty()) return {};
  const std::string name = path.starts_with("Assets/") ? AssetsPathToPackagePath(path) : path;
  // The suffix is added after the dots are replaced, or its own dot would turn into an underscore.
  // "UI/Big Map.v2.png" becomes "ui/bigmap_v2_png.assetbundle".
  return rt::ToLower(rt::Replace(rt::Replace(name, " ", ""), ".", "_") + AddressableConfig::AssetBundleSuffix);
}

}  // namespace Kestrum::Modules::Addressable
