#pragma once
#include "services-2d/app-data/BuildInModule.h"
#include "services-2d/sub-app-launch/ISubAppServices.h"

namespace Kestrum::App {

// A sub-app whose update is downloaded into a folder of its own, where it waits until no game uses the old files.
//
// The update stays whole until its merge has ended, so a merge that fails or is killed is simply made again. Meanwhile
// the sub-app's record has no hashes for the parts that are being replaced.
class CacheModule : public rt::Object {
  RT_OBJECT(CacheModule)
  using VersionInfo = IBuildInModule::VersionInfo;

  explicit CacheModule(std::string subappID = "", std::string folderName = "")
      : SubappID(std::move(subappID)), FolderName(std::move(folderName)) {}

  // Returns the folder into which the update is merged.
  std::string GetDstResourceRoot() const;
  // Returns the folder in which it waits. A folder's name that leads out of the others' throws.
  std::string GetTempResourceRoot() const;

  // Lays the waiting record over the installed one and returns that. It is the version cache's own, so all readers see
  // the change; nothing is written.
  VersionInfo GetMergeBundlesSubAppDat() const;
  // Whether a complete update with at least one part is waiting.
  bool CheckCache2UpdateVersion() const;
  // Merges such an update.
  rt::Task<> CheckCopyFromCacheAssetsAsync();
  // Merges a complete update, also one without parts. A second call joins the merge that is under way. While the
  // sub-app is being downloaded the update goes on waiting, since no game's start waits for a download.
  rt::Task<> TryCopyFromCacheAssetsFolderTask();

  std::string SubappID;
  std::string FolderName;

 private:
  // Returns the record of the waiting update, or null unless its download is done.
  VersionInfo ReadWaiting() const;
  rt::Task<> Merge();
};

}  // namespace Kestrum::App
