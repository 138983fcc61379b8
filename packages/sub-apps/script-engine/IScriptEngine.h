#pragma once
#include "engine/tasks/Task.h"
#include "sub-apps/script-engine/HotfixDomain.h"

namespace Kestrum::Nimbo::ScriptEngine {

// The app's part in loading games' code: it knows where the images lie, and which services have to let go of a game.
class IScriptEngineAgent : public rt::Interface {
 public:
  RT_INTERFACE(IScriptEngineAgent)
  // The image of that alias. Empty only when there is nothing to load.
  virtual rt::Task<std::vector<uint8_t>> LoadDllBytes(std::string appId, std::string fileName) = 0;
  // What these throw is logged and stops nothing.
  virtual rt::Task<> OnDomainLoaded(rt::Ref<HotfixDomain> domain) = 0;
  virtual rt::Task<> OnUnloadDomainBefore(rt::Ref<HotfixDomain> domain) = 0;
  virtual rt::Task<> OnUnloadDomainCompleted(rt::Ref<HotfixDomain> domain) = 0;
};

// Turns an app id and an alias into loaded code, and unloads it again.
class IScriptEngine : public rt::Interface {
 public:
  RT_INTERFACE(IScriptEngine)
  virtual rt::Ref<IScriptEngineAgent> GetAgent() const = 0;
  virtual rt::Task<rt::Ref<HotfixDomain>> LoadDomainAsync(std::string appId, std::string alias) = 0;
  virtual rt::Task<> UnloadDomainAsync(rt::Ref<HotfixDomain> domain) = 0;
};

}  // namespace Kestrum::Nimbo::ScriptEngine
