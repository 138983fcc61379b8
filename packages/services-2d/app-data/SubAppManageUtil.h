#pragma once
#include "engine/files/Directory.h"
#include "engine/files/Stream.h"
#include "services-2d/sub-app-launch/SubAppVersionInfo.h"

namespace Kestrum::App {

// The folders of 2D sub-apps, and one set of file operations for the application package and the disk alike. With
// `isStreamingAssets` a path is one of the package, whole or relative to its streaming files.
class SubAppManageUtil {
 public:
  using Search = rt::Directory::Search;
  using VersionInfo = rt::Ref<::Kestrum::SubAppSys::SubAppVersionInfo>;

  static constexpr const char* OLD_SUB_APP_FOLDER_NAME = "subapp_e2d";
  static constexpr const char* SUB_APP_FOLDER_NAME = "E2dApp";
  static constexpr const char* MAIN_FOLDER_NAME = "Main";
  static constexpr const char* COMMON_FOLDER_NAME = "Common";
  static constexpr const char* FRAMEWORK_FOLDER_NAME = "E2dFramework";
  static constexpr const char* FILE_NAME_VERSION = "app.version.json";
  static constexpr const char* FILE_NAME_ENTRIES = "entries.json";
  static constexpr const char* FILE_NAME_CATALOG = "catalog_ab.json";
  static constexpr const char* APP_TEMP_FOLDER_NAME = "app_temp";
  static constexpr const char* FRAMEWORK_NAEM = "Framework";
  static constexpr const char* COMMON_NAEM = "Common";
  static constexpr const char* MAIN_NAME = "Main";

  // These two roots are empty until CheckInit.
  static inline std::string StreamingAssetDataPath;
  static inline std::string PersistantDataPath;

  // Sets the roots, and has Lua bundles read through these operations.
  static void CheckInit();
  // The roots keep their values, and nothing else is kept.
  static void ClearEverything() {}

  // Returns the folder below which archives are downloaded.
  static std::string GetDownloadPath();
  // Returns the folder below which updates wait for their merge.
  static std::string GetSubAppCachePath();
  // Returns the folder of a language's content within a sub-app, which is empty for "x2" and "x4".
  static std::string GetResFolder(const std::string& code);

  static bool IsStreamingAssetPath(const std::string& path);
  // Cuts the streaming root off a path of the package.
  static std::string NormalizePath(const std::string& path, bool isStreamingAssets);
  static bool FileExists(const std::string& path, bool isStreamingAssets);
  static bool DirectoryExists(const std::string& path, bool isStreamingAssets);
  static rt::Ref<rt::Stream> OpenRead(const std::string& path, bool isStreamingAssets);
  static std::string ReadAllText(const std::string& path, bool isStreamingAssets);
  static std::vector<uint8_t> ReadAllBytes(const std::string& path, bool isStreamingAssets);
  // Reads the rest of the stream at once, in spite of its name.
  static std::vector<uint8_t> ReadAsStringAsync(const rt::Ref<rt::Stream>& stream) { return stream->ReadToEnd(); }
  // The package's files are listed relative to its streaming root.
  static std::vector<std::string> GetFiles(const std::string& path, bool isStreamingAssets,
                                           const std::string& searchPattern = "*",
                                           Search searchOption = Search::TopOnly);
  // Lists whole paths. The package knows only of directories that hold files themselves.
  static std::vector<std::string> GetDirectories(const std::string& path, const std::string& searchPattern,
                                                 Search searchOption, bool isStreamingAssets);
  // Returns local seconds since 1970, and 0 for a file of the package.
  static uint32_t GetLastWriteTime(const std::string& path, bool isStreamingAssets);

  // Whether the folder holds a sub-app: its entry file and its catalog.
  static bool IsValid(const std::string& folder, bool isStreamingAssets);
  static bool IsValidVersion(const std::string& folder, bool isStreamingAssets);
  // Returns "{}" for a folder that is not valid.
  static std::string LoadEntry(const std::string& folder, bool isStreamingAssets);
  // Returns "0.0.0" for a folder that is not valid or has no record.
  static std::string LoadVersion(const std::string& folder, bool isStreamingAssets);
  // Reads the record past the cache. It is empty for a folder that is not valid or has none; a damaged one throws.
  static VersionInfo LoadSubAppVersionInfo(const std::string& folder, bool isStreamingAssets,
                                           bool defaultIsBuildInModule = false);
  // Returns the cache's record, which all readers share and none changes, or null when there is none. A damaged one
  // throws.
  static VersionInfo ReadData(const std::string& resRoot);
  // Does the same, but a damaged record is logged and counts as none.
  static VersionInfo TryReadData(const std::string& resRoot);
  // Makes the folder and replaces its record in one step.
  static void SaveData(const std::string& resRoot, const VersionInfo& data);
};

}  // namespace Kestrum::App
