#include <benchmark/benchmark.h>

#include <filesystem>

#include "engine/core/Log.h"
#include "engine/files/AppFolders.h"
#include "engine/modules/ModuleLoader.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Time.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/sub-app-system/tests/LauncherParts.h"

namespace {

using launch_test::SubAppSystem;

std::vector<uint8_t> ReadCove() {
  auto build = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
  return rt::File::ReadAllBytes(build / "test-games/cove.dll.bytes");
}

// Frames without pauses between them: what counts is the work. Files are waited for.
template <class F>
int RunUntil(F isOver) {
  int frames = 0;
  while (!isOver()) {
    bool isFree = rt::OutsideWork::GetCount() == 0 || rt::detail::WaitForPost(0.01);
    rt::Time::MoveManualClock(isFree ? 1.0 / 60 : 0);
    rt::MainLoop::RunFrame();
    frames += isFree;
  }
  return frames;
}

// From the call to the moment the game's scene is ready, with a game installed on disk.
void LaunchSubApp(benchmark::State& state) {
  rt::SetLogToConsole(false);
  const std::string folder = "/tmp/kestrum-bench-launch-" + std::to_string(getpid());
  rt::AppFolders::Set(folder + "/app", folder + "/data", folder + "/cache");
  rt::Time::UseManualClock(true);
  int64_t frames = 0;
  {
    launch_test::App app(folder);
    app.Install("cove", ReadCove(), app.loader->scenes["cove"]);
    for (auto _ : state) {
      SubAppSystem::Launch("cove");
      rt::Ref<launch_test::SubApp> cove = SubAppSystem::GetLoadedSubApps().back();
      frames += RunUntil([&] { return cove->GetIsStarted(); });
      state.PauseTiming();
      RunUntil([] { return !ZQV::Scene::HasSession(); });
      Ferrowick::SWorld::UnloadAllScenes();
      rt::Task<> unloading = cove->UnloadAsync();
      RunUntil([&] { return unloading.IsCompleted(); });
      state.ResumeTiming();
    }
  }
  state.counters["frames"] = benchmark::Counter(frames, benchmark::Counter::kAvgIterations);
  rt::Time::UseManualClock(false);
  rt::MainLoop::Reset();
  rt::Directory::Delete(folder);
}
BENCHMARK(LaunchSubApp)->Unit(benchmark::kMillisecond)->UseRealTime();

// The part of it that the game's code alone takes, and its unloading.
void LoadCodeModule(benchmark::State& state) {
  const std::vector<uint8_t> image = ReadCove();
  for (auto _ : state) rt::ModuleLoader::Unload(rt::ModuleLoader::Load(image));
}
BENCHMARK(LoadCodeModule)->Unit(benchmark::kMillisecond);

}  // namespace
