#pragma once
#include "services-2d/sub-app-store/downloaders/BundleSubAppDownloaderBase.h"

namespace Kestrum::App {

enum class NativeDownloadState : int32_t {
  UnDownload,
  Downloading,
  Pause,
  InQueue,
  DownloadFail,
  Success,
  Downloaded,
  StartDownload
};
RT_ENUM(NativeDownloadState, UnDownload, Downloading, Pause, InQueue, DownloadFail, Success, Downloaded, StartDownload)

// What the host says about one of its downloads.
struct NativeDownloadInfo {
  RT_RECORD(NativeDownloadInfo)
  NativeDownloadState GetState() const { return NativeDownloadState(downloadState); }

  std::string id;
  std::string filePath;
  std::string url;
  int progress = 0;  // in percent
  int64_t soFarBytes = 0;
  int64_t totalBytes = 0;
  int downloadState = 0;
  int errorCode = 0;
};
using INativeDownloadInfo = NativeDownloadInfo;

// Has the host fetch the archives, and checks their hashes. It goes on to the next address when one fails, does not
// start, is too slow, or when the host tells nothing of it. Time-outs and slowness also move on the address that all
// later downloads of the process try first.
class BundleSubAppDownloaderNative : public BundleSubAppDownloaderBase {
  RT_OBJECT(BundleSubAppDownloaderNative)
  using BundleSubAppDownloaderBase::BundleSubAppDownloaderBase;
  static constexpr int StartDownloadTimeoutMs = 15000;
  // Cancels the host's download too, which keeps its file.
  void Stop() override;

 protected:
  rt::Task<bool> DownFileAsync(Archive info) override;

 private:
  // Why an address has failed: the host's code or one of ours. None is a success.
  using Failure = std::optional<int>;

  rt::Task<Failure> DownloadSingleUrlAsync(std::string url, std::string zipfile, Archive archive);
  rt::Task<Failure> Poll(std::string url, int64_t listedSize);
  // Returns none while the host knows nothing of the download.
  std::optional<NativeDownloadInfo> GetDownloadInfo(const std::string& url);
  void UpdateProgress(int progress);
  void InitCheckWeakNetwork();
  bool CheckWeakNetwork(int64_t currentBytes, NativeDownloadState progressState);
  void HandleFinalError(int errorCode);
  void TryChangeDownloadStartIndex(int errorCode);

  std::string curDownloadFile;  // empty unless the host is downloading
  // These two are times of the real clock.
  std::optional<double> lastCheckTime;
  std::optional<double> startDownloadTime;
  int64_t lastCheckBytes = 0;
  size_t speedCheckIndex = 0;  // how often this archive was too slow
};

// The host's downloader is the same on all platforms.
using BundleSubAppDownloaderCommon = BundleSubAppDownloaderNative;
using BundleSubAppDownloaderAndroid = BundleSubAppDownloaderCommon;
using BundleSubAppDownloaderIOS = BundleSubAppDownloaderCommon;
using BundleSubAppDownloaderOhos = BundleSubAppDownloaderCommon;

}  // namespace Kestrum::App
