#pragma once
#include "engine/core/Enum.h"
#include "engine/core/Module.h"
#include "engine/tasks/Task.h"

namespace Kestrum::Nimbo::ScriptEngine {

// How far a game's code has come.
enum class DomainState { Created, Started, PrepareDispose, Disposing, Disposed };
RT_ENUM(DomainState, Created, Started, PrepareDispose, Disposing, Disposed)

// A game's loaded code, as the scene runtime sees it.
class IHotfixDomain : public rt::Interface {
 public:
  RT_INTERFACE(IHotfixDomain)
  virtual const std::string& GetAppId() const = 0;
  virtual DomainState GetState() const = 0;
  // Returns the loaded module, or null once the code was released.
  virtual rt::Ref<rt::Module> GetAssembly() const = 0;
  virtual const std::string& GetAssemblyFullName() const = 0;
  // Returns the type of this full name. Returns null for an unknown name, and once the code was released.
  virtual const rt::Type* GetType(const std::string& typeName) const = 0;
  virtual rt::Ref<rt::Object> CreateInstance(const rt::Type& type) const = 0;
};

// Finds the code of apps for the scene runtime. Whoever loads it fills this in when it starts, and takes it back when
// it is cleared.
class IHotfixDomains : public rt::Interface {
 public:
  RT_INTERFACE(IHotfixDomains)
  static rt::Ref<IHotfixDomains> Current;

  // An app's own code, and its resident code. None while it is not loaded.
  virtual rt::Ref<IHotfixDomain> GetHotfixDomain(const std::string& appId) = 0;
  virtual rt::Ref<IHotfixDomain> GetDamonDomain(const std::string& appId) = 0;
  // Loads the app's resident code and returns its domain. Returns null for an app without resident code.
  virtual rt::Task<rt::Ref<IHotfixDomain>> LoadDaemonAsync(std::string appId) = 0;
  virtual rt::Task<> UnloadDaemon(std::string appId) = 0;
};

}  // namespace Kestrum::Nimbo::ScriptEngine
