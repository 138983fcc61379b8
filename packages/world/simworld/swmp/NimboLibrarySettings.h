#pragma once
#include <map>

#include "services/zqv/res/Res.h"
#include "sub-apps/sub-app-system/registry/SubAppManagementData.h"
#include "world/simworld/swmp/LibrarySettings.h"

namespace Kestrum::Nimbo::SimWorld::SWMP {

// The groups of a sub-app, as its "swmp-manifest.json" lists them.
struct NimboLibraryManifest {
  RT_RECORD(NimboLibraryManifest)
  std::vector<std::string> groups;
};

}  // namespace Kestrum::Nimbo::SimWorld::SWMP

namespace Kestrum::Nimbo::SimWorld::Nimbo {

// The data packs of a sub-app. There are three kinds of groups:
//
//   group         authored below Assets/Hotfix/Addressable/   is the sub-app's file
//   _Default      _Default/_Com/SimWorld/lib.swmpa            _com/simworld/lib.swmpa
//   en            en/_Com/SimWorld/lib.swmpa                  $_com/simworld/lib.swmpa
//   en/Park.seg   en/Park.seg/SimWorld/lib.swmpa              $park.seg/simworld/lib.swmpa
//
// The "$" stands for the current language.
class NimboLibrarySettings : public rt::Object, public SWMP::ILibrarySettings {
  RT_OBJECT(NimboLibrarySettings)
  static constexpr const char* MANIFEST_PATH = "swmp-manifest.json";
  static constexpr std::string_view ASSET_BASE_PATH = "Assets/Hotfix/Addressable/";
  static constexpr std::string_view MIDDLE_FOLDER = "SimWorld/";
  static constexpr std::string_view DEFAULT_MIDDLE_FOLDER = "_Com/SimWorld/";
  static constexpr std::string_view DEFAULT_GROUP_ID = "_Default";

  // Without a sub-app there are no files of a running game.
  NimboLibrarySettings() = default;
  explicit NimboLibrarySettings(const std::string& subAppId);

  const rt::Ref<ZQV::Res::IResourceManager>& GetResourceManager() const { return _resourceManager; }
  std::string GetGroupId(std::string_view key) override;
  // IndexOutOfRangeException for a path that is too short to lie below the base folder.
  std::string ExtractGroupId(std::string_view assetPath) override;
  std::string GetGroupFileName(std::string_view groupId, bool isPlaying, std::string_view customBasePath) override;

  // These copy the archives of all groups in the manifest out of the package, so that the first access is quick.
  void PrewarmLibraries();
  rt::Task<> PrewarmLibrariesAsync(rt::CancelToken token = {});

 private:
  bool CanPrewarm() const;

  rt::Ref<ZQV::Res::IResourceManager> _resourceManager;
  rt::Ref<SubAppSys::SubAppManagementData> _sd;
  std::optional<SWMP::NimboLibraryManifest> _manifest;
  std::map<std::string, std::string, std::less<>> _filePathCache;  // by group, of the running game
};

}  // namespace Kestrum::Nimbo::SimWorld::Nimbo
