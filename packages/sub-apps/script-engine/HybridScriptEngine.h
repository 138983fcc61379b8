#pragma once
#include "sub-apps/script-engine/IScriptEngine.h"

namespace Kestrum::Nimbo::ScriptEngine {

// Loads the images that the app's agent reads.
class HybridScriptEngine : public rt::Object, public IScriptEngine {
  RT_OBJECT(HybridScriptEngine)
  explicit HybridScriptEngine(rt::Ref<IScriptEngineAgent> agent) : Agent(std::move(agent)) {}
  rt::Ref<IScriptEngineAgent> GetAgent() const override { return Agent; }

  // Loads the app's code named `alias` into a new domain. Returns null when resident code is asked for and the app has
  // none. Code that is damaged, or built for another app or platform, is refused before any of it runs.
  rt::Task<rt::Ref<HotfixDomain>> LoadDomainAsync(std::string appId, std::string alias) override;
  // Who still refers to the code is logged; it then stays in memory.
  rt::Task<> UnloadDomainAsync(rt::Ref<HotfixDomain> domain) override;
  static void UnloadAssembly(const rt::Ref<rt::Module>& assembly);
  // Whether all memory is searched as well for references to code that goes. Living objects are always looked for.
  static void SetUnloadValidation(bool enabled) { unloadValidation = enabled; }

 private:
  static inline bool unloadValidation = true;
  const rt::Ref<IScriptEngineAgent> Agent;
};

// Finds the code of that name among what the process has loaded already, and never unloads it.
class MonoScriptEngine : public rt::Object, public IScriptEngine {
  RT_OBJECT(MonoScriptEngine)
  explicit MonoScriptEngine(rt::Ref<IScriptEngineAgent> agent) : Agent(std::move(agent)) {}
  rt::Ref<IScriptEngineAgent> GetAgent() const override { return Agent; }
  rt::Task<rt::Ref<HotfixDomain>> LoadDomainAsync(std::string appId, std::string alias) override;
  rt::Task<> UnloadDomainAsync(rt::Ref<HotfixDomain>) override { return rt::Task<>::Completed(); }

 private:
  const rt::Ref<IScriptEngineAgent> Agent;
};

}  // namespace Kestrum::Nimbo::ScriptEngine
