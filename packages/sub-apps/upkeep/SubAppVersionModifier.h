#pragma once
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace App::Main {

// Lets a tester rewrite the main sub-app's version, so that the app behaves as with another after its next start.
class SubAppVersionModifier {
 public:
  // Adds a field and a button to the debug panel when cheats are on.
  static void Init();
  // A toast tells the outcome.
  static void DoModify(const std::string& version);
  static void ShowToast(const std::string& message);
};

// A few facts of the sub-app system for code outside it.
class SubAppManageUtil {
  using SubAppManUtil = ::Kestrum::Nimbo::SubAppSys::SubAppManUtil;

 public:
  static const std::string& GetPersistantDataPath() { return SubAppManUtil::GetPersistantDataPath(); }
  static const std::string& GetStreamingAssetDataPath() { return SubAppManUtil::GetStreamingAssetDataPath(); }
  static int32_t GetCurrentSubAppJitFlags() { return SubAppManUtil::GetCurrentSubAppJitFlags(); }
  static std::string GetVideoRootPath(const std::string& /*appId*/, const std::string& /*language*/) {
    throw rt::NotSupportedException();
  }
};

}  // namespace App::Main
