#pragma once
#include <optional>
#include <vector>

#include "engine/core/Object.h"

// What the business server says of applets. The fields are the keys of its JSON.
namespace Kestrum::Nimbo::CocosApplets {

struct AppletUpdateFileInfoResponse {
  RT_RECORD(AppletUpdateFileInfoResponse)
  std::string fileMD5;
  std::string lang;
};
struct AppletUpdatePackageInfoResponse {
  RT_RECORD(AppletUpdatePackageInfoResponse)
  int32_t packageID = 0;
  bool isForcedUpdate = false;
  std::string packageIdent;
  bool isHidden = false;
  std::optional<AppletUpdateFileInfoResponse> packageFileInfo;
  std::optional<AppletUpdateFileInfoResponse> langFileInfo;
};
struct AppletUpdateServerResponse {
  RT_RECORD(AppletUpdateServerResponse)
  std::vector<AppletUpdatePackageInfoResponse> packageInfoList;
};

struct AppletDownloadFileBasicInfoResponse {
  RT_RECORD(AppletDownloadFileBasicInfoResponse)
  std::string fileUrl;
  std::string fileMD5;
  int64_t fileSize = 0;
};
struct AppletDownloadFileInfoResponse : AppletDownloadFileBasicInfoResponse {
  RT_RECORD(AppletDownloadFileInfoResponse)
  int32_t fileID = 0;
  int32_t verID = 0;  // becomes the manifest's version
  int32_t packageType = 0;
};
struct AppletDownloadLangFileInfoResponse : AppletDownloadFileBasicInfoResponse {
  RT_RECORD(AppletDownloadLangFileInfoResponse)
  int32_t langFileID = 0;
  std::string lang;
};
struct AppletDownloadPackageInfoResponse {
  RT_RECORD(AppletDownloadPackageInfoResponse)
  int32_t packageID = 0;
  int32_t canRetry = 0;  // above 0: a failed download may be tried again as a whole
  int32_t level = 0;     // goes back to the server with the next request
  std::string resourceTypeCode;
  int32_t cloudID = 0;
  std::optional<AppletDownloadFileInfoResponse> packageFileInfo;
  std::optional<AppletDownloadLangFileInfoResponse> langFileInfo;
};
struct AppletDownloadServerResponse {
  RT_RECORD(AppletDownloadServerResponse)
  std::optional<AppletDownloadPackageInfoResponse> fileDataInfo;
};

}  // namespace Kestrum::Nimbo::CocosApplets
