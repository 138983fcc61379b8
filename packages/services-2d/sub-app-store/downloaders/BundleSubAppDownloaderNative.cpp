#include "services-2d/sub-app-store/downloaders/BundleSubAppDownloaderNative.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Time.h"
#include "engine/text/Json.h"
#include "services-2d/host-bridge/NativeUtility.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/sub-app-store/downloaders/internal/Address.h"
#include "services/zqv/fidi/FiDi.h"

namespace Kestrum::App {

RT_CLASS(NativeDownloadInfo, RT_FIELD(id), RT_FIELD(filePath), RT_FIELD(url), RT_FIELD(progress), RT_FIELD(soFarBytes),
         RT_FIELD(totalBytes), RT_FIELD(downloadState), RT_FIELD(errorCode));
RT_CLASS(BundleSubAppDownloaderNative, RT_BASES(BundleSubAppDownloaderBase));

using Modules::Native::NativeUtility;
using Native = BundleSubAppDownloaderNative;
using State = NativeDownloadState;

namespace {

constexpr int kTimedOut = 408, kWeakNetwork = -1000, kCancelled = -1, kInnerError = -2, kWrongFile = -3;

// So many bytes must come within so long. Each finding of slowness gives the archive the next, longer window.
struct SpeedCheck {
  int intervalMs;
  int64_t minBytes;
};
constexpr SpeedCheck SpeedCheckThresholds[] = {{5000, 102400}, {10000, 102400}, {20000, 102400}};

size_t downloadStartIndex = 0;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { downloadStartIndex = 0; });

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<Native>(); }

bool HasPassed(int milliseconds, double since) { return (rt::Time::GetAwakeTime() - since) * 1000 >= milliseconds; }

// Tells whether the host is at work, or has a reason to wait.
bool IsAlive(State state) {
  return state == State::StartDownload || state == State::Downloading || state == State::Pause ||
         state == State::InQueue;
}

}  // namespace

rt::Task<bool> Native::DownFileAsync(Archive info) try {
  if (!HasAddress(info)) co_return false;
  const std::vector<std::string> urls = info->DownloadUrls;
  const size_t first = downloadStartIndex;
  InitCheckWeakNetwork();
  for (size_t tried = 0;;) {
    const std::string& url = urls[(first + tried) % urls.size()];
    const std::string file = GetDownloadFile(url);
    const Failure failure = co_await DownloadSingleUrlAsync(url, file, info);
    if (!failure) {
      _zipFiles.push_back(file);
      co_return !IsDone();
    }
    if (++tried < urls.size() && !IsDone()) {
      if (auto tell = _OnCustomCallBack)
        rt::Guarded(
            [&] { tell(int(SubAppSys::BundleDownloaderCallbackType::WeakNetWork), "弱网云:" + Address(url).host); });
      LastProgress = 0;
      lastCheckTime = startDownloadTime = std::nullopt;
    }
    if (tried == urls.size() || IsDone()) {
      HandleFinalError(IsCancel() ? kCancelled : *failure);
      co_return false;
    }
  }
} catch (...) {
  Logger()->Warn(rt::ToText(std::current_exception()));
  Error(ErrorType::UnKown, "下载异常错误");
  co_return false;
}

rt::Task<Native::Failure> Native::DownloadSingleUrlAsync(std::string url, std::string zipfile, Archive archive) {
  Failure failure;
  try {
    Logger()->Debug("Start downloading: " + url);
    curDownloadFile = zipfile;
    NativeUtility::StartDownload(url, "", zipfile, "", false);
    failure = co_await Poll(url, archive->FileSize);
    if (failure) TryChangeDownloadStartIndex(*failure);
    std::string found;
    if (!failure && rt::File::Exists(zipfile)) found = co_await ZQV::FiDi::GetHashAsync(rt::File::OpenRead(zipfile));
    if (!failure && (found.empty() || !rt::EqualsIgnoringCase(found, archive->FileHash))) failure = kWrongFile;
    if (failure == kWrongFile) {
      // Else the host would offer the same file again.
      NativeUtility::CancelDownload(zipfile, true);
      rt::File::Delete(zipfile);
    }
  } catch (...) {
    TryChangeDownloadStartIndex(kTimedOut);
    Logger()->Warn("Download failed: " + url, std::current_exception());
    rt::Guarded([&] { NativeUtility::CancelDownload(zipfile, false); });
    failure = kInnerError;
  }
  curDownloadFile.clear();
  co_return failure;
}

