#pragma once
#include "engine/core/OrderedMap.h"
#include "sub-apps/script-engine/IScriptEngine.h"

namespace Kestrum::Nimbo::ScriptEngine {

// Loads, knows and ends the code of all apps. An app has its own code ("hotfix") and may have resident code ("daemon"),
// which stays when the app is left.
//
//   auto domain = co_await DomainManager::LoadHotfixAsync(appId);
//   co_await domain->StartAsync(options);   ...   co_await DomainManager::RemoveDomainsAsync(appId);
class DomainManager {
 public:
  using Domain = rt::Ref<HotfixDomain>;
  static constexpr const char* HOTFIX_FILENAME = "hotfix";
  static constexpr const char* DAEMON_FILENAME = "daemon";

  static inline rt::Ref<IScriptEngine> ScriptEngine;
  static void StartEngine(rt::Ref<IScriptEngine> engine);

  // ArgumentException when the app has such code already; nothing is loaded then.
  static rt::Task<Domain> LoadHotfixAsync(std::string appId);
  // Loads the app's resident code and registers its domain. Returns null for an app without resident code.
  static rt::Task<Domain> LoadDaemonAsync(std::string appId);
  // Loads a domain without registering it.
  static rt::Task<Domain> LoadDomainAsync(std::string appId, std::string filename, bool isDaemon);
  static void RegisterDomain(const Domain& domain);

  static Domain GetDomain(const std::string& appId, const std::string& fileName);
  static Domain GetHotfixDomain(const std::string& appId) { return GetDomain(appId, HOTFIX_FILENAME); }
  static Domain GetDamonDomain(const std::string& appId) { return GetDomain(appId, DAEMON_FILENAME); }
  static bool Exist(const std::string& appId, const std::string& fileName) { return bool(GetDomain(appId, fileName)); }

  // Removes the app's domains except the resident code, segments first. One that fails stops none of the others, and
  // fails the task at the end.
  static rt::Task<> RemoveDomainsAsync(std::string appId);
  static rt::Task<> UnloadDaemon(std::string appId) { return RemoveDomainAsync(std::move(appId), DAEMON_FILENAME); }
  // Those of all apps. One that fails does not keep the others.
  static rt::Task<> UnloadDaemons();
  static rt::Task<> RemoveDomainAsync(std::string appId, std::string name);
  // Lets it clean up and unloads it, but leaves it entered here.
  static rt::Task<> KillDomainAsync(Domain domain);

  // Marks by the code's name and number. They outlive it, until such code is loaded again.
  static bool IsAlive(const std::string& assemblyName);
  static bool IsAlive(int32_t assemblyHash);
  static void SetDeadFlag(const std::string& appId, const Domain& domain, bool isDead);
  static void SetDeadFlag(const std::string& appId, const std::string& fileName);
  static void SetDeadFlags(const std::string& appId, bool includeDaemon);

  static void PrintExistDomains();
  // Unloads nothing.
  static void ClearEverything();

 private:
  static void CheckIsFree(const std::string& appId, const std::string& alias);

  static inline rt::OrderedMap<std::string, rt::OrderedMap<std::string, Domain>> m_Domains;
  static inline std::map<int32_t, bool> m_DeadHashs;
  static inline std::map<std::string, bool> m_DeadNames;
};

}  // namespace Kestrum::Nimbo::ScriptEngine
