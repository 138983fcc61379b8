#pragma once
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/TaskSource.h"
#include "engine/text/DateTime.h"
#include "services/zqv/Pending.h"
#include "sub-apps/downloads/modules/ISubAppDownloadModule.h"
#include "sub-apps/sub-app-system/super-download/ISubAppDownloadDetail.h"
#include "sub-apps/sub-app-system/super-download/SubAppSuperDownloadMan.h"

namespace App::Main {

// Carries out one request for one sub-app: waits for the server's data, then lets its modules do the work, one after
// another. Failures, and downloads that fetched something, are reported to the analytics.
//
//   auto downloader = rt::New<ModularSubAppDownloader>("hall", "", options);
//   downloader->AddModule(rt::New<SubAppMainPartDownloader>("hall", false, ""));
//   downloader->StartDownload({});
//   co_await downloader;                     GetException() tells how it went
class ModularSubAppDownloader
    : public ::ZQV::Pending<::Kestrum::Nimbo::SubAppSys::ISubAppDownloadDetail,
                            ::Kestrum::Nimbo::SubAppSys::SuperDownload::ISubAppSuperDownloader> {
  RT_OBJECT(ModularSubAppDownloader)
  using DownloadOptions = ::Kestrum::Nimbo::SubAppSys::SuperDownload::DownloadOptions;
  using AnalyticsInfo = ::Kestrum::Nimbo::SubAppSys::SuperDownload::AnalyticsInfo;
  static constexpr const char* EVENT_NAME = "NIMBO_MSADL";

  // Without a language it is the device's. The options are for the analytics; there may be none.
  ModularSubAppDownloader(std::string appId, std::string lang, rt::Ref<DownloadOptions> options);

  // The content comes from the store, so that the server's data is not waited for.
  bool forceGAD = false;
  void AddModule(const rt::Ref<ISubAppDownloadModule>& module);
  void AddMoreInfo(const std::string& key, const rt::Box& value) override { _moreInfo[key] = value; }
  void StartDownload(rt::CancelToken token);
  void Stop() override;
  // Nobody waits for it any more: a failure is not worth a report.
  void Interrupt() override { _isInterrupted = true; }
  void Dispose() override { Stop(); }

  const std::string& GetKey() const override;  // a new one each time
  const std::string& GetSubAppId() const override { return _appId; }
  ::ZQV::DL::DownloadStatus GetStatus() const override { return _status; }
  float GetProgress() const override;
  std::exception_ptr GetException() const override { return _exception; }
  rt::Event<float>& OnProgress() override { return _onProgress; }

 private:
  using Module = rt::Ref<ISubAppDownloadModule>;

  rt::Task<> Run(rt::CancelToken token);
  rt::Task<> Download(rt::CancelToken callersToken);
  rt::Task<> WaitForServerData(rt::CancelToken token);
  void Report(float progress);
  void Fail(const std::exception_ptr& error);

  // What is sent to the analytics.
  void SendRecord();
  AnalyticsInfo MakeRecord() const;
  void AddOptions(AnalyticsInfo& record) const;
  std::string JoinModuleNames() const;
  int32_t GetAssetDeliveryUse() const;

  const std::string _appId;
  const std::string _lang;
  const rt::Ref<DownloadOptions> _options;
  mutable std::string _key;
  ::ZQV::DL::DownloadStatus _status = ::ZQV::DL::DownloadStatus::Ready;
  std::exception_ptr _exception;
  bool _isInterrupted = false;
  rt::Event<float> _onProgress;

  float _progressRatio = 1;
  std::string _stage = "N/A";
  rt::Ref<rt::CancelSource> _tokenSrc;
  rt::DateTime _startTime;
  std::vector<Module> _modules;
  Module _currentModule;
  std::vector<float> _moduleProgress;  // by place in the list
  int32_t _filesCount = 0;
  int64_t _bytes = 0;
  AnalyticsInfo _moreInfo;
};

}  // namespace App::Main
