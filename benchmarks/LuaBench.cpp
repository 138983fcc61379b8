/*
 * Times calls from Lua into C++ through the engine's binding and through the plain C API, then
 * frames of Lua components and JSON work. RunOurs and RunPlain take the same script text: each
 * runs the chunk once, keeps the function that it returns and times calls of that function alone.
 * Both put a Gauge into the global "gauge", so one script serves both. The table at the end refers
 * to benchmarks by their registered names, so a renamed benchmark has to be renamed there too.
 */
#include <benchmark/benchmark.h>
#include <lua.hpp>

#include "benchmarks/Comparisons.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/lua/LuaExport.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "games-2d/lua/LuaManager.h"

// What scripts pay for the engine's binding, beside the same class bound by hand; Lua components beside plain calls of
// their functions; and the module "cjson" beside Debian's lua-cjson.
namespace {

// Its methods do next to no work, so that the crossing from Lua is what gets timed. Add takes only
// the lowest bit of its argument: a pass over 1 to 1000 raises the sum by 500.
class Gauge : public rt::Object {
  RT_OBJECT(Gauge)
  int Add(int amount) { return _sum += amount & 1; }
  float GetLevel() const { return _level; }
  void SetLevel(float level) { _level = level; }

 private:
  int _sum = 0;
  float _level = 0.5f;
};

}  // namespace

RT_CLASS(Gauge, RT_METHOD(Add), RT_PROPERTY(Level).As("level"));
RT_LUA(Gauge);

