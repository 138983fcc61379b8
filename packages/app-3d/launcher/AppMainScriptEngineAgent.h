#pragma once
#include "sub-apps/script-engine/IScriptEngine.h"

namespace App::Main {

// Reads games' code from their folders, and makes all services of the app let go of it before it is unloaded.
class AppMainScriptEngineAgent : public rt::Object, public ::Kestrum::Nimbo::ScriptEngine::IScriptEngineAgent {
  RT_OBJECT(AppMainScriptEngineAgent)
  using Domain = rt::Ref<::Kestrum::Nimbo::ScriptEngine::HotfixDomain>;
  // FileNotFoundException where an app has no such code. Resident code may be missing.
  rt::Task<std::vector<uint8_t>> LoadDllBytes(std::string appId, std::string fileName) override;
  rt::Task<> OnDomainLoaded(Domain domain) override;
  rt::Task<> OnUnloadDomainBefore(Domain domain) override;
  rt::Task<> OnUnloadDomainCompleted(Domain domain) override;
};

}  // namespace App::Main
