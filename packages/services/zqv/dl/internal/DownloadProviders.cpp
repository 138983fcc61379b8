#include "services/zqv/ModuleSteps.h"
#include "services/zqv/dl/internal/DownloadManager.h"
#include "services/zqv/dl/internal/DownloadQueue.h"
#include "services/zqv/dl/internal/HttpDownloader.h"
#include "services/zqv/dl/internal/WebRequestDownloadDetail.h"
#include "services/zqv/dl/internal/WebRequestDownloader.h"
#include "services/zqv/dl/streams/ChecksumVerifiers.h"

// What the facade calls, as it is installed by default.
namespace ZQV::Impl::DL {

class DownloadProviderComplex : public rt::Object, public ::ZQV::DL::IDownloadProviderComplex {
  RT_LOCAL_OBJECT(DownloadProviderComplex, ::ZQV::DL::IDownloadProviderComplex)
  rt::Ref<::ZQV::DL::IDownloadDetail> DownloadComplex(const std::string& url, const std::string& destPath,
                                                      rt::Ref<::ZQV::DL::ComplexDownloadOptions> options) override {
    if (auto running = WebRequestDownloadDetail::FindRunning(url, destPath)) return running;
    auto detail = rt::New<WebRequestDownloadDetail>(url, destPath, std::move(options));
    detail->Start();
    return detail;
  }
};

class DownloadProviderSimple : public rt::Object, public ::ZQV::DL::IDownloadProviderSimple {
  using Result = rt::Ref<::ZQV::DL::IDownloadDetailResult>;

  RT_LOCAL_OBJECT(DownloadProviderSimple, ::ZQV::DL::IDownloadProviderSimple)
  int64_t GetSize(const std::string& url) override { return HttpDownloader::HeadSize(url); }
  rt::Task<int64_t> GetSizeAsync(std::string url) override { return HttpDownloader::HeadSizeAsync(std::move(url)); }
  std::optional<::ZQV::DL::Bytes> DownloadBytes(const std::string& url) override { return HttpDownloader::Get(url); }
  rt::Task<Result> DownloadBytesAsync(std::string url) override {
    return rt::New<WebRequestDownloader>(std::move(url), DLType::Bytes)->StartAsync();
  }
  Result DownloadBytesDetail(const std::string& url) override { return Started(url, DLType::Bytes); }
  void DownloadBytesCallback(const std::string& url, rt::Action<const Result&> callback) override {
    Result downloader = DownloadBytesDetail(url);
    if (callback) GeneralAwaiter(downloader).OnCompleted([callback, downloader] { callback(downloader); });
  }
  Result DownloadAudioClip(const std::string& url, bool) override { return Started(url, DLType::Audio); }
  rt::Task<Result> DownloadAudioClipAsync(std::string url, bool) override {
    return rt::New<WebRequestDownloader>(std::move(url), DLType::Audio)->StartAsync();
  }

 private:
  static Result Started(const std::string& url, DLType type) {
    auto downloader = rt::New<WebRequestDownloader>(url, type);
    downloader->Start();
    return downloader;
  }
};

class DownloadProviderQueue : public rt::Object, public ::ZQV::DL::IDownloadProviderQueue {
  RT_LOCAL_OBJECT(DownloadProviderQueue, ::ZQV::DL::IDownloadProviderQueue)
  rt::Ref<::ZQV::DL::IDownloadQueue> Queue(std::vector<::ZQV::DL::QueueItem> items, const std::string& defaultDir,
                                           rt::Ref<::ZQV::DL::ComplexDownloadOptions> defaultOptions) override {
    return StartDownloadQueue(std::move(items), defaultDir, std::move(defaultOptions));
  }
};

struct Bootstrapper {
  static void Execute() {
    ::ZQV::DL::TrySetDownloadStatistics(DownloadStatistics::GetIns());
    ::ZQV::DL::TrySetDownloadProviderComplex(rt::New<DownloadProviderComplex>());
    ::ZQV::DL::TrySetDownloadProviderSimple(rt::New<DownloadProviderSimple>());
    ::ZQV::DL::TrySetDownloadProviderQueue(rt::New<DownloadProviderQueue>());
    ::ZQV::DL::TrySetDownloadManager(rt::New<DownloadManager>());
    ChecksumVerifierFactory::Register("md5", [] { return rt::New<ChecksumVerifierMD5>(); });
    ChecksumVerifierFactory::Register("sha1", [] { return rt::New<ChecksumVerifierSHA1>(); });
    ChecksumVerifierFactory::Register("crc32", [] { return rt::New<ChecksumVerifierCRC32>(); });
  }
};
struct Cleaner {
  static void Execute() {
    ChecksumVerifierFactory::CleanUp();
    ::ZQV::DL::ClearEverything();
  }
};
static const ModuleSteps steps("DL", Bootstrapper::Execute, Cleaner::Execute);

}  // namespace ZQV::Impl::DL
