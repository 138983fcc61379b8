#include "services-2d/download/default/Bootstrapper.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "services-2d/download/default/ChecksumVerifyRegistry.h"
#include "services-2d/download/default/DownloadQueue.h"

namespace Kestrum::DownLoad::Default {

RT_CLASS(Bootstrapper, RT_BASES(App::Util::IBootstrapper));
RT_CLASS(DownloadManagerComplex, RT_BASES(DL::IDownloadManagerComplex));
RT_CLASS(DownloadManagerQueue, RT_BASES(DL::IDownloadManagerQueue));
RT_CLASS(DownloadStatistics, RT_BASES(DL::IDownloadStatistics));

void Bootstrapper::Execute() {
  DL::SetInstance(DownloadStatistics::GetIns());
  DL::SetInstance(rt::New<DownloadManagerComplex>());
  DL::SetInstance(rt::New<DownloadManagerQueue>());
  ChecksumVerifyRegistry::Register("md5", rt::TypeOf<ChecksumVerifierMD5>());
  ChecksumVerifyRegistry::Register("sha1", rt::TypeOf<ChecksumVerifierSHA1>());
  ChecksumVerifyRegistry::Register("crc32", rt::TypeOf<ChecksumVerifierCRC32>());
}

rt::Ref<DL::IDownloadDetail> DownloadManagerComplex::DownloadComplex(const std::string& url,
                                                                     const std::string& destPath,
                                                                     rt::Ref<DL::ComplexDownloadOptions> options) {
  auto detail = rt::New<ComplexDownloadDetail>(url, destPath, std::move(options));
  detail->Start().Forget();
  return detail;
}

rt::Ref<DL::IDownloadQueue> DownloadManagerQueue::Queue(std::vector<DL::QueueItem> items, const std::string& defaultDir,
                                                        rt::Ref<DL::ComplexDownloadOptions> defaultOptions) {
  auto queue = rt::New<DownloadQueue>(std::move(items), defaultDir, std::move(defaultOptions));
  queue->Start().Forget();
  return queue;
}

const rt::Ref<DownloadStatistics>& DownloadStatistics::GetIns() {
  static const auto ins = rt::New<DownloadStatistics>();
  return ins;
}

static const rt::StateReset reset(rt::Until::ProcessEnds,
                                  [] { DownloadStatistics::GetIns()->GetOnDataTraffic().Clear(); });

}  // namespace Kestrum::DownLoad::Default
