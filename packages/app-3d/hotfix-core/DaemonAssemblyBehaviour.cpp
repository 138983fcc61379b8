#include "app-3d/hotfix-core/DaemonAssemblyBehaviour.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"

namespace Hotfix::Core {

RT_CLASS(DaemonAssemblyBehaviour, RT_BASES(AssemblyBehaviour));

rt::Task<> DaemonAssemblyBehaviour::Startup(std::string appId, rt::Box launchOptions) {
  rt::Log("====== DaemonStartup StartGame ======");
  AppId = appId;
  rt::Log("DaemonStartup1");
  co_await OnPreStartup(appId, launchOptions);
  rt::Log("DaemonStartup2");
  co_await OnStartup(appId, launchOptions);
}
void DaemonAssemblyBehaviour::Destory() {
  CleanUpGuarded();
  rt::Log("======== DaemonStartup Cleanup Over ========");
}

}  // namespace Hotfix::Core
