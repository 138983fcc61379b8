#include "sub-apps/script-engine/HybridScriptEngine.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/modules/ModuleImage.h"
#include "engine/modules/ModuleLoader.h"
#include "engine/tasks/GuardedAsync.h"
#include "foundation/app-starter/HotUpdateRuntime.h"
#include "foundation/union-sampler/TimeSampler.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "sub-apps/script-engine/DomainManager.h"

namespace Kestrum::Nimbo::ScriptEngine {

RT_CLASS(HybridScriptEngine, RT_BASES(IScriptEngine));
RT_CLASS(MonoScriptEngine, RT_BASES(IScriptEngine));

namespace {
void Report(const std::string& message) {
  Zaziv::CrashReport::CrashReportHelper::PrintLog("[3D] " + std::string(AppStarter::HotUpdateRuntimeName) + " " +
                                                  message);
}
}  // namespace

rt::Task<rt::Ref<HotfixDomain>> HybridScriptEngine::LoadDomainAsync(std::string appId, std::string alias) {
  const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  const std::vector<uint8_t> image = co_await Agent->LoadDllBytes(appId, alias);
  // Nobody would unload code that comes after the exit. An app may have no daemon, so its absence is no error.
  if (alias == DomainManager::DAEMON_FILENAME && (image.empty() || gameExit.IsCancelled())) co_return nullptr;
  gameExit.ThrowIfCancelled();
  if (image.empty()) throw rt::Exception("[HybridScriptEngine] 无法加载名为" + alias + "的程序集，读取的内容为空");
  Report("Load Assembly " + alias);
  auto scope = Zaziv::Sampler::TimeSampler::Get("Load Assembly " + alias);
  HotfixDomain::CheckAppId(appId, rt::ModuleImage::Read(image, appId + "/" + alias + ".dll.bytes").info);
  auto domain = rt::New<HotfixDomain>(appId, alias, rt::ModuleLoader::Load(image), true);
  scope->Dispose();
  co_return domain;
}

rt::Task<> HybridScriptEngine::UnloadDomainAsync(rt::Ref<HotfixDomain> domain) {
  if (!domain) throw rt::ArgumentNullException("domain");
  if (!domain->GetIsHotUpdateRuntime()) co_return;
  Report("OnUnloadDomainBefore " + domain->GetAssemblyFullName());
  co_await rt::GuardedAsync([&] { return Agent->OnUnloadDomainBefore(domain); });
  UnloadAssembly(domain->GetAssembly());
  Report("OnUnloadDomainCompleted " + domain->GetAssemblyFullName());
  co_await rt::GuardedAsync([&] { return Agent->OnUnloadDomainCompleted(domain); });
}

void HybridScriptEngine::UnloadAssembly(const rt::Ref<rt::Module>& assembly) {
  if (!assembly) return rt::Log("[HybridScriptEngine] assembly is null");
  const std::string name = assembly->GetFullName();
  Report("Unload Assembly " + name);
  auto report = rt::ModuleLoader::Unload(assembly, {.searchMemory = unloadValidation});
  if (!report || report->succeeded) return Report("Unload Assembly " + name + " OK.");
  for (const std::string& line : report->holders)
    rt::LogException(std::make_exception_ptr(rt::Exception(AppStarter::HotUpdateRuntimeLogPrefix + line)));
  rt::LogError("[HybridScriptEngine] Failed to unload assembly: " + name);
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] { HybridScriptEngine::SetUnloadValidation(true); });

rt::Task<rt::Ref<HotfixDomain>> MonoScriptEngine::LoadDomainAsync(std::string appId, std::string alias) {
  if (alias.empty()) throw rt::ArgumentNullException("alias");
  if (alias != DomainManager::HOTFIX_FILENAME && alias != DomainManager::DAEMON_FILENAME)
    throw rt::ArgumentException("[MonoScriptEngine] 无法加载名为" + alias + "的程序集");
  rt::Log("[MonoScriptEngine] 准备加载程序集: " + alias);
  for (const rt::Ref<rt::Module>& assembly : rt::Module::All()) {
    if (rt::ToLower(assembly->GetName()) != alias) continue;
    rt::Log("[MonoScriptEngine] 加载程序集: " + assembly->GetFullName());
    co_return rt::New<HotfixDomain>(appId, alias, assembly, false);
  }
  co_return nullptr;
}

}  // namespace Kestrum::Nimbo::ScriptEngine
