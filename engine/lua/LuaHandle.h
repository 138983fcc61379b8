#pragma once
#include "engine/core/Object.h"

namespace rt {

class LuaEnvironment;
class LuaState;

// Keeps one table or function of an environment.
class LuaHandle {
 public:
  LuaHandle(Ref<LuaEnvironment> environment, int place, const void* identity);
  LuaHandle(const LuaHandle&) = delete;
  ~LuaHandle();

  // Null once the environment has ended or the handle was released.
  LuaState* GetState() const;
  int GetPlace() const { return _place; }
  const void* GetIdentity() const { return _identity; }
  void Release();

 private:
  Ref<LuaEnvironment> _environment;
  int _place;  // in Lua's registry
  const void* _identity;
};

}  // namespace rt
