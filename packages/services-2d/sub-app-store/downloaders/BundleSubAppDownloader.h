#pragma once
#include "services-2d/sub-app-store/downloaders/SubAppDownloadRun.h"

namespace Kestrum::App {

// The store's downloader. It fetches all missing archives through DL before it unpacks the first, so a failed download
// leaves the folder untouched. Afterwards the record lists the main, the code and the language's archive, and no other.
class BundleSubAppDownloader : public SubAppDownloadRun {
  RT_OBJECT(BundleSubAppDownloader)
  using SubAppDownloadRun::SubAppDownloadRun;

  // It has no such callbacks.
  void SetSetpCallbacks(KeyCallback, KeyCallback) override {}
  void SetCustomCallBack(rt::Action<int, const std::string&>) override {}
  // Returns the bytes that its own sub-app lacks, whatever the argument.
  int64_t GetDownLoadFilesSize(const std::string& subAppId) const;

 protected:
  rt::Task<bool> Run() override;
  void ReportNothingToDownload() override { Error("没有可以下载的内容"); }
  float GetTimeoutAfterwards() const override { return 10; }

 private:
  rt::Task<bool> UnzipFiles();
  void SaveAllMD5(const BundleSubAppDataModel::Archives& current);
};

}  // namespace Kestrum::App
