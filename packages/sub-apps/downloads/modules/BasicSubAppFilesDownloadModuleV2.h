#pragma once
#include "engine/files/Archive.h"
#include "engine/unpacking/ArchiveUnpacker.h"
#include "sub-apps/downloads/modules/DownloadModulePool.h"
#include "sub-apps/downloads/modules/ISubAppDownloadModule.h"
#include "sub-apps/server-data/ResourceModel.h"

namespace App::Main {

// An archive that was downloaded.
struct KeyFilePair {
  std::string key;  // "_default_" for one without a key
  rt::Ref<DownloadModulePool::DownloadInfo> inf;
  std::string hash;
};

// One that is about to be unpacked.
struct OpenedArchive {
  KeyFilePair file;
  rt::Ref<rt::Archive> archive;
};

// The course of a download module: it lists the archives, downloads each from the first server that has it, unpacks
// them into a folder and records that. What a sub-app is, classes above know.
class BasicSubAppFilesDownloadModuleV2 : public rt::Object, public ISubAppDownloadModule {
  RT_OBJECT(BasicSubAppFilesDownloadModuleV2)
  int32_t GetFileDownloaded() const override { return _fileDownloaded; }
  int64_t GetSizeTotal() const override { return _sizeTotal; }
  bool GetNoServerData() const override { return _noServerData; }
  std::string GetStage() const override { return _stage; }
  void AddAnalyticsInfo(AnalyticsInfo&) const override {}
  rt::Task<> StartDownload(rt::CancelToken token, Progress progress) override;

  virtual const std::string& GetSubAppId() const = 0;
  // Returns the folder into which archives are unpacked.
  virtual const std::string& GetTargetDirectory() const = 0;

 protected:
  virtual std::string GetDownloadTempDirectory() const = 0;
  // Downloads count for 80 %, unpacking for the rest.
  virtual float GetProgress() const;
  virtual rt::Task<Resources> GetDownloadFiles(rt::CancelToken token) = 0;
  // Returns true when the server's data does not offer the files that this module needs.
  virtual rt::Task<bool> CheckNoServerData(rt::CancelToken token) = 0;
  virtual rt::Task<> DownloadFile(rt::Ref<KeyResourceModel> file, Progress progress, rt::CancelToken token);
  // Returns the size that the server has to keep to, or 0 when it is not known.
  virtual int64_t GetListedSize(const KeyResourceModel& file) const { return file.FileSize; }
  // Gives the error, if any. `isLast` tells that no other server is left to ask.
  virtual rt::Task<std::exception_ptr> DownloadUrl(std::string url, std::string saveFolder,
                                                   rt::Ref<KeyResourceModel> file, bool isLast, Progress progress,
                                                   rt::CancelToken token);
  virtual rt::Task<> UnzipFile(rt::Ref<rt::Archive> archive, KeyFilePair file, std::string targetDir, Progress progress,
                               rt::CancelToken token);
  // Throws when the archives must not or cannot be unpacked. It runs before anything on disk changes.
  virtual rt::Task<> CheckArchives(std::vector<OpenedArchive> archives, rt::CancelToken token);
  // This archive has been unpacked into the same folder by another module, or under another key.
  virtual void OnUnzippedElsewhere(const KeyFilePair&) {}
  // Whether what another module has unpacked from this archive is still there.
  virtual bool IsStillUnpacked(const KeyFilePair&) const { return true; }
  // Unpacks the archives into the folder, one after another, and records them. One that was handled by another module
  // is null. `files` are all that were asked for: several may have come with one archive.
  virtual rt::Task<> UnpackAll(std::vector<OpenedArchive> archives, Resources files, Progress progress,
                               rt::CancelToken token);
  // Before the first archive is unpacked so, and after the last.
  virtual rt::Task<> RemoveIntegrityFiles(rt::CancelToken token) = 0;
  virtual rt::Task<> WriteIntegrityFiles(rt::CancelToken token) = 0;
  virtual void SaveCacheInfo() = 0;
  // However the unpacking ended.
  virtual void OnEndUnzip() {}

  const std::vector<KeyFilePair>& GetDownloadedFiles() const { return _downloadedFiles; }
  rt::Task<> WaitUntilNobodyUnpacks(rt::CancelToken token) const;
  // Deletes what earlier downloads for this sub-app have left in the temporary folder, except of these archives.
  void DeleteTemporaryFiles(const Resources& kept) const;
  // Unpacks one archive into a folder, and counts it for the progress.
  rt::Task<> UnpackTo(std::string folder, OpenedArchive opened, Progress progress, rt::CancelToken token);

  std::vector<rt::UnzippedFileInfo> _unzippedFileNames;  // from the latest archive

 private:
  class Unpacking;
  rt::Task<> DownloadAndUnpack(Resources files, Progress progress, rt::CancelToken token);
  // Gives no archive for a file that another module has unpacked already.
  rt::Task<OpenedArchive> Open(KeyFilePair file) const;
  void BeginArchive(const OpenedArchive& opened);
  rt::Task<> UnpackDownloaded(OpenedArchive opened, Progress progress, rt::CancelToken token);
  // Parts with the same hash as an archive that was unpacked have come with it.
  void RecordDuplicates(const KeyFilePair& unpacked, const Resources& files);
  static void TryChangeDownloadStartIndex(const std::exception_ptr& error);

  // The server that the next archive is asked of first. It moves on when one fails.
  static inline int32_t downloadStartIndex = 0;

  // These two count the files of the archive that is being unpacked.
  int32_t _unzipFilesTotal = 0;
  int32_t _unzippedFiles = 0;
  int32_t _unzipIndex = 0;  // archives that are done with
  int64_t _sizeTotal = 0;
  float _downloadedSize = 0;
  float _curDownSize = 0;
  std::string _stage;
  std::vector<KeyFilePair> _downloadedFiles;
  int32_t _fileDownloaded = 0;
  bool _noServerData = false;
};

}  // namespace App::Main
