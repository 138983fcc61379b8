#pragma once
#include "sub-apps/sub-app-system/super-download/DownloadHooks.h"

namespace App::Main {

// Refuses downloads while the device has no free storage or no network.
class BasicDownloadableMiddleware : public rt::Object,
                                    public ::Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadableMiddleware {
  RT_OBJECT(BasicDownloadableMiddleware)
  std::exception_ptr Downloadable(const Entry& entry) override;
};

}  // namespace App::Main
