#pragma once
#include "sub-apps/downloads/modules/SubAppFilesDownloadModuleCommon.h"
#include "sub-apps/sub-app-system/registry/PreparedUpdate.h"

namespace App::Main {

// Fetches what a sub-app cannot do without: its base content, its code and one language, with all segments if wanted.
//
// All is fetched, checked and unpacked before the first file is replaced: an update that is interrupted costs nothing.
// Only where there is no room for two versions are the archives unpacked in place. Until the last one is there, the
// record calls each part unfinished that one of them has begun to replace.
class SubAppMainPartDownloader : public SubAppFilesDownloadModuleCommon {
  RT_OBJECT(SubAppMainPartDownloader)
  SubAppMainPartDownloader(std::string appId, bool includeAllSegments, std::string lang)
      : SubAppFilesDownloadModuleCommon(std::move(appId), std::move(lang)), IncludeAllSegments(includeAllSegments) {}

  const bool IncludeAllSegments;

  std::string GetName() const override { return "MainPart"; }
  float GetTotalProgressShare() const override { return 0.7f; }

 protected:
  rt::Task<bool> CheckNoServerData(rt::CancelToken token) override;
  rt::Task<Resources> GetDownloadFiles(rt::CancelToken token) override;
  rt::Task<> CheckArchives(std::vector<OpenedArchive> archives, rt::CancelToken token) override;
  rt::Task<> UnpackAll(std::vector<OpenedArchive> archives, Resources files, Progress progress,
                       rt::CancelToken token) override;
  void SaveCacheInfo() override;
  bool IsDelivered() const override;

  // Puts the structure file that was fetched into the folder.
  void SaveStructFile(const std::string& folder) const;

 private:
  using PreparedUpdate = ::Kestrum::Nimbo::SubAppSys::PreparedUpdate;
  rt::Task<> Replace(std::vector<OpenedArchive> archives, Resources files, Progress progress, rt::CancelToken token);
  rt::Task<> Prepare(rt::Ref<PreparedUpdate> update, std::vector<OpenedArchive> archives, Progress progress,
                     rt::CancelToken token);
  rt::Task<> UnpackInPlace(OpenedArchive opened, Progress progress, rt::CancelToken token);
  InstallPlan::Situation GetSituation(FileHashes record, InstallPlan::Structure next) const;
  rt::Task<> DownloadStructFile(rt::CancelToken token);
  // Whether the installed structure will do for the archives that came, or one of them brings another.
  bool CanDoWithoutStructFile(const std::vector<OpenedArchive>& archives) const;
  // Whether it is a new version of what a child plays, and takes its place at the next start.
  bool MustWait() const;
  void MarkUnfinished(const std::string& key);

  std::string _structText;  // empty when the server has none
};

}  // namespace App::Main
