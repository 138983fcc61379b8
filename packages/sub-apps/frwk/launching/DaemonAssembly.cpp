#include "sub-apps/frwk/launching/DaemonAssembly.h"

#include "engine/core/Log.h"
#include "foundation/core3d/AppCfg3D.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/script-engine/IHotfixDomain.h"

namespace Ferrowick {

using Kestrum::Nimbo::ScriptEngine::IHotfixDomains;
using Kestrum::Zaziv::Core3D::AppCfg3D;

rt::Task<> DaemonAssembly::TryLoadAssemblyAsync() {
  auto domain = co_await IHotfixDomains::Current->LoadDaemonAsync(AppCfg3D::Default->GetAppId());
  if (!domain.IsNull()) ZQV::Log::Info("DaemonAssembly加载完毕");
}

rt::Task<> DaemonAssembly::ClearEverything() {
  co_await IHotfixDomains::Current->UnloadDaemon(AppCfg3D::Default->GetAppId());
  rt::Log("DaemonAssembly ClearEverything");
}

}  // namespace Ferrowick
