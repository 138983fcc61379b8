#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/device/Application.h"

namespace Kestrum::Modules::Addressable {

// The fixed names of the 2D games' assets.
class AddressableConfig {
 public:
  static constexpr const char* AssetBundlesFolderName = "AssetBundles";
  static constexpr const char* AssetBundleSuffix = ".assetbundle";
  static constexpr const char* AssetsFolderName = "AssetsPackage";
  static constexpr const char* AssetsPathMapFileName = "AssetsMap.bytes";
  static constexpr const char* FrameWorkTarget = "Framework";
  static constexpr const char* CommonTarget = "Common";
  static constexpr const char* ReleaseProfileName = "E2D_Release";
  static constexpr const char* CatalogFileName = "catalog_ab.json";
  static constexpr bool isModPacked = true;

  // These two come from the 2D configuration.
  static std::optional<std::string> GetProjectTarget();
  static std::optional<std::string> GetModuleTarget();
};

// The key of several assets, and the paths of a folder "AssetBundles" in the package and in the persistent data.
class AssetBundleUtility {
 public:
  static std::string FormatKey(const std::vector<std::string>& keys);
  // Logs an error and returns none for a platform that has no bundles of its own.
  static std::optional<std::string> GetPlatformName(rt::Platform platform);

  static std::string GetStreamingAssetsDataPath(const std::string& path = "");
  static std::string GetStreamingAssetsFilePath(const std::string& path = "") {
    return GetStreamingAssetsDataPath(path);
  }
  static std::string GetPersistentDataPath(const std::string& path = "");
  static std::string GetPersistentFilePath(const std::string& path = "") {
    return "file://" + GetPersistentDataPath(path);
  }
  static bool CheckPersistentFileExsits(const std::string& path);
  // Returns the address of the persistent file, or that of the package's when there is none.
  static std::string GetAssetBundleFileUrl(const std::string& path);

  static bool IsPackagePath(const std::string& path) { return path.starts_with(kPackageRoot); }
  static std::string PackagePathToAssetsPath(const std::string& path) { return std::string(kPackageRoot) + path; }
  // A path outside the package's root is logged and stays as it is.
  static std::string AssetsPathToPackagePath(const std::string& path);
  // Makes "ui/mainview_prefab.assetbundle" of "UI/Main View.prefab", and none of an empty path.
  static std::optional<std::string> AssetBundlePathToAssetBundleName(const std::string& path);

 private:
  static constexpr std::string_view kPackageRoot = "Assets/AssetsPackage/";
};

}  // namespace Kestrum::Modules::Addressable
