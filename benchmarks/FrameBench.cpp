/*
 * Measures whole frames and, apart from them, the processor's share in recording meshes and in
 * updating the user interface. AddMeshes and Panels fill the scene, and the benchmarks then repeat
 * one step on it. The scene is global, so each benchmark begins from an emptied one, and Panels
 * empties it both when made and when destroyed.
 */
#include <benchmark/benchmark.h>

#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Text.h"
#include "engine/ui/UIImage.h"

// Frames of 1280 x 720 pixels with 200 lit meshes of some 500 triangles, and with a user interface of 500 elements,
// half of them panels and half texts of twelve letters.
namespace rt {
namespace {

// Sets 200 balls in a grid of 20 columns and 10 rows around the origin, with one mesh and one
// material shared by all. For i = 47 the place is (7 - 9.5, 2 - 4.5, 5 * 0.3) = (-2.5, -2.5, 1.5).
void AddMeshes() {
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

struct Panels {
  Panels() {
    SceneManager::Reset();
    canvas = New<SceneObject>("canvas")->AddComponent<Canvas>();
    for (int i = 0; i < 250; ++i) {
      // Ten columns of 128 and 25 rows of 28 fill 1280 x 700. Panel 137 stands in column 7 and row
      // 13, at (900, 368).
      panels.push_back(Add<UIImage>(canvas->GetTransform(), {i % 10 * 128.0f + 4, i / 10 * 28.0f + 4}));
      panels.back()->SetColor({0.2f, 0.3f, 0.5f, 1});
      texts.push_back(Add<Text>(panels.back()->GetTransform(), {4, 2}));
      texts.back()->SetText(fmt::format("Element {:04}", i));
    }
    Canvas::ForceUpdateCanvases();
  }
  ~Panels() {
    canvas = nullptr;
    SceneManager::Reset();
  }
  template <class T>
  static Ref<T> Add(const Ref<Transform>& parent, Vector2 place) {
    auto object = New<SceneObject>("element");
    object->GetTransform()->SetParent(parent, false);
    Ref<T> element = object->AddComponent<T>();
    RectTransform& rect = *element->GetRectTransform();
    // With both anchors and the pivot at zero, the place counts from the parent's corner and the
    // size delta is the size itself.
    rect.SetAnchors({}, {});
    rect.SetPivot({});
    rect.SetAnchoredPosition(place);
    rect.SetSizeDelta({120, 22});
    return element;
  }
  Ref<Canvas> canvas;
  std::vector<Ref<UIImage>> panels;
  std::vector<Ref<Text>> texts;
};

// Bits, to be combined: Meshes | Elements is 3 and shows both.
enum Shown { Meshes = 1, Elements = 2 };

// Alone, the device executes the same commands again and again: the engine's own share is what the whole frame takes
// more.
void Frame(benchmark::State& state, int shown, bool isDeviceAlone) {
  GraphicsDevice& device = GraphicsDevice::Get();
  SceneManager::Reset();
  std::optional<Panels> ui;
  // The panels come first, because their constructor resets the scene and would remove the meshes.
  if (shown & Elements) ui.emplace();
  if (shown & Meshes) AddMeshes();
  // One frame before the timing does the work of the first time, and its commands are kept for the
  // runs of the device alone.
  RenderLoop::RenderFrame();
  auto commands = New<CommandBuffer>();
  commands->Append(RenderLoop::GetCommands());
  for (auto _ : state) {
    if (isDeviceAlone) {
      device.Execute(*commands);
    } else {
      Canvas::ForceUpdateCanvases();
      RenderLoop::RenderFrame();
    }
    // Waits for the picture in both modes, so that the device's work falls into the iteration that
    // caused it.
    device.ReadPixels(TargetId::CameraTarget(), {0, 0, 1, 1});
  }
  SceneManager::Reset();
}
BENCHMARK_CAPTURE(Frame, 200Meshes, Meshes, false)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(Frame, 500Elements, Elements, false)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(Frame, Both, Meshes | Elements, false)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(Frame, BothDeviceAlone, Meshes | Elements, true)->Unit(benchmark::kMillisecond)->UseRealTime();

// Culling, sorting and recording, without drawing.
void Record200Meshes(benchmark::State& state) {
  SceneManager::Reset();
  AddMeshes();
  Ref<Camera> camera = Camera::GetAll()[0];
  for (auto _ : state) {
    // A new context each time, so that the draws of earlier iterations do not pile up in it.
    RenderContext context;
    context.DrawRenderers(Cull(camera), {});
    benchmark::DoNotOptimize(context);
  }
  SceneManager::Reset();
}
BENCHMARK(Record200Meshes)->Unit(benchmark::kMicrosecond);

// What a frame costs in which nothing has changed, one element moves, and every text is a new one; without drawing.
void Update500ElementsUnchanged(benchmark::State& state) {
  Panels ui;
  for (auto _ : state) Canvas::ForceUpdateCanvases();
}
BENCHMARK(Update500ElementsUnchanged)->Unit(benchmark::kMicrosecond);

void Update500ElementsOneMoves(benchmark::State& state) {
  Panels ui;
  float x = 0;
  for (auto _ : state) {
    // The growing x gives a new position in each iteration, so there is a change to handle. The
    // panel's text is its child.
    ui.panels[100]->GetRectTransform()->SetAnchoredPosition({x += 0.25f, 100});
    Canvas::ForceUpdateCanvases();
  }
}
BENCHMARK(Update500ElementsOneMoves)->Unit(benchmark::kMicrosecond);

void Update500ElementsAllTextsChange(benchmark::State& state) {
  Panels ui;
  int round = 0;
  for (auto _ : state) {
    // Each text gets a number 250 higher than in the iteration before, modulo 10000, so it differs
    // from its last one: the first text shows 0001, then 0251.
    for (auto& text : ui.texts) text->SetText(fmt::format("Element {:04}", ++round % 10000));
    Canvas::ForceUpdateCanvases();
  }
}
BENCHMARK(Update500ElementsAllTextsChange)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace rt
