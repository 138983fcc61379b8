#include "services/zqv/dl/http/DownloadOrder.h"

#include "services/zqv/dl/common/DownloadCallbacks.h"

namespace ZQV::Impl::DL {

constexpr DownloadGeneration DownloadGeneration::current{
    .makeError =
        [](::ZQV::DL::ErrorType type, const std::string& message, std::exception_ptr inner) {
          return std::make_exception_ptr(::ZQV::DL::DownloadErrorException(type, message, std::move(inner)));
        },
    .makeVerifier = ChecksumVerifierFactory::Create,
    .reportTraffic = ReportTraffic,
    .takesFileInPlace = true,
    .tellsOfBrokenConnection = true};

}  // namespace ZQV::Impl::DL
