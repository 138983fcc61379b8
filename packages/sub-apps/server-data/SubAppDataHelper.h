#pragma once
#include "sub-apps/server-data/BundleSubAppDataModel.h"

namespace App::Main {

// Where the data about sub-apps comes from and is kept, and what the server is told about this app.
class SubAppDataHelper {
 public:
  static constexpr const char* SERVER_DATA_FILE_NAME = "server.dat";
  static constexpr const char* CACHE_FILE_NAME = "download_cache.dat";

  // The servers' names in the maker's domain. A build for others sets these before start-up.
  static inline std::string TestHost = "matrix-test";
  static inline std::string ProductionHost = "matrix";
  // The host app as the server knows it.
  static inline std::string HostAppId = "com.kestrum.vosset.union";

  static void Init();
  static rt::Ref<ZQV::ILogger> GetLogger();
  // Returns the server's URL, with "/" at its end.
  static std::string GetServerUrl();
  static std::string GetAppId();
  static void SetCustomAppId(std::string appId);
  static const std::string& GetServerSubAppId(const std::string& appId) { return appId; }

  // The content's fidelity: "X2" for slow devices, else "X4".
  static void ForceUseX2();
  static void ForceUseX4();
  static bool IsSD();
  // A forced one is in upper case always.
  static std::string GetFidelityString(bool upperCase);

  static std::string GetPlatform();
  static bool MatchSectionName(std::string_view key, std::string_view sectionType, std::string_view sectionName);

  struct LoadedData {
    rt::Ref<BundleSubAppDataModel> model;  // none when there is nothing to read
    bool isPreset = false;                 // it came with the app
  };
  static LoadedData LoadServerData();
  static void SaveServerData(const rt::Ref<BundleSubAppDataModel>& model);
  // The file that SaveServerData writes, or another one.
  static void DeleteServerData(const std::string& path = {});

  static void ClearEverything();
};

}  // namespace App::Main
