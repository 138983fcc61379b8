#pragma once
#include "services-2d/app-data/BuildInModule.h"
#include "services-2d/sub-app-launch/ISubAppServices.h"

namespace Kestrum::App {

// A sub-app whose update is downloaded into a folder of its own, where it waits until no game uses the old files.
//
// A merge puts the update and what it leaves of the copy in use into a new folder, which then takes the place of the
// old one. If it fails or is killed, the sub-app is as it was and the update goes on waiting. One that is older than
// what the app's package serves is deleted: the app has been updated meanwhile.
class CacheModule : public rt::Object {
  RT_OBJECT(CacheModule)
  using VersionInfo = IBuildInModule::VersionInfo;

  explicit CacheModule(std::string subappID = "", std::string folderName = "")
      : SubappID(std::move(subappID)), FolderName(std::move(folderName)) {}

  // Returns the folder into which the update is merged.
  std::string GetDstResourceRoot() const;
  // Returns the folder in which it waits. A folder's name that leads out of the others' throws.
  std::string GetTempResourceRoot() const;

  // Returns a record of its own: that of the copy in use, with the waiting one laid over it.
  VersionInfo GetMergeBundlesSubAppDat() const;
  // Whether a complete update with at least one part is waiting.
  bool CheckCache2UpdateVersion() const;
  // Merges such an update.
  rt::Task<> CheckCopyFromCacheAssetsAsync();
  // Merges a complete update, also one without parts. A second call joins the merge that is under way. While the
  // sub-app is being downloaded the update goes on waiting, since no game's start waits for a download.
  rt::Task<> TryCopyFromCacheAssetsFolderTask();
  // Does the same for who has the turn of the installed folder already, whatever the update's age: a server may want an
  // older version.
  rt::Task<> Merge();

  std::string SubappID;
  std::string FolderName;

 private:
  // Returns the record of the waiting update, or null unless its download is done.
  VersionInfo ReadWaiting() const;
  bool IsOutdated(const VersionInfo& update) const;
  rt::Task<> MergeUnlessTaken();
  rt::Task<> MergeNow();
  void DeleteWaiting() const;
};

}  // namespace Kestrum::App
