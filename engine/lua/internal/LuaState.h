#pragma once
#include <lua.hpp>

#include <deque>
#include <mutex>
#include <unordered_map>

#include "engine/files/ScriptFiles.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/lua/LuaExport.h"

namespace rt {

struct LuaClass;

// A type as messages to script authors call it.
std::string TypeText(const Type& type);

// What a name means on the objects of a class, or on the class itself. All look-ups are done before the first call.
struct LuaName {
  struct Call {
    const Member* member;
    const Type* owner;
    ptrdiff_t offset;  // from the object's own class to the owner
    std::vector<const Type*> parameters;
    bool isForDestroyed;  // declared for every object
  };
  std::string name;
  LuaClass* parent;
  std::vector<Call> calls;
  // Of a field or property: the member, or a method GetX or SetX that stands for it.
  const Member* value = nullptr;
  const Type* type = nullptr;
  ptrdiff_t offset = 0;
  Call getter{};
  const LuaName* setter = nullptr;
};

// A class as one environment sees it.
struct LuaClass {
  const Type& type;
  int metatable = LUA_NOREF;
  std::deque<LuaName> names;
};

// What a userdata holds: a reference to an object, or a value of its own behind this head. Scripts have no other ones.
struct LuaValue {
  LuaClass* parent;
  void* self;  // null once it is finalised
  Ref<Object> object;

  // Null for anything else.
  static LuaValue* At(lua_State* L, int index) {
    return lua_type(L, index) == LUA_TUSERDATA ? static_cast<LuaValue*>(lua_touserdata(L, index)) : nullptr;
  }
};

inline bool IsDelegate(const Type& type) { return type.GetKind() == Kind::Opaque && type.GetName() == "Delegate"; }

// The boxes of one call, made in place.
class LuaArguments {
 public:
  static constexpr size_t kMost = 16;
  LuaArguments() = default;
  LuaArguments(const LuaArguments&) = delete;
  ~LuaArguments() { Clear(); }
  void Clear() {
    while (_count > 0) (*this)[--_count].~Box();
  }
  template <class... A>
  void Add(A&&... value) {
    ::new (&(*this)[_count]) Box(std::forward<A>(value)...);
    ++_count;
  }
  std::span<Box> Get() { return {&(*this)[0], _count}; }

 private:
  Box& operator[](size_t i) { return reinterpret_cast<Box*>(_bytes)[i]; }
  alignas(Box) std::byte _bytes[kMost * sizeof(Box)];
  size_t _count = 0;
};

// The Lua side of an environment.
class LuaState {
 public:
  explicit LuaState(LuaEnvironment& owner);
  // In place of `delete`: whoever is inside now does it on his way out.
  static void Delete(LuaState* state);
  static LuaState& Of(lua_State* L) { return **static_cast<LuaState**>(lua_getextraspace(L)); }

  lua_State* GetLua() const { return _lua; }
  bool IsDisposed() const { return _isDisposed; }
  // Closes at once, or when the last way in is left.
  void Dispose();

  // Puts one value on the stack.
  void Push(lua_State* L, const Box& value);
  void Push(lua_State* L, const Type& type, const void* value);
  void PushObject(lua_State* L, Object* object);
  // The table that stands for a class in scripts; and the class that a table stands for, or null.
  void PushClass(lua_State* L, const Type& type);
  static const Type* ReadClass(lua_State* L, int index);

  // Adds a box of the type with the value at `index`. False when it is none of that type; nothing is added then.
  // Strict: no text of a number, and none of a missing argument.
  bool Read(lua_State* L, int index, const Type& type, LuaArguments& to, bool isStrict = false);
  Box ReadAny(lua_State* L, int index);

  // Calls the function under so many arguments, and leaves that many results. Throws a LuaException, or a
  // StackOverflowException where scripts and C++ have called each other too deeply.
  void Call(int arguments, int results);
  // The same in less time, for callers who have LuaEntry::GetExplainer() below the function.
  void Call(int arguments, int results, int explainer);
  // Runs the body so that a Lua error in it becomes a LuaException.
  template <class F>
  void Try(F body) {
    lua_pushcfunction(_lua, &RunBody<F>);
    lua_pushlightuserdata(_lua, &body);
    Call(1, 0);
  }

  Ref<LuaTable> ReadTable(lua_State* L, int index);
  Ref<LuaFunction> ReadFunction(lua_State* L, int index);
  // Of a table or function; null for all other objects.
  static LuaHandle* FindHandle(Object& object);
  void Release(int place, const void* identity);
  void DropReleased();
  std::vector<std::string> GetHeldFunctions();
  // Where a function was written, as "Main.lua:12".
  std::string GetOrigin(const LuaHandle& function);

