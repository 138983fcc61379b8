/*
 * Gathers the RT_CLASS lines of three purely virtual interfaces, which have no method bodies to
 * sit beside.
 */
#include "engine/core/Describe.h"
#include "sub-apps/sub-app-system/registry/ISubAppFileLoadingService.h"
#include "sub-apps/sub-app-system/registry/ISubAppInstallUpdateChecker.h"

namespace Kestrum::Nimbo::SubAppSys {

RT_CLASS(ISubAppInstallUpdateChecker);
RT_CLASS(ISubAppFileLoadingService);
RT_CLASS(IEmbededSubAppCopyHandler);

}  // namespace Kestrum::Nimbo::SubAppSys
