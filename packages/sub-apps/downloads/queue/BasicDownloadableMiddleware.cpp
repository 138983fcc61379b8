#include "sub-apps/downloads/queue/BasicDownloadableMiddleware.h"

#include "engine/core/Describe.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/downloads/SubAppSuperDownloadException.h"

namespace App::Main {

using ErrorType = SubAppSuperDownloadException::ErrorType;

std::exception_ptr BasicDownloadableMiddleware::Downloadable(const Entry&) {
  auto info = ::ZQV::Sys::GetInfo();
  if (!info->HasFreeDiskSpace())
    return std::make_exception_ptr(SubAppSuperDownloadException(ErrorType::NoStorageSpaceLeft));
  if (info->GetNetworkInfo() == ::ZQV::Sys::NetworkInfoValue::Disconnected)
    return std::make_exception_ptr(SubAppSuperDownloadException(ErrorType::NetworkUnreachable));
  return nullptr;
}

rt::Task<std::exception_ptr> BasicDownloadableMiddleware::DownloadableAsync(Entry, rt::CancelToken) {
  throw rt::NotSupportedException("DownloadableAsync");
}

RT_CLASS(BasicDownloadableMiddleware, RT_BASES(Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadableMiddleware));

}  // namespace App::Main
