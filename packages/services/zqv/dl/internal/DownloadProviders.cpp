#include "services/zqv/dl/internal/DownloadProviders.h"

#include "engine/core/Describe.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/dl/internal/DownloadManager.h"
#include "services/zqv/dl/internal/DownloadQueue.h"
#include "services/zqv/dl/internal/HttpDownloader.h"
#include "services/zqv/dl/internal/WebRequestDownloadDetail.h"
#include "services/zqv/dl/internal/WebRequestDownloader.h"
#include "services/zqv/dl/streams/ChecksumVerifiers.h"

namespace ZQV::Impl::DL {

RT_CLASS(DownloadProviderComplex, RT_BASES(ZQV::DL::IDownloadProviderComplex));
RT_CLASS(DownloadProviderSimple, RT_BASES(ZQV::DL::IDownloadProviderSimple));
RT_CLASS(DownloadProviderQueue, RT_BASES(ZQV::DL::IDownloadProviderQueue));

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

rt::Ref<::ZQV::DL::IDownloadDetail> DownloadProviderComplex::DownloadComplex(
    const std::string& url, const std::string& destPath, rt::Ref<::ZQV::DL::ComplexDownloadOptions> options) {
  if (auto running = WebRequestDownloadDetail::FindRunning(url, destPath)) return running;
  auto detail = rt::New<WebRequestDownloadDetail>(url, destPath, std::move(options));
  detail->Start();
  return detail;
}

int64_t DownloadProviderSimple::GetSize(const std::string& url) { return HttpDownloader::HeadSize(url); }
rt::Task<int64_t> DownloadProviderSimple::GetSizeAsync(std::string url) {
  return HttpDownloader::HeadSizeAsync(std::move(url));
}
std::optional<::ZQV::DL::Bytes> DownloadProviderSimple::DownloadBytes(const std::string& url) {
  return HttpDownloader::Get(url);
}
rt::Task<DownloadProviderSimple::Result> DownloadProviderSimple::DownloadBytesAsync(std::string url) {
  return rt::New<WebRequestDownloader>(std::move(url), DLType::Bytes)->StartAsync();
}
DownloadProviderSimple::Result DownloadProviderSimple::DownloadBytesDetail(const std::string& url) {
  auto downloader = rt::New<WebRequestDownloader>(url, DLType::Bytes);
  downloader->Start();
  return downloader;
}
void DownloadProviderSimple::DownloadBytesCallback(const std::string& url, rt::Action<const Result&> callback) {
  Result downloader = DownloadBytesDetail(url);
  if (callback) GeneralAwaiter(downloader).OnCompleted([callback, downloader] { callback(downloader); });
}

DownloadProviderSimple::Result DownloadProviderSimple::DownloadAudioClip(const std::string& url, bool) {
  auto downloader = rt::New<WebRequestDownloader>(url, DLType::Audio);
  downloader->Start();
  return downloader;
}
rt::Task<DownloadProviderSimple::Result> DownloadProviderSimple::DownloadAudioClipAsync(std::string url, bool) {
  return rt::New<WebRequestDownloader>(std::move(url), DLType::Audio)->StartAsync();
}

rt::Ref<::ZQV::DL::IDownloadQueue> DownloadProviderQueue::Queue(
    std::vector<::ZQV::DL::QueueItem> items, const std::string& defaultDir,
    rt::Ref<::ZQV::DL::ComplexDownloadOptions> defaultOptions) {
  auto queue = rt::New<DownloadQueue>(std::move(items), defaultDir, std::move(defaultOptions));
  queue->Start().Forget();
  return queue;
}

}  // namespace ZQV::Impl::DL
