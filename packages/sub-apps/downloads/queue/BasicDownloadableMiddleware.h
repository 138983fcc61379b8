#pragma once
#include "sub-apps/sub-app-system/super-download/DownloadHooks.h"

namespace App::Main {

// Refuses downloads while the device has no free storage or no network.
class BasicDownloadableMiddleware : public rt::Object,
                                    public ::Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadableMiddleware {
  RT_OBJECT(BasicDownloadableMiddleware)
  bool IsAsyncOperation() const override { return false; }
  std::exception_ptr Downloadable(const Entry& entry) override;
  rt::Task<std::exception_ptr> DownloadableAsync(Entry entry, rt::CancelToken token) override;
};

}  // namespace App::Main
