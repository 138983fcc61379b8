/*
 * Fills in the functions and switches that an order uses unless it names another generation. The
 * table is a compile-time constant, so it is ready before any dynamic initialiser runs.
 */
#include "services/zqv/dl/http/DownloadOrder.h"

#include "services/zqv/dl/DownloadErrors.h"
#include "services/zqv/dl/common/DownloadCallbacks.h"

namespace ZQV::Impl::DL {

constexpr DownloadGeneration DownloadGeneration::current{.makeError = MakeDownloadError,
                                                         .makeVerifier = ChecksumVerifierFactory::Create,
                                                         .reportTraffic = ReportTraffic,
                                                         .takesFileInPlace = true,
                                                         .tellsOfBrokenConnection = true};

}  // namespace ZQV::Impl::DL
