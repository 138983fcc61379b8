/*
 * Supplies the default file, queue and statistics services of DL and the checksum verifiers.
 * Execute runs when DL is started and puts them in place through DL::SetInstance and
 * ChecksumVerifyRegistry. The two managers hold no state: they make a download or a queue, set it
 * going and return it at once, so progress and outcome are read from the returned object.
 */
#include "services-2d/download/default/Bootstrapper.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "services-2d/download/default/ChecksumVerifyRegistry.h"
#include "services-2d/download/default/DownloadQueue.h"

namespace Kestrum::DownLoad::Default {

RT_CLASS(Bootstrapper, RT_BASES(App::Util::IBootstrapper));

class DownloadManagerComplex : public rt::Object, public DL::IDownloadManagerComplex {
  RT_OBJECT(DownloadManagerComplex)
  rt::Ref<DL::IDownloadDetail> DownloadComplex(const std::string& url, const std::string& destPath,
                                               rt::Ref<DL::ComplexDownloadOptions> options) override {
    auto detail = rt::New<ComplexDownloadDetail>(url, destPath, std::move(options));
    // Nobody awaits this task. The detail itself keeps a failure, which callers find in
    // GetException.
    detail->Start().Forget();
    return detail;
  }
};
RT_CLASS(DownloadManagerComplex, RT_BASES(DL::IDownloadManagerComplex));

class DownloadManagerQueue : public rt::Object, public DL::IDownloadManagerQueue {
  RT_OBJECT(DownloadManagerQueue)
  rt::Ref<DL::IDownloadQueue> Queue(std::vector<DL::QueueItem> items, const std::string& defaultDir,
                                    rt::Ref<DL::ComplexDownloadOptions> defaultOptions) override {
    auto queue = rt::New<DownloadQueue>(std::move(items), defaultDir, std::move(defaultOptions));
    queue->Start().Forget();
    return queue;
  }
};
RT_CLASS(DownloadManagerQueue, RT_BASES(DL::IDownloadManagerQueue));

class DownloadStatistics : public rt::Object, public DL::IDownloadStatistics {
  RT_OBJECT(DownloadStatistics)
  rt::Event<int>& GetOnDataTraffic() override { return _onDataTraffic; }

 private:
  rt::Event<int> _onDataTraffic;
};
RT_CLASS(DownloadStatistics, RT_BASES(DL::IDownloadStatistics));

void Bootstrapper::Execute() {
  // One object serves every run of Execute, so listeners of its event stay attached when the
  // services are installed again.
  static const auto statistics = rt::New<DownloadStatistics>();
  // Drops the listeners but keeps the object, which the static still holds.
  static const rt::StateReset reset(rt::Until::ProcessEnds, [] { statistics->GetOnDataTraffic().Clear(); });
  DL::SetInstance(statistics);
  DL::SetInstance(rt::New<DownloadManagerComplex>());
  DL::SetInstance(rt::New<DownloadManagerQueue>());
  // Register throws for a name that is taken, so Execute can run a second time only after the
  // registry has been purged.
  ChecksumVerifyRegistry::Register("md5", rt::TypeOf<ChecksumVerifierMD5>());
  ChecksumVerifyRegistry::Register("sha1", rt::TypeOf<ChecksumVerifierSHA1>());
  ChecksumVerifyRegistry::Register("crc32", rt::TypeOf<ChecksumVerifierCRC32>());
}

}  // namespace Kestrum::DownLoad::Default
