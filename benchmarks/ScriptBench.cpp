#include <benchmark/benchmark.h>

#include <dlfcn.h>
#include <lua5.4/lauxlib.h>
#include <lua5.4/lualib.h>

#include <cstring>
#include <memory_resource>

#include "benchmarks/Allocations.h"
#include "benchmarks/Comparisons.h"
#include "engine/core/Describe.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "scripting/quilox/variables/VRef.h"

// One frame of 10,000 scripts that each add a number to a variable for ever: as logic units, and as Lua coroutines.
namespace script_bench {

using namespace Quillfox;

constexpr int kScripts = 10000;

class IN_Add : public BasicInstruction {
  RT_OBJECT(IN_Add)
  rt::Ref<IntRef> amount = VRef::Basic::Int(1), sum = VRef::Basic::Int(0);

 protected:
  EvalResult OnEvaluate(const TimeSession&) override {
    sum->SetValue(sum->GetValue() + amount->GetValue());
    return EvalResult::Running;
  }
};

void ScriptFrame_LogicUnits(benchmark::State& state) {
  rt::SceneManager::Reset();
  rt::Ref<IN_Add> last;
  for (int i = 0; i < kScripts; ++i) {
    auto object = rt::New<rt::SceneObject>("script");
    object->SetActive(false);
    object->AddComponent<SimpleLogicContainer>()->GetInnerLogicUnit()->AddInstruction(last = rt::New<IN_Add>());
    object->SetActive(true);
  }
  for (int i = 0; i < 2; ++i) rt::MainLoop::RunFrame();
  int before = last->sum->GetValue();
  {
    Allocations allocations(state);
    for (auto _ : state) rt::MainLoop::RunFrame();
  }
  if (last->sum->GetValue() - before != state.iterations()) state.SkipWithError("the units did not run");
  rt::SceneManager::Reset();
}
BENCHMARK(ScriptFrame_LogicUnits)->Unit(benchmark::kMicrosecond);

// The engine's own share of the frame above.
void ScriptFrame_Empty(benchmark::State& state) {
  rt::SceneManager::Reset();
  Allocations allocations(state);
  for (auto _ : state) rt::MainLoop::RunFrame();
}
BENCHMARK(ScriptFrame_Empty)->Unit(benchmark::kMicrosecond);

// Lua's build for C, which yields by a long jump; the one for C++ that the games link throws instead, and is far
// slower. Both have the same names, so this one is opened by hand.
void* FindInLua(const char* name) {
  static void* library = dlopen("liblua5.4.so.0", RTLD_NOW | RTLD_LOCAL | RTLD_DEEPBIND);
  return dlsym(library, name);
}
#define LUA(function) reinterpret_cast<decltype(&function)>(FindInLua(#function))

// Lua gets fresh memory in one piece: in the holes that the units leave in the heap it would be three times slower.
void* AllocateForLua(void* arena, void* old, size_t oldSize, size_t size) {
  if (size == 0) return nullptr;
  void* memory = static_cast<std::pmr::memory_resource*>(arena)->allocate(size);
  return old ? std::memcpy(memory, old, std::min(oldSize, size)) : memory;
}

// They are resumed from here, which is quicker than from a loop in Lua.
void ScriptFrame_LuaCoroutines(benchmark::State& state) {
  std::pmr::monotonic_buffer_resource arena(16 << 20);
  lua_State* lua = LUA(lua_newstate)(&AllocateForLua, &arena);
  LUA(luaL_openlibs)(lua);
  LUA(lua_checkstack)(lua, kScripts + 10);
  const char* source = R"(
    local self, yield = {amount = 1, sum = 0}, coroutine.yield
    while true do
      self.sum = self.sum + self.amount
      yield()
    end)";
  LUA(luaL_loadstring)(lua, source);
  std::vector<lua_State*> scripts;
  for (int i = 0; i < kScripts; ++i) {
    scripts.push_back(LUA(lua_newthread)(lua));
    LUA(lua_pushvalue)(lua, 1);
    LUA(lua_xmove)(lua, scripts.back(), 1);
  }
  auto resume = LUA(lua_resume);
  for (auto _ : state) {
    for (lua_State* script : scripts) {
      int results;
      if (resume(script, lua, 0, &results) != LUA_YIELD) state.SkipWithError("a coroutine has ended");
    }
  }
  LUA(lua_close)(lua);
}
BENCHMARK(ScriptFrame_LuaCoroutines)->Unit(benchmark::kMicrosecond);

const Comparisons comparisons{
    {"a frame of 10,000 logic units", "ScriptFrame_LogicUnits", "10,000 Lua coroutines", "ScriptFrame_LuaCoroutines",
     1 / 3.0},
};

RT_CLASS(IN_Add, RT_BASES(Quillfox::BasicInstruction), RT_FIELD(amount),
         RT_FIELD(sum).With(Quillfox::WritableAttribute));

}  // namespace script_bench
