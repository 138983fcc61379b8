#include <benchmark/benchmark.h>

#include <thread>

#include "benchmarks/Comparisons.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/MainLoop.h"
#include "host/stage/Stage.h"
#include "play/story/StoryVideoPlayerEvent.h"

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
  host::Stage stage{{.games = "build/release/games", .installed = {"hall", "story"}}};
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

// Plays the sample story up to its third film. Counts the longest frame within half a second of a change of films, and
// the middle one of all others.
void ChangeOfStorySegment(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  using Kestrum::Nimbo::Story::StoryVideoPlayerEvent;
  World world;
  world.stage.LoadGame("story");
  while (!rt::SceneObject::Find("/StoryPlayer")) rt::MainLoop::RunFrame();
  std::vector<double> frames;
  std::vector<size_t> starts;
  StoryVideoPlayerEvent::GetIns()->VideoStartPlayEvent.Add([&](int32_t) { starts.push_back(frames.size()); });
  constexpr size_t kNear = 15;
  auto& device = rt::GraphicsDevice::Get();
  for (auto _ : state) {
    while (starts.size() < 3 || frames.size() < starts[2] + kNear) {
      const auto start = Clock::now();
      rt::MainLoop::RunFrame();
      device.ReadPixels(device.GetScreen(), {0, 0, 1, 1});
      frames.push_back(std::chrono::duration<double, std::milli>(Clock::now() - start).count());
      std::this_thread::sleep_until(start + std::chrono::milliseconds(33));
    }
  }
  auto longestNear = [&](size_t frame) {
    return *std::max_element(&frames[frame - kNear], &frames[frame + kNear - 1]);
  };
  state.counters["longest_at_change_ms"] = std::max(longestNear(starts[1]), longestNear(starts[2]));
  std::sort(frames.begin() + starts[0] + kNear, frames.begin() + starts[1] - kNear);
  state.counters["ordinary_ms"] = frames[(starts[0] + starts[1]) / 2];
  state.counters["longest_ordinary_ms"] = frames[starts[1] - kNear - 1];
  world.Exit();
}
BENCHMARK(ChangeOfStorySegment)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

const Comparisons comparisons{
    {"the longest frame at a change of films", "ChangeOfStorySegment:longest_at_change_ms", "an ordinary frame",
     "ChangeOfStorySegment:ordinary_ms", 2},
};

}  // namespace
