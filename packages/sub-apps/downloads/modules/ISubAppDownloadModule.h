#pragma once
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"
#include "sub-apps/sub-app-system/registry/SubAppManagementData.h"
#include "sub-apps/sub-app-system/super-download/IDownloadEntry.h"

namespace App::Main {

// Fetches one kind of content of one sub-app. A ModularSubAppDownloader runs one or several after another.
class ISubAppDownloadModule : public rt::Interface {
 public:
  RT_INTERFACE(ISubAppDownloadModule)
  using Progress = rt::Action<float>;  // from 0 to 1; may be absent
  using Data = rt::Ref<::Kestrum::Nimbo::SubAppSys::SubAppManagementData>;
  using AnalyticsInfo = ::Kestrum::Nimbo::SubAppSys::SuperDownload::AnalyticsInfo;

  virtual std::string GetName() const = 0;
  // How much of the whole download this module stands for, beside the others.
  virtual float GetTotalProgressShare() const = 0;

  // These describe the last run: the number of archives, their size in bytes, and whether server data was lacking.
  virtual int32_t GetFileDownloaded() const = 0;
  virtual int64_t GetSizeTotal() const = 0;
  virtual bool GetNoServerData() const = 0;

  virtual rt::Task<> StartDownload(rt::CancelToken token, Progress progress) = 0;
  // "getFiles", "downloading", "unzipping" or "success"; empty before there is one.
  virtual std::string GetStage() const = 0;
  // Returns whether what was asked for is there now and can be used. It is asked after a run that fetched something.
  virtual rt::Task<bool> CheckDelivered(rt::CancelToken token) = 0;
  // Adds what the module has to say to the record of the download.
  virtual void AddAnalyticsInfo(AnalyticsInfo& info) const = 0;
};

}  // namespace App::Main
