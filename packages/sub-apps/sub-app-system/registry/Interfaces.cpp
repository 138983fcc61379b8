#include "engine/core/Describe.h"
#include "sub-apps/sub-app-system/registry/ISubAppFileLoadingService.h"
#include "sub-apps/sub-app-system/registry/ISubAppInstallUpdateChecker.h"

RT_CLASS(Kestrum::Nimbo::SubAppSys::ISubAppInstallUpdateChecker);
RT_CLASS(Kestrum::Nimbo::SubAppSys::ISubAppFileLoadingService);
RT_CLASS(Kestrum::Nimbo::SubAppSys::IEmbededSubAppCopyHandler);
