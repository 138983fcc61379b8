#pragma once
#include "sub-apps/downloads/modules/BasicSubAppFilesDownloadModuleV2.h"
#include "sub-apps/downloads/modules/InstallPlan.h"
#include "sub-apps/server-data/BundleSubAppDataModel.h"
#include "sub-apps/sub-app-system/registry/FolderChange.h"

namespace App::Main {

// Unpacks into a sub-app's folder, under its mark, and records the hash of each archive that has arrived whole. The
// record on disk is the one that counts: the sub-app may be read anew at any time, and other modules write there too.
class SubAppFilesDownloadModuleCommon : public BasicSubAppFilesDownloadModuleV2 {
  RT_OBJECT(SubAppFilesDownloadModuleCommon)
  const std::string& GetSubAppId() const override { return _subAppId; }
  const std::string& GetLanguage() const { return _lang; }
  const std::string& GetTargetDirectory() const override { return _targetDir; }
  rt::Task<> StartDownload(rt::CancelToken token, Progress progress) override;
  rt::Task<bool> CheckDelivered(rt::CancelToken token) override;

 protected:
  using FileHashes = ::Kestrum::Nimbo::SubAppSys::SubAppManagementData::FileHashes;

  // Without a language it is the device's.
  SubAppFilesDownloadModuleCommon(std::string appId, std::string lang);

  std::string GetDownloadTempDirectory() const override;
  rt::Task<> UnzipFile(rt::Ref<rt::Archive> archive, KeyFilePair file, std::string targetDir, Progress progress,
                       rt::CancelToken token) override;
  rt::Task<> CheckArchives(std::vector<OpenedArchive> archives, rt::CancelToken token) override;
  bool IsStillUnpacked(const KeyFilePair& file) const override;
  void OnUnzippedElsewhere(const KeyFilePair& file) override { SaveIntegrityForKey(file); }
  rt::Task<> RemoveIntegrityFiles(rt::CancelToken token) override;
  rt::Task<> WriteIntegrityFiles(rt::CancelToken token) override;
  void SaveCacheInfo() override;
  void OnEndUnzip() override { _change.reset(); }

  virtual void RemoveIntegrityForKey(const KeyFilePair& file);
  virtual void SaveIntegrityForKey(const KeyFilePair& file);
  // The mark of the folder that an archive changes: a segment's own, or the sub-app's.
  virtual void CreateUnsafeMark(const KeyFilePair& file);
  virtual void RemoveUnsafeMark(const KeyFilePair& file);

  // Whether the business server vouches for the archive's hash. No other archive may bring code.
  virtual bool IsVouchedFor(const KeyFilePair& file) const { return !file.hash.empty(); }
  // Answers CheckDelivered, once nobody unpacks any more. What the server offers by now does not count.
  virtual bool IsDelivered() const = 0;
  // Throws when files of the latest archive are missing, or of another length than in it.
  rt::Task<> CheckUnpackedFiles() const;

  FileHashes ReadRecord() const;
  void WriteRecord(FileHashes hashes);
  rt::Task<> WaitForOthers(rt::CancelToken token);
  // What the server says about the sub-app. It may come after this module was made.
  const rt::Ref<SubAppModel>& FindModel();

  const std::string _subAppId;
  const std::string _lang;
  Data _managementData;
  rt::Ref<SubAppModel> _subAppModel;
  std::string _targetDir;

 private:
  std::unique_ptr<::Kestrum::Nimbo::SubAppSys::FolderChange> _change;  // while this module holds a mark
};

}  // namespace App::Main
