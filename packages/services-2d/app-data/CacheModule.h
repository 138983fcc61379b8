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

  // Takes the built-in module that is registered for the id now, if any.
  explicit CacheModule(std::string subappID = "", std::string folderName = "");

  std::string GetDstResourceRoot() const { return ResourceRootFromPersistantData(); }
  std::string GetTempResourceRoot() const { return ResourceRootFromTemporaryCachePath(); }
  // For these two an empty name stands for its own folder. One that leads out of the root throws.
  std::string ResourceRootFromPersistantData(const std::string& folderName = "") const;
  std::string ResourceRootFromTemporaryCachePath(const std::string& folderName = "") const;

  // Lays the waiting record over the installed one and returns that. It is the version cache's own, so all readers see
  // the change; nothing is written.
  VersionInfo GetMergeBundlesSubAppDat() const;
  // Whether a complete update with at least one part is waiting.
  bool CheckCache2UpdateVersion() const;
  // Merges such an update.
  rt::Task<> CheckCopyFromCacheAssetsAsync();
  // Merges a complete update, also one without parts. A second call joins the merge that is under way.
  rt::Task<> TryCopyFromCacheAssetsFolderTask();
  // Gives the waiting folder to a download. The task ends when a merge that is under way has ended. Until the download
  // is done no other merge begins: the update simply goes on waiting.
  rt::Task<> ReserveFor(rt::Ref<SubAppSys::ISubAppDownloadDetail> download);

  std::string SubappID;
  std::string FolderName;

 private:
  std::string GetFolderBelow(const std::string& root, const std::string& folderName) const;
  // Returns the record of the waiting update, or null unless its download is done.
  VersionInfo ReadWaiting() const;
  rt::Task<> Merge();

  const rt::Ref<BuildInModule> _buildInModule;
};

}  // namespace Kestrum::App
