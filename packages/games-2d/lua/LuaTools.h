#pragma once
#include "engine/core/Box.h"

namespace Kestrum::Framework::LuaDebug {

struct LuaValueInfo {
  RT_RECORD(LuaValueInfo)
  std::string name;
  std::string valueType;
  std::string valueStr;
  bool isValue = false;  // has a listing of its own
};

// Shows the debuggers of scripts what lies in a value of the engine.
class LuaDebugTool {
 public:
  RT_RECORD(LuaDebugTool)
  // Lists the items of an array or list, which must all be there, or the members of anything else. One that cannot be
  // read is "Null".
  static std::vector<LuaValueInfo> getUserDataInfo(rt::Box obj);
};

}  // namespace Kestrum::Framework::LuaDebug
