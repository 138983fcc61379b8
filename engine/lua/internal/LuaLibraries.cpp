#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/lua/internal/LuaState.h"

// What scripts find beside the exported classes: Lua's libraries without everything that reaches files, programs,
// compiled chunks or the binding's own tables.
namespace rt {
namespace {

int Print(lua_State* L) {
  std::string line;
  for (int i = 1, count = lua_gettop(L); i <= count; ++i) {
    if (i > 1) line += '\t';
    size_t size = 0;
    const char* text = luaL_tolstring(L, i, &size);
    line.append(text, size);
    lua_pop(L, 1);
  }
  Log(line);
  return 0;
}

// load(chunk, name, mode, environment), for text alone.
int Load(lua_State* L) {
  if (lua_gettop(L) < 3) lua_settop(L, 3);
  lua_pushstring(L, "t");
  lua_replace(L, 3);
  lua_pushvalue(L, lua_upvalueindex(1));
  lua_insert(L, 1);
  lua_call(L, lua_gettop(L) - 1, LUA_MULTRET);
  return lua_gettop(L);
}

// ipairs(list). The engine's lists begin at 0, where Lua's own would leave out the first item.
int WalkList(lua_State* L) {
  lua_settop(L, 1);
  if (luaL_getmetafield(L, 1, "__ipairs") == LUA_TNIL) lua_pushvalue(L, lua_upvalueindex(1));
  lua_insert(L, 1);
  lua_call(L, 1, 3);
  return 3;
}

// Leaves the function that makes a module on the stack, and where its script lies.
void PushMaker(lua_State* L, const std::string& module) {
  lua_getfield(L, LUA_REGISTRYINDEX, LUA_PRELOAD_TABLE);
  if (lua_getfield(L, -1, module.c_str()) != LUA_TNIL) return lua_pushnil(L);
  // A loader may come to add another.
  const auto loaders = LuaState::Of(L).loaders;
  for (const LuaEnvironment::Loader& loader : loaders) {
    std::string path = module;
    const std::optional<std::vector<uint8_t>> script = loader(path);
    if (!script) continue;
    if (!LoadText(L, std::string(script->begin(), script->end()), path))
      throw LuaException("cannot load '" + module + "': " + lua_tostring(L, -1));
    lua_pushlstring(L, path.data(), path.size());
    return;
  }
  luaL_error(L, "module '%s' not found: no loader has it", module.c_str());
}

// Lua's own would also give where the script lies, which ends up in the caller's next argument or result.
int Require(lua_State* L) {
  const std::string module = luaL_checkstring(L, 1);
  lua_settop(L, 1);
  lua_getfield(L, LUA_REGISTRYINDEX, LUA_LOADED_TABLE);
  lua_getfield(L, 2, module.c_str());
  if (lua_toboolean(L, -1)) return 1;
  PushMaker(L, module);
  lua_pushvalue(L, 1);
  lua_insert(L, -2);
  lua_call(L, 2, 1);
  // The script may have entered itself, and need not return anything.
  if (lua_isnil(L, -1) && lua_getfield(L, 2, module.c_str()) == LUA_TNIL) lua_pushboolean(L, true);
  lua_pushvalue(L, -1);
  lua_setfield(L, 2, module.c_str());
  return 1;
}

void Keep(lua_State* L, const char* library, std::initializer_list<const char*> names) {
  lua_getglobal(L, library);
  lua_newtable(L);
  for (const char* name : names) {
    lua_getfield(L, -2, name);
    lua_setfield(L, -2, name);
  }
  lua_pushvalue(L, -1);
  lua_setglobal(L, library);
  lua_getfield(L, LUA_REGISTRYINDEX, LUA_LOADED_TABLE);
  lua_insert(L, -2);
  lua_setfield(L, -2, library);
  lua_pop(L, 2);
}

void Remove(lua_State* L, const char* library, std::initializer_list<const char*> names) {
  lua_getglobal(L, library);
  for (const char* name : names) {
    lua_pushnil(L);
    lua_setfield(L, -2, name);
  }
  lua_pop(L, 1);
}

// Errors in finalisers, and what scripts say by warn(), come here in pieces.
void Warn(void* state, const char* piece, int goesOn) {
  std::string& text = static_cast<LuaState*>(state)->warning;
  text += piece;
  if (goesOn) return;
  const std::string line = std::exchange(text, {});
  if (!line.starts_with('@')) LogWarning(line);
}

}  // namespace

bool LoadText(lua_State* L, std::string text, const std::string& chunkName) {
  text = DecodeText(std::move(text));
  return luaL_loadbufferx(L, text.data(), text.size(), ("@" + chunkName).c_str(), "t") == LUA_OK;
}

void LuaState::OpenLibraries() {
  lua_State* L = _lua;
  lua_setwarnf(L, &Warn, this);
  const luaL_Reg libraries[] = {
      {LUA_GNAME, luaopen_base},       {LUA_LOADLIBNAME, luaopen_package}, {LUA_COLIBNAME, luaopen_coroutine},
      {LUA_TABLIBNAME, luaopen_table}, {LUA_OSLIBNAME, luaopen_os},        {LUA_STRLIBNAME, luaopen_string},
      {LUA_MATHLIBNAME, luaopen_math}, {LUA_UTF8LIBNAME, luaopen_utf8},    {LUA_DBLIBNAME, luaopen_debug}};
  for (const luaL_Reg& library : libraries) {
    luaL_requiref(L, library.name, library.func, 1);
    lua_pop(L, 1);
  }
  Keep(L, LUA_OSLIBNAME, {"clock", "date", "difftime", "time"});
  Keep(L, LUA_DBLIBNAME, {"traceback"});
  Remove(L, LUA_GNAME, {"dofile", "loadfile"});
  Remove(L, LUA_STRLIBNAME, {"dump"});
  Remove(L, LUA_LOADLIBNAME, {"loadlib", "searchers", "searchpath", "path", "cpath", "config"});
  lua_register(L, "print", &Guard<Print>);
  lua_register(L, "require", &Guard<Require>);
  for (const auto& [name, function] : {std::pair("load", &Load), {"ipairs", &WalkList}}) {
    lua_getglobal(L, name);
    lua_pushcclosure(L, function, 1);
    lua_setglobal(L, name);
  }
  lua_getfield(L, LUA_REGISTRYINDEX, LUA_PRELOAD_TABLE);
  lua_pushcfunction(L, &Guard<OpenJson>);
  lua_setfield(L, -2, "cjson");
  lua_pop(L, 1);
}

}  // namespace rt
