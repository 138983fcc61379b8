#pragma once
#include "sub-apps/script-engine/IScriptEngine.h"

namespace Kestrum::Nimbo::ScriptEngine {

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