rt::Task<Native::Failure> Native::Poll(std::string url, int64_t listedSize) {
  for (double lastSign = rt::Time::GetAwakeTime();;) {
    co_await rt::Delay(GetPollSeconds(), rt::Clock::Real);
    if (IsCancel() || IsDone()) co_return kCancelled;
    const std::optional<NativeDownloadInfo> info = GetDownloadInfo(url);
    if (info) {
      UpdateProgress(info->progress);
      if (ZQV::Impl::DL::DownloadOptions::IsFarLarger(std::max(info->totalBytes, info->soFarBytes), listedSize))
        co_return kWrongFile;
      if (info->GetState() == State::DownloadFail) co_return info->errorCode;
      if (info->GetState() == State::Success && info->progress == 100) co_return std::nullopt;
      if (IsAlive(info->GetState())) lastSign = rt::Time::GetAwakeTime();
    }
    const bool isWeak = info && CheckWeakNetwork(info->soFarBytes, info->GetState());
    if (!isWeak && !HasPassed(StartDownloadTimeoutMs, lastSign)) continue;
    NativeUtility::CancelDownload(curDownloadFile, false);
    co_return isWeak ? kWeakNetwork : kTimedOut;
  }
}

void Native::UpdateProgress(int progress) {
  const int finished = _downFileInfosNum - int(_downFileInfos.size());
  _downPercent = finished * 100 / _downFileInfosNum + std::clamp(progress, 0, 100) / _downFileInfosNum;
  ReportProgress();
}

void Native::InitCheckWeakNetwork() {
  speedCheckIndex = 0;
  lastCheckTime = startDownloadTime = std::nullopt;
}

bool Native::CheckWeakNetwork(int64_t currentBytes, State progressState) {
  const double now = rt::Time::GetAwakeTime();
  if (progressState == State::StartDownload) {
    if (!startDownloadTime) startDownloadTime = now;
    if (!HasPassed(StartDownloadTimeoutMs, *startDownloadTime)) return false;
    Logger()->WarnFormat("Download start timed out after {0}ms", StartDownloadTimeoutMs);
    return true;
  }
  if (progressState != State::Downloading) return false;
  const auto [intervalMs, minBytes] =
      SpeedCheckThresholds[std::min(speedCheckIndex, std::size(SpeedCheckThresholds) - 1)];
  if (lastCheckTime && !HasPassed(intervalMs, *lastCheckTime)) return false;
  const bool isFirstWindow = !std::exchange(lastCheckTime, now);
  const int64_t gained = currentBytes - std::exchange(lastCheckBytes, currentBytes);
  if (isFirstWindow || gained >= minBytes) return false;
  Logger()->WarnFormat("Weak network detected: {0}KB in {1}ms", gained / 1024, intervalMs);
  ++speedCheckIndex;
  return true;
}

void Native::TryChangeDownloadStartIndex(int errorCode) {
  if (errorCode != kTimedOut && errorCode != kWeakNetwork) return;
  Logger()->Debug("修改默认下载索引,当前值为：" + std::to_string(++downloadStartIndex));
}

void Native::HandleFinalError(int errorCode) {
  switch (errorCode) {
    case kTimedOut:
      return Error(ErrorType::Timeout, "下载超时");
    case -999:
    case -1005:
      return Error(ErrorType::HttpError, "网络异常");
    case kWeakNetwork:
      return Error(ErrorType::WeakNetwork, "弱网切换");
    case kCancelled:
      return Error(ErrorType::Cancelled, "下载被取消");
    case kWrongFile:
      return Error(ErrorType::ChecksumMismatch, "The host has fetched another file than the server lists");
    default:
      return Error(ErrorType::UnKown, "下载错误:" + std::to_string(errorCode));
  }
}

void Native::Stop() {
  if (!curDownloadFile.empty()) rt::Guarded([&] { NativeUtility::CancelDownload(curDownloadFile, false); });
  BundleSubAppDownloaderBase::Stop();
}

std::optional<NativeDownloadInfo> Native::GetDownloadInfo(const std::string& url) {
  const std::string answer = NativeUtility::GetDownloadInfo(url);
  return answer.empty() ? std::nullopt : std::optional(rt::FromJson<NativeDownloadInfo>(answer));
}

}  // namespace Kestrum::App
