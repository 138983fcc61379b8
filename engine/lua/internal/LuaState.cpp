/*
 * Creates and closes a Lua state, makes protected calls into it and keeps C++ references to its
 * tables and functions. Call turns Lua errors into a LuaException, and RaiseLua turns exceptions
 * into Lua errors. Release only queues a reference; the next outermost LuaEntry has DropReleased
 * free its place in the registry. Closing waits until nobody is inside: the last LuaEntry to go
 * calls Leave.
 */
#include "engine/lua/internal/LuaState.h"

namespace rt {

void RaiseLua(lua_State* L, const std::exception& error) {
  std::string text = error.what();
  // An error that has passed through another script names its place already.
  if (!dynamic_cast<const LuaException*>(&error)) {
    if (const auto* own = dynamic_cast<const Exception*>(&error)) text = std::string(own->GetTypeName()) + ": " + text;
    // Level 1 is the caller of the running C function, so the text begins like "Main.lua:12: ".
    // Where no line is known, this pushes an empty text.
    luaL_where(L, 1);
    text.insert(0, lua_tostring(L, -1));
  }
  lua_pushlstring(L, text.data(), text.size());
  lua_error(L);
  std::abort();  // lua_error never returns
}

// ---- References

template <class T>
Ref<T> LuaState::ReadReference(lua_State* L, int index) {
  // The registry keeps the value while its place is held, so its address cannot pass to another
  // one, and reading it again finds the same C++ object.
  const void* identity = lua_topointer(L, index);
  WeakRef<Object>& known = _references[identity];
  if (Ref<Object> alive = known.Lock(); !alive.IsNull()) {
    Ref<T> reference = static_cast<T*>(alive.GetObject());
    if (reference->_handle.GetState()) return reference;
  }
  if (_isDisposed) throw ObjectDisposedException("the script's environment has ended");
  luaL_checkstack(L, 2, nullptr);
  lua_pushvalue(L, index);
  Ref<T> made = New<T>(Ref(&_owner), luaL_ref(L, LUA_REGISTRYINDEX), identity);
  known = made;
  return made;
}

Ref<LuaTable> LuaState::ReadTable(lua_State* L, int index) { return ReadReference<LuaTable>(L, index); }
Ref<LuaFunction> LuaState::ReadFunction(lua_State* L, int index) { return ReadReference<LuaFunction>(L, index); }

LuaHandle* LuaState::FindHandle(Object& object) {
  const Type* type = &object.GetType();
  if (type == &LuaTable::StaticType()) return &static_cast<LuaTable&>(object)._handle;
  return type == &LuaFunction::StaticType() ? &static_cast<LuaFunction&>(object)._handle : nullptr;
}

void LuaState::Release(int place, const void* identity) {
  const std::lock_guard guard(_lock);
  _released.push_back({place, identity});
  _hasReleased = true;
}

void LuaState::DropReleased() {
  if (!_hasReleased) return;
  std::vector<Released> released;
  {
    const std::lock_guard guard(_lock);
    released.swap(_released);
    _hasReleased = false;
  }
  for (const Released& each : released) {
    luaL_unref(_lua, LUA_REGISTRYINDEX, each.place);
    auto known = _references.find(each.identity);
    // The same value may have been read anew since its Release. The entry then belongs to the new
    // reference and stays, while the old place is freed all the same.
    if (known != _references.end() && !known->second.IsAlive()) _references.erase(known);
  }
}

std::string LuaState::GetOrigin(const LuaHandle& function) {
  lua_rawgeti(_lua, LUA_REGISTRYINDEX, function.GetPlace());
  lua_Debug info;
  lua_getinfo(_lua, ">S", &info);
  return std::string(info.short_src) + ":" + std::to_string(info.linedefined);
}

std::vector<std::string> LuaState::GetHeldFunctions() {
  std::vector<std::string> places;
  // Has to come before the LuaEntry, which would work on a null _lua once the state is closed.
  if (_isDisposed) return places;
  const LuaEntry entry(*this);
  for (const auto& [identity, reference] : _references) {
    Ref<Object> object = reference.Lock();
    if (object.IsNull() || &object.GetObject()->GetType() != &LuaFunction::StaticType()) continue;
    const LuaHandle& handle = static_cast<LuaFunction*>(object.GetObject())->_handle;
    if (handle.GetState()) places.push_back(GetOrigin(handle));
  }
  std::sort(places.begin(), places.end());
  return places;
}

// ---- Calls

static int Explain(lua_State* L) {
  const std::string_view text = luaL_tolstring(L, 1, nullptr);
  // An error can pass through several nested calls; the first traceback, nearest to the cause, is
  // kept.
  if (text.find("\nstack traceback:") == std::string_view::npos) luaL_traceback(L, L, lua_tostring(L, -1), 1);
  return 1;
}

void LuaState::Call(int arguments, int results) {
  // Index of the function: with 5 values on the stack and 2 arguments it is 3. The explainer goes
  // in there and the function moves to 4. If the call throws, the explainer stays until the
  // LuaEntry resets the stack.
  const int base = lua_gettop(_lua) - arguments;
  PushExplainer();
  lua_insert(_lua, base);
  Call(arguments, results, base);
  lua_remove(_lua, base);
}

int LuaState::PushExplainer() {
  lua_pushcfunction(_lua, &Explain);
  return lua_gettop(_lua);
}

// Lua counts nested calls for each coroutine alone, so a chain of them could use up the thread's eight megabytes.
static constexpr ptrdiff_t kMostStack = 4 << 20;

void LuaState::Call(int arguments, int results, int explainer) {
  // The thread's stack grows downwards, so this difference is what has been used since the first
  // way in.
  if (_outermost - static_cast<const char*>(__builtin_frame_address(0)) > kMostStack)
    throw StackOverflowException("stack overflow between scripts and the program");
  lua_State* L = _lua;
  if (lua_pcall(L, arguments, results, explainer) == LUA_OK) return;
  size_t size = 0;
  const char* text = lua_tolstring(L, -1, &size);
  // Copied before the pop, after which Lua may free the text.
  std::string message = text ? std::string(text, size) : "unknown error";
  lua_pop(L, 1);
  throw LuaException(std::move(message));
}

void LuaEntry::ThrowTooDeep() { throw StackOverflowException("scripts call each other too deeply"); }

// ---- Life

// An error outside of every call. Lua would end the process.
static int Panic(lua_State* L) {
  const char* text = lua_tostring(L, -1);
  throw LuaException(text ? text : "unknown error");
}

LuaState::LuaState(LuaEnvironment& owner) : _owner(owner), _lua(luaL_newstate()) {
  if (!_lua) throw std::bad_alloc();
  lua_atpanic(_lua, &Panic);
  *static_cast<LuaState**>(lua_getextraspace(_lua)) = this;
  lua_newtable(_lua);
  lua_newtable(_lua);
  lua_pushstring(_lua, "v");
  lua_setfield(_lua, -2, "__mode");
  lua_setmetatable(_lua, -2);
  _objects = luaL_ref(_lua, LUA_REGISTRYINDEX);
  OpenLibraries();
  OpenClasses();
  // An outermost LuaEntry cuts the stack back to height 1, so the explainer must lie in the first
  // slot.
  lua_settop(_lua, 0);
  PushExplainer();  // as LuaEntry::kExplainer
}

// With somebody inside, only the flag is set, and the last LuaEntry comes back here through Leave.
// Finalisers run by lua_close may enter and leave as well; _closing keeps that from closing twice
// or deleting the state too early.
void LuaState::Dispose() {
  _isDisposed = true;
  if (_entered > 0 || _closing != Closing::No) return;
  _closing = Closing::Now;
  // What is let go of here may call back; the state counts as ended by now.
  lua_close(_lua);
  _lua = nullptr;
  // References that are still held keep nothing of it.
  for (const auto& [identity, reference] : std::exchange(_references, {})) {
    const Ref<Object> held = reference.Lock();
    if (!held.IsNull()) FindHandle(*held.GetObject())->Release();
  }
  _classes.clear();
  _statics.clear();
  loaders.clear();
  _closing = Closing::Done;
}

void LuaState::Leave() {
  Dispose();
  if (_isAbandoned && _closing == Closing::Done) delete this;
}

// While somebody is inside, only the flags are set, and the Leave of the last LuaEntry closes and
// deletes the state.
void LuaState::Delete(LuaState* state) {
  state->_isAbandoned = true;
  state->_isDisposed = true;
  if (state->_entered == 0 && state->_closing != Closing::Now) state->Leave();
}

}  // namespace rt
