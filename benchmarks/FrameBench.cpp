#include <benchmark/benchmark.h>

#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/SceneManager.h"

// A frame of 1280 x 720 pixels with 200 lit meshes of some 500 triangles.
namespace rt {
namespace {

void MakeScene() {
  SceneManager::Reset();
  auto camera = New<SceneObject>("eye")->AddComponent<Camera>();
  camera->GetTransform()->SetPosition({0, 0, -14});
  auto sun = New<SceneObject>("sun")->AddComponent<Light>();
  sun->type = LightType::Directional;
  sun->GetTransform()->SetEulerAngles({40, 30, 0});
  Ref<Mesh> ball = MakeSphere(24);
  auto material = New<Material>(Shader::Find("Lit/Simple"));
  for (int i = 0; i < 200; ++i) {
    auto object = New<SceneObject>("ball");
    object->GetTransform()->SetPosition({i % 20 - 9.5f, i / 20 - 4.5f, i % 7 * 0.3f});
    object->AddComponent<MeshFilter>()->mesh = ball;
    object->AddComponent<MeshRenderer>()->SetSharedMaterial(material);
  }
}
void WaitForDevice() { GraphicsDevice::Get().ReadPixels(TargetId::CameraTarget(), {0, 0, 1, 1}); }

void Frame200Meshes(benchmark::State& state) {
  GraphicsDevice::Get();
  MakeScene();
  for (auto _ : state) {
    RenderLoop::RenderFrame();
    WaitForDevice();
  }
  SceneManager::Reset();
}
BENCHMARK(Frame200Meshes)->Unit(benchmark::kMillisecond);

// The same commands again and again: what the device alone takes.
void Frame200MeshesDeviceAlone(benchmark::State& state) {
  GraphicsDevice::Get();
  MakeScene();
  RenderLoop::RenderFrame();
  auto commands = New<CommandBuffer>();
  commands->Append(RenderLoop::GetCommands());
  for (auto _ : state) {
    GraphicsDevice::Get().Execute(*commands);
    WaitForDevice();
  }
  SceneManager::Reset();
}
BENCHMARK(Frame200MeshesDeviceAlone)->Unit(benchmark::kMillisecond);

// Culling, sorting and recording, without drawing.
void Record200Meshes(benchmark::State& state) {
  MakeScene();
  Ref<Camera> camera = Camera::GetAll()[0];
  for (auto _ : state) {
    RenderContext context;
    context.DrawRenderers(Cull(camera), {});
    benchmark::DoNotOptimize(context);
  }
  SceneManager::Reset();
}
BENCHMARK(Record200Meshes)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace rt