  std::vector<LuaEnvironment::Loader> loaders;
  std::string warning;            // as far as it has come
  struct Ending {
    Action<> call;
    const void* reason;
    Ref<Object> function;
  };
  std::vector<Ending> endings;  // called when its owner ends it

 private:
  friend class LuaEntry;
  ~LuaState() = default;
  void Leave();
  int PushExplainer();
  template <class F>
  static int RunBody(lua_State* L);
  template <class T>
  Ref<T> ReadReference(lua_State* L, int index);
  void OpenLibraries();
  void OpenClasses();
  static int ResolveName(lua_State* L);

  LuaClass& GetClass(lua_State* L, const Type& type, void* self, Object* object);
  void PushNames(lua_State* L, LuaClass& parent);
  LuaValue* NewValue(lua_State* L, LuaClass& parent, size_t size, size_t alignment);
  void PushCopy(lua_State* L, const Type& type, const void* value);
  bool ReadList(lua_State* L, int index, const Type& type, LuaArguments& to);
  bool ReadMap(lua_State* L, int index, const Type& type, LuaArguments& to);

  LuaEnvironment& _owner;
  lua_State* _lua = nullptr;
  std::atomic<bool> _isDisposed = false;
  enum class Closing { No, Now, Done } _closing = Closing::No;
  bool _isAbandoned = false;  // its owner is gone
  int _entered = 0;
  const char* _outermost = nullptr;  // where the thread's stack stood at the first way in
  int _objects = LUA_NOREF;  // the userdata of objects, by address and held weakly
  std::unordered_map<const Type*, std::unique_ptr<LuaClass>> _classes;
  std::unordered_map<const Type*, std::unique_ptr<LuaClass>> _statics;
  std::unordered_map<const void*, WeakRef<Object>> _references;

  struct Released {
    int place;
    const void* identity;
  };
  std::mutex _lock;
  std::vector<Released> _released;
  std::atomic<bool> _hasReleased = false;
};

// A way in from C++. It leaves the stack as it was, and the state stays until the last way in is left, even when its
// owner goes meanwhile.
class LuaEntry {
 public:
  explicit LuaEntry(LuaState& state)
      : _state(state), _isOutermost(state._entered++ == 0), _top(_isOutermost ? kExplainer : lua_gettop(state._lua)) {
    if (!_isOutermost) return;
    state._outermost = static_cast<const char*>(__builtin_frame_address(0));
    if (state._hasReleased.load(std::memory_order_relaxed)) state.DropReleased();
  }
  LuaEntry(const LuaEntry&) = delete;
  ~LuaEntry() {
    lua_settop(_state._lua, _top);
    if (--_state._entered == 0 && _state._isDisposed) _state.Leave();
  }

  // Makes room for a call under so many arguments. Throws a StackOverflowException where there is none.
  void MakeRoom(size_t arguments) {
    if (_isOutermost && arguments <= LUA_MINSTACK / 2) return;  // Lua promises more
    if (!lua_checkstack(_state._lua, int(arguments) + 10)) ThrowTooDeep();
  }
  // Where the function lies that explains errors. To be asked for before the function to call is pushed.
  int GetExplainer() { return _isOutermost ? kExplainer : _state.PushExplainer(); }

 private:
  [[noreturn]] static void ThrowTooDeep();

  static constexpr int kExplainer = 1;  // all that the stack holds while nobody is inside
  LuaState& _state;
  const bool _isOutermost;
  const int _top;
  const ScriptFiles::OwnWork _noOwnWork{false};
};

// Raises a Lua error that begins with the script and line which made the call.
[[noreturn]] void RaiseLua(lua_State* L, const std::exception& error);

// A C++ function as scripts call it: what it throws becomes a Lua error.
template <int (*F)(lua_State*)>
int Guard(lua_State* L) {
  try {
    return F(L);
  } catch (const std::exception& error) {
    RaiseLua(L, error);
  }
}

template <class F>
int LuaState::RunBody(lua_State* L) {
  return Guard<+[](lua_State* L) {
    F* body = static_cast<F*>(lua_touserdata(L, 1));
    (*body)(L);
    return 0;
  }>(L);
}

// Leaves a chunk's function on the stack, or else returns false and leaves what is wrong with its text.
bool LoadText(lua_State* L, std::string text, const std::string& chunkName);
int OpenJson(lua_State* L);  // the module "cjson"

}  // namespace rt
