#pragma once
#include "engine/core/DescribeCalls.h"
#include "engine/lua/LuaHandle.h"

namespace rt {

// A function of a script, also behind every delegate that a script gives. The same function always comes as the same
// object while anybody holds it. After its environment has ended a call does nothing.
class LuaFunction : public BoxedFunction {
  RT_OBJECT(LuaFunction)
  LuaFunction(Ref<LuaEnvironment> environment, int place, const void* identity)
      : _handle(environment, place, identity) {}

  // An error in the script comes out as a LuaException.
  Box Call(std::span<Box> arguments, const Type* result) override;
  // Passes numbers alone and drops the results, for what is called each frame. The call may drop this object.
  void CallWithNumbers(std::initializer_list<double> numbers);

  bool IsDisposed() const { return !_handle.GetState(); }
  void Dispose() { _handle.Release(); }

 private:
  friend class LuaState;
  LuaHandle _handle;
};

}  // namespace rt
