/*
 * A check of the kind the provider runs before an entry's transfer begins: an exception refuses
 * the download, null lets it go on.
 */
#include "sub-apps/downloads/queue/BasicDownloadableMiddleware.h"

#include "engine/core/Describe.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/downloads/SubAppSuperDownloadException.h"
#include "sub-apps/downloads/modules/internal/ModuleSteps.h"

namespace App::Main {

using ErrorType = SubAppSuperDownloadException::ErrorType;

std::exception_ptr BasicDownloadableMiddleware::Downloadable(const Entry&) {
  // Storage is looked at first, so a device that lacks both storage and network reports
  // NoStorageSpaceLeft.
  if (!::ZQV::Sys::GetInfo()->HasFreeDiskSpace())
    return std::make_exception_ptr(SubAppSuperDownloadException(ErrorType::NoStorageSpaceLeft));
  if (!ModuleSteps::HasNetwork())
    return std::make_exception_ptr(SubAppSuperDownloadException(ErrorType::NetworkUnreachable));
  return nullptr;
}

RT_CLASS(BasicDownloadableMiddleware, RT_BASES(Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadableMiddleware));

}  // namespace App::Main
