#include <benchmark/benchmark.h>

#include <thread>

#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/MainLoop.h"
#include "host/stage/Stage.h"

namespace {

// A phone with the first world on it, ready to load it.
struct World {
  World() {
    rt::SetLogToConsole(false);
    rt::GraphicsDevice::Get();
    stage.Start();
    rt::MainLoop::RunFrame();
  }
  void Load() {
    stage.LoadGame("hall");
    while (!rt::SceneObject::Find("/UI_Root/Container/HUDLayer/UI_Hud/Hint/Label")) rt::MainLoop::RunFrame();
  }
  void Exit() {
    stage.ExitGame();
    while (!stage.HasExited()) rt::MainLoop::RunFrame();
  }
  host::Stage stage{{.games = "build/release/games", .installed = {"hall"}}};
};

// The milestones of start-up end with the section's name and its time: "..., 3.5ms". The dearest become counters.
void CountSections(const rt::ScriptedHost& host, benchmark::State& state) {
  for (const std::string& text : host.GetMilestones()) {
    if (text.find("AppStartup.Step") == std::string::npos || !text.ends_with("ms")) continue;
    std::vector<std::string> parts = rt::Split(text, ", ");
    double time = std::atof(parts.back().c_str());
    if (parts.size() > 2 && time >= 1) state.counters[parts[parts.size() - 2] + "_ms"] = time;
  }
}

// From "LoadGame" to the first frame that shows the world. Fades and waits count in the time, not in the processor's.
void LoadFirstWorld(benchmark::State& state) {
  World world;
  for (auto _ : state) {
    world.stage.GetHost().ClearCalls();
    world.Load();
    rt::MainLoop::RunFrame();
    state.PauseTiming();
    CountSections(world.stage.GetHost(), state);
    world.Exit();
    // The host takes a second load within a second for a double tap.
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));
    state.ResumeTiming();
  }
}
BENCHMARK(LoadFirstWorld)->Iterations(3)->Unit(benchmark::kMillisecond)->UseRealTime();

void IdleFrameOfFirstWorld(benchmark::State& state) {
  World world;
  world.Load();
  for (int i = 0; i < 30; ++i) rt::MainLoop::RunFrame();
  for (auto _ : state) rt::MainLoop::RunFrame();
  world.Exit();
}
BENCHMARK(IdleFrameOfFirstWorld)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
