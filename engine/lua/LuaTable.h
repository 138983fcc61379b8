#pragma once
#include "engine/core/Box.h"
#include "engine/lua/LuaHandle.h"

namespace rt {

// A table of a script. The same table always comes as the same object while anybody holds it. After its environment has
// ended, or Dispose, it reads as empty and takes nothing.
class LuaTable : public Object {
  RT_OBJECT(LuaTable)
  LuaTable(Ref<LuaEnvironment> environment, int place, const void* identity) : _handle(environment, place, identity) {}

  // Reads and writes as the script does, metatables included. Empty for nil.
  Box Get(const Box& key) const { return Read(key, TypeOf<Box>()); }
  // As a T; a function can be read as any delegate. T's default for nil, InvalidCastException for what is no T.
  template <class T>
  T Get(const Box& key) const {
    Box value = Read(key, TypeOf<T>());
    return value.IsEmpty() ? T() : value.Get<T>();
  }
  void Set(const Box& key, const Box& value);
  void SetMetatable(const Ref<LuaTable>& metatable);
  int GetLength() const;

  bool IsDisposed() const { return !_handle.GetState(); }
  void Dispose() { _handle.Release(); }

 private:
  friend class LuaState;
  Box Read(const Box& key, const Type& type) const;
  LuaHandle _handle;
};

}  // namespace rt
