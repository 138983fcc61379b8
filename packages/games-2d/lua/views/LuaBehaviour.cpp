/*
 * Gives a scene component its Lua class. Initialize builds the component's own table, fills it,
 * runs the script to get the class table, and hands both to the class's newWith. The base's
 * OnCreated calls Initialize and then awake, so Initialize has to end with InitFun, which looks up
 * the life functions in the class. ReSetLua sets the new module name first, because the base then
 * ends the old life and runs Initialize again.
 */
#include "games-2d/lua/views/LuaBehaviour.h"

#include "engine/core/text/Text.h"
#include "engine/files/Path.h"
#include "engine/lua/LuaExport.h"
#include "games-2d/lua/LuaManager.h"

using rt::Serializable;
using rt::Serialized;
namespace Kestrum::Framework::Luas {

RT_CLASS(ILuaExtendable);
RT_CLASS(Views::ScriptReference, RT_BASES(rt::ISaveCallbacks), RT_MARK(rt::Serializable), RT_FIELD(text),
         RT_FIELD(filename).With(rt::Serialized), RT_FIELD(path).With(rt::Serialized), RT_FIELD(type));
RT_CLASS(Views::LuaBehaviour, RT_BASES(TLuaBehaviour<rt::Ref<rt::LuaTable>>), RT_FIELD(script), RT_FIELD(variables),
         RT_FIELD(ksVariableses), RT_METHOD(Initialize), RT_METHOD(ReSetLua), RT_METHOD(GetLuaPath),
         RT_METHOD(GetFileName));

}  // namespace Kestrum::Framework::Luas
RT_LUA_ENUM(Kestrum::Framework::Luas::Views::ScriptReferenceType);
RT_LUA(Kestrum::Framework::Luas::Views::ScriptReference, RT_CONSTRUCTOR());
RT_LUA(Kestrum::Framework::Luas::Views::LuaBehaviour);
// What a variable of that kind holds.
RT_LUA(Kestrum::Framework::Luas::Views::Variables::AssetReference);

namespace Kestrum::Framework::Luas::Views {

// Runs before saving and after loading, and drops the source that the type does not use. The path
// stays for both types, as Initialize and GetLuaPath read it either way.
void ScriptReference::Clear() {
  if (type == ScriptReferenceType::Filename)
    text = nullptr;
  else
    filename = std::nullopt;
}

// For a script that is written in the scene. It writes to the component's table, and reads there, then in the globals:
// the class gives that table another metatable.
static rt::Ref<rt::LuaTable> MakeEnvironment(rt::LuaEnvironment& lua, const rt::Ref<rt::LuaTable>& own) {
  // The table returned stays empty, so every read and write of a global in the script goes through
  // its metatable. The test is for nil, not for truth, so a false in the component's table still
  // hides a global of that name.
  constexpr const char* kText = R"(
    local own, globals = ..., _G
    local function read(_, name)
      local value = own[name]
      if value == nil then value = globals[name] end
      return value
    end
    return setmetatable({}, {__index = read, __newindex = own}))";
  return lua.DoString(kText, "LuaBehaviour", nullptr, {own})[0].Get<rt::Ref<rt::LuaTable>>();
}

void LuaBehaviour::Initialize() {
  if (!script) return;
  // Loading makes a reference for every component; one that names nothing is none.
  const bool isModule = script->GetType_() == ScriptReferenceType::Filename;
  if (isModule ? !script->GetFilename() : !script->GetText()) return;
  const rt::Ref<rt::LuaEnvironment> lua = LuaManager::GetInstance()->GetLuaEnvInstance();
  if (!lua) throw rt::InvalidOperationException("no Lua environment for " + GetName());
  const std::string file = script->GetFilename().value_or("");

  scriptEnv = lua->NewTable();
  // The module chunk runs with scriptEnv as its environment and finds `require` itself through
  // this fallback.
  const rt::Ref<rt::LuaTable> fallback = lua->NewTable();
  fallback->Set("__index", lua->GetGlobals());
  scriptEnv->SetMetatable(fallback);
  scriptEnv->Set("sceneObject", GetSceneObject());
  scriptEnv->Set("transform", GetTransform());
  scriptEnv->Set("engineBehaviour", rt::Ref<LuaBehaviour>(this));
  if (script->GetFilename()) {
    // A module's name has dots in place of folders.
    const bool isPath = file.find('/') != std::string::npos;
    // "cards.Hero" gives "Hero", and so does "cards/Hero.lua". Without a dot find_last_of gives
    // npos, and npos + 1 is 0, so the whole name is kept.
    scriptEnv->Set("name",
                   isPath ? rt::Path::GetFileNameWithoutExtension(file) : file.substr(file.find_last_of('.') + 1));
    scriptEnv->Set("path", file);
  }

  // The file name arrives in the chunk as `...`, the argument of require. Lua caches modules, so
  // components naming the same module share one class table; their own state has to live in
  // scriptEnv.
  const std::vector<rt::Box> results =
      lua->DoString(isModule ? "return require(...)" : script->GetText()->GetText(), script->GetPath().value_or(""),
                    isModule ? scriptEnv : MakeEnvironment(*lua, scriptEnv), {file});
  if (results.size() != 1 || !results[0].Is<rt::LuaTable>()) throw rt::Exception("error" + file);
  metatable = results[0].Get<rt::Ref<rt::LuaTable>>();

  auto set = [&](const auto& list) {
    for (const auto& variable : list) {
      if (!variable) continue;
      const std::string name(rt::Trim(variable->GetName()));
      if (!name.empty()) scriptEnv->Set(name, variable->GetValue());
    }
  };
  // These come after the built-in entries and before newWith. A variable called "name" therefore
  // replaces the module's name, a name in both lists keeps the value from ksVariableses, and
  // newWith already sees them all.
  if (variables) set(variables->GetVariables());
  if (ksVariableses) set(ksVariableses->GetVariables());

  using Table = rt::Ref<rt::LuaTable>;
  // Called for its effect only: a result is not taken, so newWith has to set up the very table it
  // is given.
  const auto make = metatable->Get<rt::Action<Table, Table>>("newWith");
  if (!make) throw rt::MissingMemberException("the class " + file + " has no newWith");
  make(metatable, scriptEnv);
  hander = scriptEnv;
  InitFun();
}

// A new reference has the type Filename, so the path works as a module name at once. With a null
// or empty path the present script starts over.
void LuaBehaviour::ReSetLua(std::optional<std::string> path) {
  if (!script) script = rt::New<ScriptReference>();
  if (path && !path->empty()) script->SetFilename(path);
  TLuaBehaviour::ReSetLua(path);
}

std::string LuaBehaviour::GetLuaPath() { return script ? script->GetPath().value_or("") : ""; }
std::string LuaBehaviour::GetFileName() { return script ? script->GetFilename().value_or("") : ""; }

}  // namespace Kestrum::Framework::Luas::Views
