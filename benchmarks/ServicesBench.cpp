#include <benchmark/benchmark.h>

#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "services/zqv/save/tests/KilledSaves.h"

namespace {

// The app's folders, for as long as a measure runs.
struct Folders {
  Folders() { rt::AppFolders::Set(path + "/app", path + "/data", path + "/cache"); }
  ~Folders() { rt::Directory::Delete(path); }
  std::string path = "/tmp/kestrum-bench-services";
};

// Not a matter of time: a single loss fails it.
void KilledSave(benchmark::State& state) {
  Folders folders;
  rt::SetLogToConsole(false);
  test::KilledSaves saves(500);
  for (auto _ : state) {
    if (std::string loss = saves.KillOne(); !loss.empty()) return state.SkipWithError(loss.c_str());
  }
}
BENCHMARK(KilledSave)->Iterations(500)->Unit(benchmark::kMillisecond)->UseRealTime();

// What the game's thread pays for a change of so many values.
void SaveRegion(benchmark::State& state) {
  Folders folders;
  rt::SetLogToConsole(false);
  auto provider = rt::New<ZQV::Impl::Save::KSJson::KSJsonRegionProvider>();
  auto region = provider->Get("hall", "progress");
  for (int i = 0; i < state.range(0); ++i) region->SetValue("value" + std::to_string(i), i);
  for (auto _ : state) {
    region->SetValue("value0", 1);
    provider->Save();
  }
}
BENCHMARK(SaveRegion)->Arg(10)->Arg(1000);

void ReadRegionValue(benchmark::State& state) {
  Folders folders;
  auto provider = rt::New<ZQV::Impl::Save::KSJson::KSJsonRegionProvider>();
  auto region = provider->Get("hall", "progress");
  region->SetValue("level", 5);
  for (auto _ : state) benchmark::DoNotOptimize(region->GetValue<int>("level"));
}
BENCHMARK(ReadRegionValue);

}  // namespace
