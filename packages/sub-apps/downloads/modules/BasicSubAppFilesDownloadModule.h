#pragma once
#include "engine/files/Archive.h"
#include "services/zqv/dl/DL.h"
#include "sub-apps/downloads/modules/ISubAppDownloadModule.h"
#include "sub-apps/server-data/ResourceModel.h"

namespace App::Main {

// The older course of a download module, for games that bring a module of their own. It works alone: nobody shares its
// downloads, and nobody keeps others from unpacking into the same folder. New modules derive from
// BasicSubAppFilesDownloadModuleV2.
class BasicSubAppFilesDownloadModule : public rt::Object, public ISubAppDownloadModule {
  RT_OBJECT(BasicSubAppFilesDownloadModule)
  // An archive that was downloaded.
  struct KeyFilePair {
    std::string key;  // "_default_" for one without a key
    std::string file;
    std::string hash;
  };
  using KeyFilePairs = std::vector<KeyFilePair>;

  int32_t GetFileDownloaded() const override { return _fileDownloaded; }
  int64_t GetSizeTotal() const override { return _sizeTotal; }
  bool GetNoServerData() const override { return false; }
  std::string GetStage() const override { return _stage; }
  rt::Task<> StartDownload(rt::CancelToken token, Progress progress) override;
  virtual void Dispose() {}
  void AddAnalyticsInfo(AnalyticsInfo&) const override {}

  // Returns the folder into which archives are unpacked.
  virtual const std::string& GetTargetDirectory() const = 0;

 protected:
  virtual std::string GetDownloadTempDirectory() const = 0;
  // Downloads count for 80 %, unpacking for the rest.
  virtual float GetProgress() const;
  virtual rt::Task<Resources> GetDownloadFiles(rt::CancelToken token) = 0;
  // These give what was downloaded, or nothing for a file without an address.
  virtual rt::Task<KeyFilePairs> DownloadFile(rt::Ref<KeyResourceModel> file, Progress progress, rt::CancelToken token);
  // Gives the error, if any. A cancel and a lost network throw.
  virtual rt::Task<std::exception_ptr> DownloadUrl(std::string url, std::string destination,
                                                   rt::Ref<KeyResourceModel> file, Progress progress,
                                                   rt::CancelToken token);
  virtual rt::Task<> UnzipFile(rt::Ref<rt::Archive> archive, KeyFilePair file, std::string targetDir, Progress progress,
                               rt::CancelToken token);
  // Before the first archive is unpacked, and after the last.
  virtual void RemoveIntegrityFiles() = 0;
  virtual void WriteIntegrityFiles() = 0;
  virtual void SaveCacheInfo() = 0;

 private:
  rt::Task<> Unpack(KeyFilePairs files, Progress progress, rt::CancelToken token);

  // These two count the files of all archives.
  int32_t _unzipFilesTotal = 0;
  int32_t _unzippedFiles = 0;
  int64_t _sizeTotal = 0;
  float _downloadedSize = 0;
  float _curDownSize = 0;
  std::string _stage;
  int32_t _fileDownloaded = 0;
};

}  // namespace App::Main
