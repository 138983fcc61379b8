#pragma once
#include "sub-apps/server-data/BundleSubAppDataModel.h"

namespace App::Main {

// Describes a sub-app by its folder on the resource server alone, where every published version lies.
class SubAppResServerDataService {
 public:
  // A build for others sets it before start-up.
  static inline std::string BaseUrl = "https://res.kestrum.example/3D/nimbo-projs/";

  // Whether segments come from there; remembered.
  static bool GetDownloadSegmentFromResServer();
  static void SetDownloadSegmentFromResServer(bool value);

  // The sub-app's folder: of the installed version, or for a main app of the installed branch.
  static std::optional<std::string> GetRequestUrl(const std::string& appId);
  static std::string GetRequestUrl(const std::string& appId, const std::string& versionOrBranch);
  static std::optional<std::string> LoadVersion(const std::string& appId);
  static std::optional<std::string> LoadBranch(const std::string& appId);
  static std::vector<std::string> GetLanguages();

  // Returns the resource server's description of the sub-app, loading it at the first call. Returns null when the
  // sub-app cannot be described, and to other callers while that first load is going on.
  static rt::Task<rt::Ref<SubAppModel>> LoadDataAsync(std::string appId, rt::CancelToken token = {});
};

}  // namespace App::Main
