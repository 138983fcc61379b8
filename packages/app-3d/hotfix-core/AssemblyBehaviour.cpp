#include "app-3d/hotfix-core/AssemblyBehaviour.h"

#include "engine/core/Describe.h"
#include "foundation/union/crash-report/CrashReportHelper.h"

namespace Hotfix::Core {

RT_CLASS(AssemblyBehaviour, RT_METHOD(Start), RT_METHOD(Destory));

rt::Task<> AssemblyBehaviour::Start(std::string appId, rt::Box launchOptions) {
  Kestrum::Zaziv::CrashReport::CrashReportHelper::PrintLog("[3D] HotfixStartup: " + appId);
  return Startup(std::move(appId), std::move(launchOptions));
}
void AssemblyBehaviour::CleanUpGuarded() {
  rt::Guarded([&] { OnCleanup(); });
}

}  // namespace Hotfix::Core
