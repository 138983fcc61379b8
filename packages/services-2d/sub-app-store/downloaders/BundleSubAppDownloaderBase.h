#pragma once
#include "services-2d/sub-app-store/downloaders/SubAppDownloadRun.h"

namespace Kestrum::SubAppSys {

// The first argument of a downloader's custom callback.
enum class BundleDownloaderCallbackType : int32_t { WeakNetWork };
RT_ENUM(BundleDownloaderCallbackType, WeakNetWork)

}  // namespace Kestrum::SubAppSys

namespace Kestrum::App {

// The downloaders that fetch, unpack and record one archive after the other. After a failure the earlier archives stay
// installed, unless they belong to a new folder that was to replace a valid one.
class BundleSubAppDownloaderBase : public SubAppDownloadRun {
  RT_OBJECT(BundleSubAppDownloaderBase)
  using SubAppDownloadRun::SubAppDownloadRun;

  // They get an archive's key before its download and after its unpacking.
  void SetSetpCallbacks(KeyCallback onStepStart, KeyCallback onStepComplete) override;
  void SetCustomCallBack(rt::Action<int, const std::string&> handler) override {
    _OnCustomCallBack = std::move(handler);
  }
  // Drops the callback for the end of a step too.
  void Dispose() override;

  // Returns 0 without a network, 2 on Wi-Fi and 1 on any other.
  static int GetIntertStatus();
  void UpdateIntertStatus() { LastIntertStatus = GetIntertStatus(); }
  // Tells whether the run began on Wi-Fi and is on another network now.
  bool IsChangeInternet() const { return LastIntertStatus == 2 && GetIntertStatus() == 1; }

 protected:
  // Fetches the archive into a checked file and adds that to `_zipFiles`. Gives false after it has reported a failure.
  virtual rt::Task<bool> DownFileAsync(Archive info) = 0;

  rt::Task<bool> Run() override;
  void ReportNothingToDownload() override { Error(ErrorType::DataEmpty, "没有下载内容"); }
  float GetTimeoutAfterwards() const override { return 5; }
  void ReportProgress() override { ReportGainedProgress(); }
  double GetPollSeconds() const { return GetTimeStep() / 1000.0; }

  int _downFileInfosNum = 0;  // at the start of the run
  rt::Action<int, const std::string&> _OnCustomCallBack;

 private:
  rt::Task<bool> Install(Archive archive);

  int LastIntertStatus = 0;
  KeyCallback _onStartStep;
  KeyCallback _onCompleteStep;
};

// Fetches the archives through DL. It gives up when the network goes, or changes from Wi-Fi to another.
class BundleSubAppDownloaderSingle : public BundleSubAppDownloaderBase {
  RT_OBJECT(BundleSubAppDownloaderSingle)
  using BundleSubAppDownloaderBase::BundleSubAppDownloaderBase;

 protected:
  rt::Task<bool> DownFileAsync(Archive info) override { return FetchThroughFacade(info, GetPollSeconds()); }
  bool MayGoOn() override;
};

}  // namespace Kestrum::App
