#pragma once
#include "sub-apps/downloads/modules/SubAppFilesDownloadModuleCommon.h"
#include "sub-apps/sub-app-system/registry/PreparedUpdate.h"

namespace App::Main {

// Fetches what a sub-app cannot do without: its base content, its code and one language, with all segments if wanted.
//
// Whatever can be fetched and checked comes before the first file is replaced. What changes an installed sub-app is
// also unpacked before: an update that is interrupted costs nothing. Where there is no room for that, and for a new
// sub-app, the archives are unpacked in place. From the first one on the record calls the sub-app unfinished, until the
// last step puts the hash of the base content there. A further language leaves it playable.
class SubAppMainPartDownloader : public SubAppFilesDownloadModuleCommon {
  RT_OBJECT(SubAppMainPartDownloader)
  SubAppMainPartDownloader(std::string appId, bool includeAllSegments, std::string lang)
      : SubAppFilesDownloadModuleCommon(std::move(appId), std::move(lang)), IncludeAllSegments(includeAllSegments) {}

  const bool IncludeAllSegments;

  std::string GetName() const override { return "MainPart"; }
  float GetTotalProgressShare() const override { return 0.7f; }
  bool CheckPlayable(const Data& data) const override;

 protected:
  rt::Task<bool> CheckNoServerData(rt::CancelToken token) override;
  rt::Task<Resources> GetDownloadFiles(rt::CancelToken token) override;
  rt::Task<> CheckArchives(std::vector<OpenedArchive> archives, rt::CancelToken token) override;
  rt::Task<bool> UnpackBeside(std::vector<OpenedArchive> archives, Resources files, Progress progress,
                              rt::CancelToken token) override;
  rt::Task<> RemoveIntegrityFiles(rt::CancelToken token) override;
  rt::Task<> UnzipFile(rt::Ref<rt::Archive> archive, KeyFilePair file, std::string targetDir, Progress progress,
                       rt::CancelToken token) override;
  void RemoveIntegrityForKey(const KeyFilePair& file) override;
  void SaveIntegrityForKey(const KeyFilePair& file) override;
  rt::Task<> WriteIntegrityFiles(rt::CancelToken token) override;
  void SaveCacheInfo() override;
  bool IsDelivered() const override;

  // Puts the structure file that was fetched into the folder.
  void SaveStructFile(const std::string& folder) const;

 private:
  using PreparedUpdate = ::Kestrum::Nimbo::SubAppSys::PreparedUpdate;
  bool HasRoomBeside(const std::vector<OpenedArchive>& archives) const;
  rt::Task<> Prepare(rt::Ref<PreparedUpdate> update, std::vector<OpenedArchive> archives, Progress progress,
                     rt::CancelToken token);
  // What the update changes in the record.
  FileHashes GetChanges(const PreparedUpdate& update, const Resources& files) const;
  void RefreshPackaged();
  rt::Task<> DownloadStructFile(rt::CancelToken token);
  // Whether the installed structure will do for the archives that came, or one of them brings another.
  bool CanDoWithoutStructFile(const std::vector<OpenedArchive>& archives) const;
  void MarkUnfinished();
  // Whether somebody has deleted the sub-app, and its record with it, since it was marked.
  bool WasDeleted() const;
  // Takes out what belongs to another version than the structure file in that folder.
  void ForgetOutdatedLanguages(FileHashes& hashes, const std::string& structureFolder) const;

  std::string _structText;  // empty when the server has none
  bool _isBetweenVersions = false;
  std::string _baseHash;  // of the base content on disk, while the record must not name it
};

}  // namespace App::Main
