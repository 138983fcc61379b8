#pragma once
#include <string>
#include <vector>

#include "sub-apps/sub-app-system/registry/ISubAppInstallUpdateChecker.h"

namespace App::Main {

// The segments that a sub-app's launch options name as belonging to its base content.
class SegmentsDownloadUtil {
 public:
  using SegmentsDownloadPolicy = ::Kestrum::Nimbo::SubAppSys::SegmentsDownloadPolicy;

  static constexpr const char* TAG_SPECIAL_SEGMENTS = "额外片段";  // of sub-apps that have such segments
  static constexpr const char* OPTION_KEY_MINIMAL = "subAppBaseSegments";
  static constexpr const char* OPTION_KEY_OPTIONAL = "otherBaseSegments";

  static std::vector<std::string> GetPolicySegments(const std::string& id, SegmentsDownloadPolicy policy) {
    return GetPolicySegmentsComplex(id, policy, true);
  }
  // Returns the names of the segments that the policy asks for. With `checkInstall` there are none for a sub-app that
  // is not installed.
  static std::vector<std::string> GetPolicySegmentsComplex(const std::string& id, SegmentsDownloadPolicy policy,
                                                           bool checkInstall);
};

}  // namespace App::Main
