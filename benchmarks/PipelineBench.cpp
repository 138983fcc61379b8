/*
 * Renders made-up scenes through the pipeline in three ways: recorded and then discarded, as whole
 * frames beside their commands executed alone, and with many lamps under two ways of culling.
 * Scene sets the global pipeline and settings and takes them away again, so each benchmark needs
 * its own Scene alive while it renders. In each of them one round runs before the timing starts.
 */
#include <benchmark/benchmark.h>

#include "benchmarks/Comparisons.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/ContentText.h"
#include "rendering/marpin/pipeline/MarpinRenderCamera.h"
#include "rendering/marpin/pipeline/MarpinRenderPipeline.h"
#include "rendering/marpin/pipeline/MarpinRenderPipelineGlobalSettings.h"

// The app's pipeline at 1280 x 720 pixels: what the processor spends on many objects, a whole frame against the
// device alone, and the two ways to cull lights.
namespace Marpin::Rendering {
namespace {

// Balls of eight materials in a grid that fills the view, with a sun and three lamps.
struct Scene {
  // The asset and the camera are declared below but are initialized before this body, which uses
  // both.
  explicit Scene(int count) {
    rt::RenderLoop::SetDefaultPipeline(asset);
    rt::RenderLoop::SetGlobalSettings(MarpinRenderPipeline::StaticType(),
                                      rt::DataAsset::Create<MarpinRenderPipelineGlobalSettings>());
    // The smallest square that holds them all: 1,000 balls give 32 to a side, 200 give 15 and none
    // give 0.
    const int side = int(std::ceil(std::sqrt(count)));
    camera->GetTransform()->SetPosition({0, 0, -float(side)});
    // The first is the sun. The lamps stand one range apart: at a side of 32 the range is 8 and
    // they are at x = -8, 0 and 8.
    for (int i = 0; i < 4; ++i) {
      auto light = rt::New<rt::SceneObject>("light")->AddComponent<rt::Light>();
      light->type = i == 0 ? rt::LightType::Directional : rt::LightType::Point;
      light->range = side / 4.0f;
      light->GetTransform()->SetPosition({(i - 2) * light->range, 0, -1});
    }
    const rt::Ref<rt::Mesh> ball = rt::MakeSphere(24);
    std::array<rt::Ref<rt::Material>, 8> materials;
    for (auto& material : materials) material = rt::New<rt::Material>(rt::Shader::Find("Corvane/Unlit"));
    for (int i = 0; i < count; ++i) {
      auto object = rt::New<rt::SceneObject>("ball");
      // Column and row come from the remainder and the whole quotient, moved by half a side to
      // centre the grid. With 32 to a side, ball 33 is in column 1 of row 1, at x = y = -15, and
      // its depth is 5 * 0.3 = 1.5.
      object->GetTransform()->SetPosition({i % side - side / 2.0f, i / side - side / 2.0f, i % 7 * 0.3f});
      object->AddComponent<rt::MeshFilter>()->mesh = ball;
      object->AddComponent<rt::MeshRenderer>()->SetSharedMaterial(materials[i % materials.size()]);
    }
  }
  // The pipeline and settings are global and would otherwise stay set for the next benchmark.
  ~Scene() {
    rt::RenderLoop::SetDefaultPipeline(nullptr);
    rt::RenderLoop::SetGlobalSettings(MarpinRenderPipeline::StaticType(), nullptr);
    rt::SceneManager::Reset();
  }
  rt::Ref<MarpinRenderPipelineAsset> asset = rt::DataAsset::Create<MarpinRenderPipelineAsset>();
  rt::Ref<rt::Camera> camera = rt::New<rt::SceneObject>("eye")->AddComponent<rt::Camera>();
};

// One camera's work up to where the device would take it. The items a second stay the same when the time is linear. The
// first frame is left out: it also pays for the memory that the following ones use again.
void PipelineCullAndRecord(benchmark::State& state) {
  Scene scene(int(state.range(0)));
  auto pipeline = rt::Cast<MarpinRenderPipeline>(scene.asset->CreatePipeline());
  // Only a reference: the context is reached through the pipeline, which has to stay alive beside
  // it.
  auto& context = *pipeline->GetRenderContext();
  rt::RenderContext engine;
  auto record = [&] {
    engine.BeginFrame();
    context.Setup(engine);
    context.SetupRenderLoop(scene.camera);
    // SetupRender says whether there is another round, and CleanupRender follows each round that
    // was rendered. The call that returns false has no cleanup of its own; CleanupRenderLoop
    // closes the whole loop.
    for (; context.SetupRender(); context.CleanupRender()) pipeline->GetRenderer()->Render(context);
    context.CleanupRenderLoop();
    engine.Discard();
  };
  record();
  for (auto _ : state) record();
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(PipelineCullAndRecord)->Arg(1000)->Arg(10000)->Unit(benchmark::kMicrosecond);

void PipelineFrame(benchmark::State& state, bool isDeviceAlone) {
  rt::GraphicsDevice& device = rt::GraphicsDevice::Get();
  Scene scene(200);
  const auto camera = MarpinRenderCamera::Of(*scene.camera);
  camera->SetReadableBuffer(true);
  camera->SetCreateDepthTexture(true);
  rt::RenderLoop::RenderFrame();
  auto commands = rt::New<rt::CommandBuffer>();
  // The commands of the frame just rendered go into a buffer of their own, which the device-alone
  // case executes on every pass without the pipeline.
  commands->Append(rt::RenderLoop::GetCommands());
  for (auto _ : state) {
    isDeviceAlone ? device.Execute(*commands) : rt::RenderLoop::RenderFrame();
    // Reading a pixel needs the finished picture, so drawing is part of the time. Both cases pay
    // for it alike.
    device.ReadPixels(rt::TargetId::CameraTarget(), {0, 0, 1, 1});
  }
}
BENCHMARK_CAPTURE(PipelineFrame, Whole, false)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK_CAPTURE(PipelineFrame, DeviceAlone, true)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

// 32 small point lights over one large floor. Culled for each object, only nine of them light it at all.
void PipelineManyLights(benchmark::State& state, const char* culling) {
  // No balls, but the constructor still makes its sun and lamps. They are removed first, so that
  // only the 32 below give light. The list is asked for again each time because it shrinks.
  Scene scene(0);
  while (!rt::Light::GetActive().empty()) rt::DestroyImmediate(rt::Light::GetActive()[0]->GetSceneObject());
  const std::string text =
      fmt::format("Marpin.Rendering.MarpinRenderPipelineGlobalSettings Settings\n  m_LightCulling: {}\n", culling);
  rt::RenderLoop::SetGlobalSettings(
      MarpinRenderPipeline::StaticType(),
      rt::Cast<MarpinRenderPipelineGlobalSettings>(rt::DataAsset::Load(rt::ContentText(text, "settings"), nullptr)));
  // Ten units above the floor, looking straight down.
  scene.camera->GetTransform()->SetPositionAndRotation({0, 10, 0}, rt::Quaternion::Euler({90, 0, 0}));
  auto floor = rt::New<rt::SceneObject>("floor");
  floor->GetTransform()->SetLocalScale({40, 0.1f, 40});
  floor->AddComponent<rt::MeshFilter>()->mesh = rt::MakeCube();
  floor->AddComponent<rt::MeshRenderer>()->SetSharedMaterial(rt::New<rt::Material>(rt::Shader::Find("Corvane/Lit")));
  for (int i = 0; i < 32; ++i) {
    auto light = rt::New<rt::SceneObject>("light")->AddComponent<rt::Light>();
    light->range = 1.3f;
    // Eight columns and four rows around the centre: lamp 0 is at x = -8.75, z = -4.2 and lamp 31
    // at x = 8.75, z = 4.2. With a range of 1.3 a lamp reaches little further than halfway to its
    // neighbours.
    light->GetTransform()->SetPosition({(i % 8 - 3.5f) * 2.5f, 0.5f, (i / 8 - 1.5f) * 2.8f});
  }
  auto draw = [] {
    rt::RenderLoop::RenderFrame();
    rt::GraphicsDevice::Get().ReadPixels(rt::TargetId::CameraTarget(), {0, 0, 1, 1});
  };
  rt::GraphicsDevice::Get();
  draw();
  for (auto _ : state) draw();
}
BENCHMARK_CAPTURE(PipelineManyLights, PerTile, "PerTile")
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK_CAPTURE(PipelineManyLights, PerObject, "PerObject")
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

// Ten times the objects take about ten times as long when the work is linear, so the 12 of the
// first pair leaves some room above that.
const Comparisons comparisons{
    {"10,000 objects culled and recorded", "PipelineCullAndRecord/10000", "1,000 objects", "PipelineCullAndRecord/1000",
     12},
    {"a whole frame of 200 objects", "PipelineFrame/Whole", "the device's share alone", "PipelineFrame/DeviceAlone",
     1.1},
    {"32 lamps over a floor, culled for each tile", "PipelineManyLights/PerTile", "culled for each object",
     "PipelineManyLights/PerObject", 1},
};

}  // namespace
}  // namespace Marpin::Rendering
