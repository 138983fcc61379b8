#pragma once
#include "engine/core/Object.h"

namespace rt {
class LuaTable;
}

namespace Kestrum::Framework::Luas {

// Implemented by components that a Lua script drives, so that lower packages find their scripts.
class ILuaBehaviour : public rt::Interface {
 public:
  RT_INTERFACE(ILuaBehaviour)
  // Returns the table in which the component's script lives.
  virtual rt::Ref<rt::LuaTable> GetLuaTable() = 0;
  // The script's whole path, and its file name; empty without a script.
  virtual std::string GetLuaPath() = 0;
  virtual std::string GetFileName() = 0;
};

}  // namespace Kestrum::Framework::Luas
