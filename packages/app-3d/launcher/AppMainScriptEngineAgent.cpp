#include "app-3d/launcher/AppMainScriptEngineAgent.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Delay.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/SecureActionUtils.h"
#include "foundation/core3d/natives/NativeCallbackInterface.h"
#include "foundation/plainkit/LoggerMan.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/StartupState.h"
#include "scripting/quilox/logics/QuillfoxStartup.h"
#include "services/product/ProductGlobal.h"
#include "services/zqv/cast/Cast.h"
#include "services/zqv/fidi/FiDi.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/script-engine/DomainManager.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"
#include "world/simworld/serializing/CentralSaveProcessor.h"

namespace App::Main {

using Kestrum::Nimbo::ScriptEngine::DomainManager;
using Kestrum::Nimbo::SubAppSys::SubAppLaunchMode;
using Kestrum::Nimbo::SubAppSys::SubAppMan;
using Kestrum::Nimbo::SubAppSys::SubAppSystem;
using Kestrum::Zaziv::Core3D::AppCfg3D;

namespace {

// Callbacks of dead code do nothing.
void MarkDead(int32_t assemblyHash, bool dead) {
  rt::Module::SetDead(assemblyHash, dead);
  ZQV::Cast::SetDead(assemblyHash, dead);
  Kestrum::Zaziv::Core3D::SecureActionUtils::SetDead(assemblyHash, dead);
}

// Such a sub-app leaves the others what they have.
bool RunsBesideOthers(const std::string& appId) {
  return std::ranges::any_of(SubAppSystem::GetLoadedSubApps(), [&](const auto& subApp) {
    return subApp->GetAppId() == appId && subApp->GetLaunchMode() == SubAppLaunchMode::Multiple;
  });
}

}  // namespace

rt::Task<std::vector<uint8_t>> AppMainScriptEngineAgent::LoadDllBytes(std::string appId, std::string fileName) {
  const std::string file = fileName + ".dll.bytes";
  const bool isDaemon = fileName == DomainManager::DAEMON_FILENAME;
  const SubAppMan::Data data = SubAppMan::GetData(isDaemon ? AppCfg3D::Default->GetAppId() : appId, true);
  if (!isDaemon && !data->FileExists(file)) throw rt::FileNotFoundException("找不到子包的热更程序集：" + file);
  const std::optional<std::string> path = co_await data->GetBetterPerfFilePathAsync(file);
  if (path && !path->empty()) co_return co_await ZQV::FiDi::ReadAllBytesAsync(*path);
  if (!isDaemon) throw rt::FileNotFoundException("子包[" + appId + "]无法加载热更程序集！");
  co_return std::vector<uint8_t>();
}

rt::Task<> AppMainScriptEngineAgent::OnDomainLoaded(Domain domain) {
  MarkDead(domain->GetAssemblyHash(), false);
  return rt::Task<>::Completed();
}

rt::Task<> AppMainScriptEngineAgent::OnUnloadDomainBefore(Domain domain) {
  // The code is unloaded whatever happens here, so every service has to hear of it.
  rt::Guarded([] { Kestrum::Zaziv::DizerUzevudu::MessageReceiver->ClearWeakHandlers(); });
  rt::Guarded(&Kestrum::Zaziv::Core3D::NativeCallbackInterface::ClearHandlers);
  rt::Guarded(&Quillfox::QuillfoxStartup::CleanupOnDomainUnload);
  rt::Guarded(&Kestrum::Nimbo::Product::ProductGlobal::AnswerHost);
  rt::Guarded(&Plainkit::LoggerMan::Cleanup);
  rt::Guarded([&] { Ferrowick::FRWKSceneLauncher::Clear(domain->GetAssemblyFullName()); });
  rt::Guarded([&] { MarkDead(domain->GetAssemblyHash(), true); });
  // An app's segments go first: the code that they belong to has still to clean up. Resident code stays with the app.
  const bool isGame = !domain->IsDaemon && !domain->GetIsSegment() && !RunsBesideOthers(domain->GetAppId());
  // What is just being called comes to its end.
  co_await rt::Delay(0.2, rt::Clock::Real);
  // It may have changed something until now, its saves too.
  if (auto saves = Kestrum::Nimbo::SimWorld::CentralSaveProcessor::GetInstanceMaybe())
    rt::Guarded([&] { saves->GetAsyncIO()->ForceComplete(); });
  if (isGame) Kestrum::Zaziv::StartupState::ForgetGame();
}

rt::Task<> AppMainScriptEngineAgent::OnUnloadDomainCompleted(Domain) {
  return Quillfox::QuillfoxStartup::RestoreAfterDomainUnload();
}

RT_CLASS(AppMainScriptEngineAgent, RT_BASES(Kestrum::Nimbo::ScriptEngine::IScriptEngineAgent));

}  // namespace App::Main
