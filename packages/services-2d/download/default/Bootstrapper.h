#pragma once
#include "services-2d/download/DL.h"
#include "services-2d/util/Bootstrapper.h"

namespace Kestrum::DownLoad::Default {

// Installs the services below and the verifiers "md5", "sha1" and "crc32". The 2D launch registers it as "DL".
class Bootstrapper : public rt::Object, public ::Kestrum::App::Util::IBootstrapper {
  RT_OBJECT(Bootstrapper)
  void Execute() override;
};

class DownloadManagerComplex : public rt::Object, public DL::IDownloadManagerComplex {
  RT_OBJECT(DownloadManagerComplex)
  rt::Ref<DL::IDownloadDetail> DownloadComplex(const std::string& url, const std::string& destPath,
                                               rt::Ref<DL::ComplexDownloadOptions> options) override;
};

class DownloadManagerQueue : public rt::Object, public DL::IDownloadManagerQueue {
  RT_OBJECT(DownloadManagerQueue)
  rt::Ref<DL::IDownloadQueue> Queue(std::vector<DL::QueueItem> items, const std::string& defaultDir,
                                    rt::Ref<DL::ComplexDownloadOptions> defaultOptions) override;
};

class DownloadStatistics : public rt::Object, public DL::IDownloadStatistics {
  RT_OBJECT(DownloadStatistics)
  // Returns the one instance of the process.
  static const rt::Ref<DownloadStatistics>& GetIns();
  rt::Event<int>& GetOnDataTraffic() override { return _onDataTraffic; }

 private:
  rt::Event<int> _onDataTraffic;
};

}  // namespace Kestrum::DownLoad::Default
