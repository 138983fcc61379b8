/*
 * Times how long the hall takes to reach the screen by two ways, once through the whole app's
 * stage and once with just the device, module, catalog, pipeline and scene. Both ways end in
 * ShowScene, which runs frames until an object of the scene exists and then draws once more.
 * FreshProcess runs each measurement in a child process and hands back the seconds, which become
 * the iteration's manual time. A result of 0 stands for failure throughout.
 */
#include <benchmark/benchmark.h>

#include <chrono>

#include "benchmarks/Comparisons.h"
#include "benchmarks/FreshProcess.h"
#include "engine/assets/Assets.h"
#include "engine/core/Log.h"
#include "engine/files/File.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/modules/ModuleLoader.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/MainLoop.h"
#include "host/stage/Stage.h"
#include "rendering/marpin/pipeline/MarpinRenderPipeline.h"

// From "LoadGame" to the first picture of the hall, against a bare program that opens the device and shows the same
// scene through the same pipeline.
namespace {

using Clock = std::chrono::steady_clock;
const std::string kGames = "build/release/games";

// Shows the frame in which the scene has begun, and returns the seconds since then.
double ShowScene(Clock::time_point start) {
  // The object's existence is the sign that the scene has loaded; the loading advances in the
  // frames run here.
  while (!rt::SceneObject::Find("/Friends/Bunny")) {
    rt::MainLoop::RunFrame();
    if (Clock::now() - start > std::chrono::minutes(1)) return 0;
  }
  rt::MainLoop::RunFrame();
  // Reading back one pixel needs the finished picture, so the time includes the drawing and not
  // just the recording of commands.
  rt::GraphicsDevice::Get().ReadPixels(rt::GraphicsDevice::Get().GetScreen(), {0, 0, 1, 1});
  return std::chrono::duration<double>(Clock::now() - start).count();
}

double ShowHallInTheApp() {
  rt::SetLogToConsole(false);
  host::Stage stage{{.games = kGames, .installed = {"hall"}}};
  stage.Start();
  // The stage's start and its first frame come before the clock, so they are not counted.
  rt::MainLoop::RunFrame();
  const auto start = Clock::now();
  rt::GraphicsDevice::Get();
  stage.LoadGame("hall");
  return ShowScene(start);
}

template <class T>
rt::Ref<T> Load(const char* address) {
  const auto handle = rt::Assets::LoadAsync<T>(rt::Assets::Find(address, "hall"));
  handle->WaitForCompletion();
  return handle->template GetResult<T>();
}

double ShowHallBarely() {
  const auto start = Clock::now();
  rt::GraphicsDevice::Get();
  const auto code = rt::ModuleLoader::Load(rt::File::ReadAllBytes(kGames + "/hall.dll.bytes"));
  rt::Assets::Start("hall");
  rt::Assets::LoadCatalogAsync(kGames + "/hall/catalog.json")->WaitForCompletion();
  rt::RenderLoop::SetDefaultPipeline(Load<rt::RenderPipelineAsset>("_com/pipeline/defaultrenderpipeline.asset"));
  rt::RenderLoop::SetGlobalSettings(
      Marpin::Rendering::MarpinRenderPipeline::StaticType(),
      Load<rt::RenderPipelineGlobalSettings>("_com/pipeline/defaultrenderpipelineglobalsettings.asset"));
  // Not waited for: the frames in ShowScene carry the loading on. The pipeline is set before,
  // since those frames draw with it.
  const auto scene = rt::Assets::LoadSceneAsync("scenes/hall.scene", "hall", rt::LoadSceneMode::Single);
  return ShowScene(start);
}

const FreshProcess app("app", &ShowHallInTheApp), bare("bare", &ShowHallBarely);

void FirstFrameOfHall(benchmark::State& state, const FreshProcess& process) {
  for (auto _ : state) {
    const double seconds = process.Run();
    if (seconds == 0) return state.SkipWithError("the hall does not appear");
    state.SetIterationTime(seconds);
  }
}
// Manual time leaves out the start of the child process; 0.8 returned seconds appear as 800 ms.
BENCHMARK_CAPTURE(FirstFrameOfHall, App, app)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FirstFrameOfHall, Bare, bare)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

const Comparisons comparisons{
    {"from \"LoadGame\" to a picture of the hall", "FirstFrameOfHall/App", "a bare program with that scene",
     "FirstFrameOfHall/Bare", 1.5},
};

}  // namespace
