#include "engine/lua/LuaEnvironment.h"

#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/lua/internal/LuaState.h"

namespace rt {

RT_CLASS(LuaEnvironment, RT_BASES(Object));
RT_CLASS(LuaTable, RT_BASES(Object));
RT_CLASS(LuaFunction, RT_BASES(BoxedFunction));

// ---- LuaEnvironment

LuaEnvironment::LuaEnvironment() : _state(new LuaState(*this), &LuaState::Delete) {}
LuaEnvironment::~LuaEnvironment() = default;

bool LuaEnvironment::IsDisposed() const { return _state->IsDisposed(); }

static LuaState& Living(LuaState& state) {
  if (state.IsDisposed()) throw ObjectDisposedException("the Lua environment has ended");
  return state;
}

std::vector<Box> LuaEnvironment::DoString(std::string_view text, const std::string& chunkName,
                                          const Ref<LuaTable>& environment, std::vector<Box> arguments) {
  LuaState& state = Living(*_state);
  const LuaEntry entry(state);
  lua_State* L = state.GetLua();
  const int base = lua_gettop(L);
  if (!LoadText(L, std::string(text), chunkName)) throw LuaException(lua_tostring(L, -1));
  if (environment) {
    state.PushObject(L, environment.GetObject());
    lua_setupvalue(L, -2, 1);  // the chunk's globals
  }
  if (!lua_checkstack(L, int(arguments.size()) + 10)) throw StackOverflowException("too many arguments for a script");
  for (const Box& argument : arguments) state.Push(L, argument);
  state.Call(int(arguments.size()), LUA_MULTRET);
  std::vector<Box> results;
  for (int i = base + 1, end = lua_gettop(L); i <= end; ++i) results.push_back(state.ReadAny(L, i));
  return results;
}

Ref<LuaTable> LuaEnvironment::GetGlobals() {
  LuaState& state = Living(*_state);
  const LuaEntry entry(state);
  lua_pushglobaltable(state.GetLua());
  return state.ReadTable(state.GetLua(), -1);
}

Ref<LuaTable> LuaEnvironment::NewTable() {
  LuaState& state = Living(*_state);
  const LuaEntry entry(state);
  lua_newtable(state.GetLua());
  return state.ReadTable(state.GetLua(), -1);
}

void LuaEnvironment::AddLoader(Loader loader) { Living(*_state).loaders.push_back(std::move(loader)); }

void LuaEnvironment::Tick() {
  // The way in drops what C++ has let go of since.
  if (!_state->IsDisposed()) const LuaEntry entry(*_state);
}

void LuaEnvironment::CollectGarbage() {
  if (_state->IsDisposed()) return;
  const LuaEntry entry(*_state);
  lua_gc(_state->GetLua(), LUA_GCCOLLECT);
}

std::vector<std::string> LuaEnvironment::GetHeldFunctions() const { return _state->GetHeldFunctions(); }

std::vector<std::string> LuaEnvironment::Dispose() {
  if (_state->IsDisposed()) return {};
  const Ref<LuaEnvironment> self(this);
  for (const auto& ending : std::exchange(_state->endings, {})) Guarded([&] { ending.call(); });
  std::vector<std::string> held = GetHeldFunctions();
  // Some are only held by what the scripts have dropped, such as a tween that is over.
  for (size_t before = 0; held.size() != before;) {
    before = held.size();
    CollectGarbage();
    held = GetHeldFunctions();
  }
  _state->Dispose();
  if (held.empty()) return held;
  const std::string text =
      "a Lua environment has ended while these functions of it are still held: " + Join(", ", held);
  if (_isStrict) throw InvalidOperationException(text);
  Log(text);
  return held;
}

// ---- LuaHandle

LuaHandle::LuaHandle(Ref<LuaEnvironment> environment, int place, const void* identity)
    : _environment(std::move(environment)), _place(place), _identity(identity) {}

LuaHandle::~LuaHandle() { Release(); }

LuaState* LuaHandle::GetState() const {
  return !_environment.IsNull() && !_environment->_state->IsDisposed() ? _environment->_state.get() : nullptr;
}

void LuaHandle::Release() {
  if (LuaState* state = GetState()) state->Release(_place, _identity);
  _environment = nullptr;
}

// ---- LuaTable

Box LuaTable::Read(const Box& key, const Type& type) const {
  LuaState* state = _handle.GetState();
  if (!state) return {};
  const LuaEntry entry(*state);
  LuaArguments result;
  const char* wrong = nullptr;
  state->Try([&](lua_State* L) {
    lua_rawgeti(L, LUA_REGISTRYINDEX, _handle.GetPlace());
    state->Push(L, key);
    lua_gettable(L, -2);
    if (lua_isnil(L, -1)) return;
    if (!state->Read(L, -1, type, result)) wrong = luaL_typename(L, -1);
  });
  if (wrong)
    throw InvalidCastException("the script's " + key.ToString() + " is a " + wrong + ", not a " + TypeText(type));
  return result.Get().empty() ? Box() : std::move(result.Get()[0]);
}

void LuaTable::Set(const Box& key, const Box& value) {
  LuaState* state = _handle.GetState();
  if (!state) return;
  const LuaEntry entry(*state);
  state->Try([&](lua_State* L) {
    lua_rawgeti(L, LUA_REGISTRYINDEX, _handle.GetPlace());
    state->Push(L, key);
    state->Push(L, value);
    lua_settable(L, -3);
  });
}

void LuaTable::SetMetatable(const Ref<LuaTable>& metatable) {
  LuaState* state = _handle.GetState();
  if (!state) return;
  const LuaEntry entry(*state);
  lua_State* L = state->GetLua();
  lua_rawgeti(L, LUA_REGISTRYINDEX, _handle.GetPlace());
  state->PushObject(L, metatable.GetObject());
  lua_setmetatable(L, -2);
}

int LuaTable::GetLength() const {
  LuaState* state = _handle.GetState();
  if (!state) return 0;
  const LuaEntry entry(*state);
  lua_rawgeti(state->GetLua(), LUA_REGISTRYINDEX, _handle.GetPlace());
  return int(lua_rawlen(state->GetLua(), -1));
}

// ---- LuaFunction

Box LuaFunction::Call(std::span<Box> arguments, const Type* result) {
  LuaState* state = _handle.GetState();
  if (!state) return {};
  LuaEntry entry(*state);
  entry.MakeRoom(arguments.size());
  const int explainer = entry.GetExplainer();
  lua_State* L = state->GetLua();
  lua_rawgeti(L, LUA_REGISTRYINDEX, _handle.GetPlace());
  for (const Box& argument : arguments) state->Push(L, argument);
  state->Call(int(arguments.size()), result ? 1 : 0, explainer);
  if (!result || lua_isnil(L, -1)) return {};
  LuaArguments value;
  if (!state->Read(L, -1, *result, value))
    throw InvalidCastException("the function at " + state->GetOrigin(_handle) + " gave a " + luaL_typename(L, -1) +
                               ", not a " + TypeText(*result));
  return std::move(value.Get()[0]);
}

void LuaFunction::CallWithNumbers(std::initializer_list<double> numbers) {
  LuaState* state = _handle.GetState();
  if (!state) return;
  LuaEntry entry(*state);
  entry.MakeRoom(numbers.size());
  const int explainer = entry.GetExplainer();
  lua_State* L = state->GetLua();
  lua_rawgeti(L, LUA_REGISTRYINDEX, _handle.GetPlace());
  for (double number : numbers) lua_pushnumber(L, number);
  state->Call(int(numbers.size()), 0, explainer);
}

}  // namespace rt