namespace {

// ---- The binding by hand: a checked userdata, its methods in a table, its property by name.

Gauge& CheckGauge(lua_State* L) { return **static_cast<rt::Ref<Gauge>*>(luaL_checkudata(L, 1, "Gauge")); }

int AddByHand(lua_State* L) {
  lua_pushinteger(L, CheckGauge(L).Add(int(luaL_checkinteger(L, 2))));
  return 1;
}
// Upvalue 1 is the table of methods. The raw lookup replaces the copied key with what it finds, so
// a method is returned from the top of the stack. For g:Add the lookup succeeds at once; for
// g.level it gives nil and the name is compared. Another name returns no values, which the script
// sees as nil.
int IndexByHand(lua_State* L) {
  Gauge& gauge = CheckGauge(L);
  lua_pushvalue(L, 2);
  if (lua_rawget(L, lua_upvalueindex(1)) != LUA_TNIL) return 1;
  if (std::strcmp(luaL_checkstring(L, 2), "level") != 0) return 0;
  lua_pushnumber(L, gauge.GetLevel());
  return 1;
}
// Ends only the Ref, which gives back its hold on the Gauge. The memory around it belongs to Lua,
// which frees it itself.
int EndByHand(lua_State* L) {
  static_cast<rt::Ref<Gauge>*>(lua_touserdata(L, 1))->~Ref();
  return 0;
}

struct PlainLua {
  PlainLua() {
    luaL_openlibs(L);
    // The metatable stays at the bottom of the stack while it is filled. The closure takes the
    // table of methods off the stack as its upvalue, so "__index" is then set on the metatable at
    // -2. "__gc" has to be there before luaL_setmetatable, since Lua marks an object for
    // finalizing at that moment.
    luaL_newmetatable(L, "Gauge");
    lua_pushcfunction(L, &EndByHand);
    lua_setfield(L, -2, "__gc");
    lua_newtable(L);
    lua_pushcfunction(L, &AddByHand);
    lua_setfield(L, -2, "Add");
    lua_pushcclosure(L, &IndexByHand, 1);
    lua_setfield(L, -2, "__index");
    new (lua_newuserdatauv(L, sizeof(rt::Ref<Gauge>), 0)) rt::Ref<Gauge>(rt::New<Gauge>());
    luaL_setmetatable(L, "Gauge");
    lua_setglobal(L, "gauge");
  }
  // Closing the state also finalizes the gauge, through EndByHand.
  ~PlainLua() { lua_close(L); }
  // Leaves the chunk's result on the stack.
  bool Load(const char* script) { return luaL_dostring(L, script) == LUA_OK; }
  // Initialized before the constructor's body runs, which already needs it.
  lua_State* const L = luaL_newstate();
};

// The scripts below have the same number written in their loops, and the two must change together.
// It is also the number of components and functions further down.
constexpr int kCalls = 1000;
constexpr const char* kAdd = "local g = gauge return function() for i = 1, 1000 do g:Add(i) end end";
constexpr const char* kLevel =
    "local g = gauge return function() local s = 0 for i = 1, 1000 do s = s + g.level end end";

void RunPlain(benchmark::State& state, const char* script, int calls = kCalls) {
  PlainLua lua;
  if (!lua.Load(script)) return state.SkipWithError(lua_tostring(lua.L, -1));
  for (auto _ : state) {
    // lua_call takes the function off the stack, so a copy is called and the original stays on top
    // for the next pass.
    lua_pushvalue(lua.L, -1);
    lua_call(lua.L, 0, 0);
  }
  state.SetItemsProcessed(state.iterations() * calls);
}
void RunOurs(benchmark::State& state, const char* script, int calls = kCalls) {
  auto lua = rt::New<rt::LuaEnvironment>();
  lua->GetGlobals()->Set("gauge", rt::New<Gauge>());
  const auto function = lua->DoString(script)[0].Get<rt::Ref<rt::LuaFunction>>();
  for (auto _ : state) function->Call({}, nullptr);
  state.SetItemsProcessed(state.iterations() * calls);
  lua->Dispose();
}

BENCHMARK_CAPTURE(RunOurs, LuaMethod, kAdd);
BENCHMARK_CAPTURE(RunPlain, LuaMethodByHand, kAdd);
BENCHMARK_CAPTURE(RunOurs, LuaProperty, kLevel);
BENCHMARK_CAPTURE(RunPlain, LuaPropertyByHand, kLevel);

// ---- Components

constexpr const char* kUpdate = "local sum = 0 return function(delta, unscaled) sum = sum + delta end";

// A frame with a thousand components that each have a function of their own.
void LuaComponents(benchmark::State& state) {
  auto lua = rt::New<rt::LuaEnvironment>();
  for (int i = 0; i < kCalls; ++i) {
    // Each run of the chunk gives a new closure with a sum of its own. The global is replaced on
    // every pass, so OnInit has to follow within the same pass.
    lua->GetGlobals()->Set("Update", lua->DoString(kUpdate)[0]);
    rt::New<rt::SceneObject>("card")->AddComponent<Kestrum::Framework::Luas::LuaUpdater>()->OnInit(lua);
  }
  for (auto _ : state) rt::MainLoop::RunFrame();
  state.SetItemsProcessed(state.iterations() * kCalls);
  // The components go before the environment that their functions live in.
  rt::SceneManager::Reset();
  lua->Dispose();
}
BENCHMARK(LuaComponents);

// Level 1 starts the trace at the function that failed and leaves out this handler.
int ExplainError(lua_State* L) {
  luaL_traceback(L, L, lua_tostring(L, 1), 1);
  return 1;
}

void LuaFunctionsDirectly(benchmark::State& state) {
  PlainLua lua;
  lua_State* L = lua.L;
  std::vector<int> functions;
  for (int i = 0; i < kCalls; ++i) {
    lua.Load(kUpdate);
    // Takes the function off the stack and holds it in the registry, where it can't be collected.
    functions.push_back(luaL_ref(L, LUA_REGISTRYINDEX));
  }
  for (auto _ : state) {
    for (int function : functions) {
      lua_pushcfunction(L, &ExplainError);
      // The handler lies below the function and its two arguments, and lua_pcall wants its index.
      // A successful call removes the function and the arguments and leaves the handler, which the
      // pop then removes, so the stack is level again for the next function.
      const int explainer = lua_gettop(L);
      lua_rawgeti(L, LUA_REGISTRYINDEX, function);
      lua_pushnumber(L, 0.02);
      lua_pushnumber(L, 0.02);
      lua_pcall(L, 2, 0, explainer);
      lua_pop(L, 1);
    }
  }
  state.SetItemsProcessed(state.iterations() * kCalls);
}
BENCHMARK(LuaFunctionsDirectly);

// ---- JSON

constexpr const char* kJson = R"(
  local json = require('cjson')
  local list = {}
  for i = 1, 100 do
    list[i] = {id = i, name = 'card ' .. i, place = {x = i * 0.25, y = -i * 1.5}, tags = {'red', 'a "quoted" one'}, open = i % 2 == 0}
  end
  local text = json.encode(list)
)";
// The list and its text are built by the chunk itself, so only the returned function's encoding is
// timed.
const std::string kEncode = std::string(kJson) + "return function() json.encode(list) end";
const std::string kDecode = std::string(kJson) + "return function() json.decode(text) end";

// One call handles the whole list, so an item here is a document of 100 cards.
BENCHMARK_CAPTURE(RunOurs, JsonEncode, kEncode.c_str(), 1);
BENCHMARK_CAPTURE(RunPlain, JsonEncodeByLuaCjson, kEncode.c_str(), 1);
BENCHMARK_CAPTURE(RunOurs, JsonDecode, kDecode.c_str(), 1);
BENCHMARK_CAPTURE(RunPlain, JsonDecodeByLuaCjson, kDecode.c_str(), 1);

const Comparisons comparisons{
    {"a method called from Lua", "RunOurs/LuaMethod", "bound by hand", "RunPlain/LuaMethodByHand", 2},
    {"a property read from Lua", "RunOurs/LuaProperty", "bound by hand", "RunPlain/LuaPropertyByHand", 2},
    {"a frame of 1,000 Lua components", "LuaComponents", "their functions called by hand", "LuaFunctionsDirectly", 2},
    {"JSON written in Lua", "RunOurs/JsonEncode", "lua-cjson", "RunPlain/JsonEncodeByLuaCjson", 1.2},
    {"JSON read in Lua", "RunOurs/JsonDecode", "lua-cjson", "RunPlain/JsonDecodeByLuaCjson", 1.2},
};

}  // namespace
