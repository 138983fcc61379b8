#pragma once
#include "engine/core/Exception.h"
#include "engine/lua/LuaFunction.h"
#include "engine/lua/LuaTable.h"

namespace rt {

class LuaState;

// A world of Lua scripts with its own globals. Each game gets a new one.
//
//   auto lua = New<LuaEnvironment>();
//   lua->AddLoader([](std::string& name) { return ReadScript(name); });       what `require` asks, in this order
//   lua->DoString("require('Main').start(...)", "boot", nullptr, {"farm"});
//   auto update = lua->GetGlobals()->Get<Action<float>>("Update");             null where the script has none
//   lua->Dispose();
//
// Scripts reach the classes that LuaExport.h shows them, the standard libraries and the module "cjson"; no files, no
// programs and no compiled chunks. An error in a script comes out as a LuaException that holds its name, line and
// trace. Tables and functions may be kept past the end of the environment: they are then empty and do nothing.
// Main thread only, but for the release of references.
class LuaEnvironment : public Object {
  RT_OBJECT(LuaEnvironment)
  LuaEnvironment();
  ~LuaEnvironment() override;

  // Runs the text and gives what it returns. The chunk's globals lie in `environment`, or in the global table; its
  // "..." are the arguments.
  std::vector<Box> DoString(std::string_view text, const std::string& chunkName = "chunk",
                            const Ref<LuaTable>& environment = nullptr, std::vector<Box> arguments = {});
  Ref<LuaTable> GetGlobals();
  Ref<LuaTable> NewTable();

  // Gives the script's source text, or none for what it does not have. It gets the name that the script asked for and
  // may write the script's path over it, which errors then show.
  using Loader = Delegate<std::optional<std::vector<uint8_t>>(std::string& name)>;
  void AddLoader(Loader loader);

  // The upkeep of a frame.
  void Tick();
  void CollectGarbage();

  // Ends it; a second call does nothing. While one of its scripts runs, that script goes on to its end first. Strict:
  // throws InvalidOperationException afterwards when something still holds functions of it; otherwise that is logged,
  // and those are returned as GetHeldFunctions() tells them.
  std::vector<std::string> Dispose();
  bool IsDisposed() const;
  void SetStrict(bool strict) { _isStrict = strict; }
  // Where the functions that C++ holds were written, as "Main.lua:12".
  std::vector<std::string> GetHeldFunctions() const;

 private:
  friend class LuaHandle;
  const std::unique_ptr<LuaState, void (*)(LuaState*)> _state;
  bool _isStrict = false;
};

// An error in a script. The message begins with the script and line and ends with Lua's trace.
RT_EXCEPTION(LuaException, Exception);

}  // namespace rt
