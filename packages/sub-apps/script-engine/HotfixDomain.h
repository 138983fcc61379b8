#pragma once
#include "engine/core/Enum.h"
#include "engine/core/Module.h"
#include "engine/tasks/Task.h"

namespace Kestrum::Nimbo::ScriptEngine {

// How far a game's code has come.
enum class DomainState { Created, Started, PrepareDispose, Disposing, Disposed };
RT_ENUM(DomainState, Created, Started, PrepareDispose, Disposing, Disposed)

// The loaded code of one app: it starts the entry class in it, and has it clean up before the code goes.
class HotfixDomain : public rt::Object {
  RT_OBJECT(HotfixDomain)
  // ArgumentException for code that was made for another app.
  HotfixDomain(std::string appId, std::string alias, rt::Ref<rt::Module> assembly, bool isHotUpdateRuntime);
  // The same check of what an image says of itself, before any of its code runs.
  static void CheckAppId(const std::string& appId, const rt::Module::Info& assembly);

  const std::string& GetAppId() const { return _appId; }
  const std::string& GetAlias() const { return _alias; }
  // Null once the code was released.
  virtual rt::Ref<rt::Module> GetAssembly() const { return _assembly; }
  // The number that services keep their marks and handlers of this code by.
  int32_t GetAssemblyHash() const { return _assemblyHash; }
  const std::string& GetAssemblyName() const { return _assemblyName; }
  const std::string& GetAssemblyFullName() const { return _assemblyFullName; }
  // Loaded from bytes, not found in the process.
  bool GetIsHotUpdateRuntime() const { return _isHotUpdateRuntime; }
  const std::string& GetSegmentName() const { return _segmentName; }
  bool GetIsSegment() const { return !_segmentName.empty(); }
  DomainState GetState() const { return _state; }
  void SetState(DomainState value) { _state = value; }
  // Its end has begun.
  bool GetIsGenericDisposed() const { return _state >= DomainState::PrepareDispose; }
  std::string ToString() const override;

  // Returns the type of this full name. Returns null for an unknown name, and once the code was released.
  const rt::Type* GetType(const std::string& typeName) const;
  rt::Ref<rt::Object> CreateInstance(const std::string& typeName) const;
  rt::Ref<rt::Object> CreateInstance(const rt::Type& type) const;
  [[noreturn]] const rt::Type* GetSSceneType() const;
  // Returns the name under which the entry class is looked for first.
  std::string GetAppBehaviourClassName() const;

  // Calls Start(appId, startupOptions) of the entry class, if there is one. What that throws is logged.
  rt::Task<> StartAsync(rt::Box startupOptions);
  bool HasFailedToStart() const { return _hasFailedToStart; }
  // Calls Destory() of a new entry object, so what is to be released has to be static. Also ends all tweens.
  rt::Task<> PreDispose();
  void PostDispose() { _assembly = nullptr; }
  // Makes that call alone. After one that has succeeded it does nothing.
  void HotfixCleanup();
  static void InvokeAotCleanup();

  bool IsDaemon = false;  // stays when the app's other code goes

 private:
  // Returns the app's own entry class, or else the common one. Returns null and logs an error when both are missing.
  const rt::Type* FindEntry(const char* purpose) const;

  const std::string _appId;
  const std::string _alias;
  rt::Ref<rt::Module> _assembly;
  const int32_t _assemblyHash;
  const std::string _assemblyName;
  const std::string _assemblyFullName;
  const bool _isHotUpdateRuntime;
  const std::string _segmentName;
  DomainState _state = DomainState::Created;
  bool _hasFailedToStart = false;
};

}  // namespace Kestrum::Nimbo::ScriptEngine
