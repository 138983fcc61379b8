#include "sub-apps/script-engine/DomainManager.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/tasks/GuardedAsync.h"

namespace Kestrum::Nimbo::ScriptEngine {

RT_CLASS(IScriptEngineAgent);
RT_CLASS(IScriptEngine);

void DomainManager::StartEngine(rt::Ref<IScriptEngine> engine) {
  if (!engine) throw rt::ArgumentNullException("engine");
  rt::Log("[Domain] Use ScriptEngine Type: " + std::string(engine->AsObject().GetType().GetFullName()));
  ScriptEngine = std::move(engine);
}

rt::Task<DomainManager::Domain> DomainManager::LoadHotfixAsync(std::string appId) {
  CheckIsFree(appId, HOTFIX_FILENAME);
  Domain domain = co_await LoadDomainAsync(appId, HOTFIX_FILENAME, false);
  RegisterDomain(domain);
  co_return domain;
}

rt::Task<DomainManager::Domain> DomainManager::LoadDaemonAsync(std::string appId) {
  CheckIsFree(appId, DAEMON_FILENAME);
  Domain domain = co_await LoadDomainAsync(appId, DAEMON_FILENAME, true);
  if (domain) RegisterDomain(domain);
  co_return domain;
}

rt::Task<DomainManager::Domain> DomainManager::LoadDomainAsync(std::string appId, std::string filename, bool isDaemon) {
  Domain domain = co_await ScriptEngine->LoadDomainAsync(appId, filename);
  if (!domain) co_return nullptr;
  domain->IsDaemon = isDaemon;
  // Its last life was marked dead when that ended.
  m_DeadNames.erase(domain->GetAssemblyName());
  m_DeadHashs.erase(domain->GetAssemblyHash());
  co_await rt::GuardedAsync([&] { return ScriptEngine->GetAgent()->OnDomainLoaded(domain); });
  co_return domain;
}

void DomainManager::RegisterDomain(const Domain& domain) {
  if (!domain) return rt::LogException(std::make_exception_ptr(rt::ArgumentNullException("domain")));
  CheckIsFree(domain->GetAppId(), domain->GetAlias());
  m_Domains[domain->GetAppId()][domain->GetAlias()] = domain;
}

void DomainManager::CheckIsFree(const std::string& appId, const std::string& alias) {
  if (Exist(appId, alias)) throw rt::ArgumentException("子包" + appId + "已存在名称为" + alias + "的Domain");
}

DomainManager::Domain DomainManager::GetDomain(const std::string& appId, const std::string& fileName) {
  auto app = m_Domains.find(appId);
  if (app == m_Domains.end()) return nullptr;
  auto domain = app->second.find(fileName);
  return domain == app->second.end() ? nullptr : domain->second;
}

rt::Task<> DomainManager::RemoveDomainsAsync(std::string appId) {
  auto app = m_Domains.find(appId);
  if (app == m_Domains.end()) co_return;
  std::vector<Domain> going;
  for (bool isSegment : {true, false}) {
    for (const auto& [alias, domain] : app->second) {
      if (!domain->IsDaemon && domain->GetIsSegment() == isSegment) going.push_back(domain);
    }
  }
  for (const Domain& domain : going) app->second.erase(domain->GetAlias());
  if (app->second.empty()) m_Domains.erase(app);

  std::exception_ptr error;
  for (Domain& domain : going) {
    try {
      co_await KillDomainAsync(std::move(domain));
    } catch (...) {
      if (error)
        rt::LogException(std::current_exception());
      else
        error = std::current_exception();
    }
  }
  if (error) std::rethrow_exception(error);
  rt::Log("[Domain] RemoveDomainsAsync. " + appId + " 注销所有domain 成功.");
}

rt::Task<> DomainManager::RemoveDomainAsync(std::string appId, std::string name) {
  Domain domain = GetDomain(appId, name);
  if (!domain) co_return;
  auto app = m_Domains.find(appId);
  app->second.erase(name);
  if (app->second.empty()) m_Domains.erase(app);
  co_await KillDomainAsync(std::move(domain));
}

rt::Task<> DomainManager::UnloadDaemons() {
  std::vector<std::string> appIds;
  for (const auto& [appId, domains] : m_Domains)
    if (domains.contains(DAEMON_FILENAME)) appIds.push_back(appId);
  for (const std::string& appId : appIds) co_await rt::GuardedAsync([&] { return UnloadDaemon(appId); });
}

rt::Task<> DomainManager::KillDomainAsync(Domain domain) {
  if (!domain) co_return;
  co_await domain->PreDispose();
  co_await ScriptEngine->UnloadDomainAsync(domain);
  domain->PostDispose();
  rt::Log(rt::Format("[Domain] KillDomainAsync {0} 注销domain: {1} 成功.", domain->GetAppId(), domain->GetAlias()));
}

bool DomainManager::IsAlive(const std::string& assemblyName) {
  if (assemblyName.empty()) throw rt::ArgumentNullException("assemblyName");
  auto mark = m_DeadNames.find(assemblyName);
  return mark == m_DeadNames.end() || !mark->second;
}
bool DomainManager::IsAlive(int32_t assemblyHash) {
  auto mark = m_DeadHashs.find(assemblyHash);
  return mark == m_DeadHashs.end() || !mark->second;
}

void DomainManager::SetDeadFlag(const std::string&, const Domain& domain, bool isDead) {
  if (!domain) throw rt::ArgumentNullException("domain");
  m_DeadNames[domain->GetAssemblyName()] = isDead;
  m_DeadHashs[domain->GetAssemblyHash()] = isDead;
  rt::Log(rt::Format("[Domain] SetDeadFlag appId: {0}, name: {1}, isDead: {2}", domain->GetAppId(),
                     domain->GetAssemblyName(), isDead));
}
void DomainManager::SetDeadFlag(const std::string& appId, const std::string& fileName) {
  SetDeadFlag(appId, GetDomain(appId, fileName), true);
}
void DomainManager::SetDeadFlags(const std::string& appId, bool includeDaemon) {
  auto app = m_Domains.find(appId);
  if (app == m_Domains.end()) return;
  for (const auto& [alias, domain] : app->second) {
    if (includeDaemon || !domain->IsDaemon) SetDeadFlag(appId, domain, true);
  }
}

void DomainManager::PrintExistDomains() {
  std::string text = "[Domain] Existing hotfix domains:";
  for (const auto& [appId, domains] : m_Domains) {
    text += "[" + appId + "] ";
    for (const auto& [alias, domain] : domains)
      text += rt::Format("[{0}, IsAlive: {1}]; ", domain->ToString(), IsAlive(domain->GetAssemblyHash()));
  }
  rt::Log(text);
}

void DomainManager::ClearEverything() {
  ScriptEngine = nullptr;
  m_Domains.clear();
  m_DeadNames.clear();
  m_DeadHashs.clear();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &DomainManager::ClearEverything);

}  // namespace Kestrum::Nimbo::ScriptEngine
