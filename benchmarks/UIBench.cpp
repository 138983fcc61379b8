/*
 * Builds a canvas of 250 panels, each with a text inside it, and times what a frame of it costs.
 * Panels sets the scene up in its constructor and clears it in its destructor, so each benchmark
 * has an interface of its own. One benchmark also renders and waits for the picture; the other
 * three time only the canvas update, after no change, one moved panel or 250 new texts.
 */
#include <benchmark/benchmark.h>

#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Text.h"
#include "engine/ui/UIImage.h"

// A user interface of 500 elements, half of them panels and half texts of twelve letters, on 1280 x 720 pixels.
namespace rt {
namespace {

struct Panels {
  Panels() {
    SceneManager::Reset();
    canvas = New<SceneObject>("canvas")->AddComponent<Canvas>();
    for (int i = 0; i < 250; ++i) {
      // Ten columns 128 apart and 25 rows 28 apart: element 37 is in column 7 and row 3, at {900,
      // 88}. At 120 x 22 the panels never overlap.
      panels.push_back(Add<UIImage>(canvas->GetTransform(), {i % 10 * 128.0f + 4, i / 10 * 28.0f + 4}));
      panels.back()->SetColor({0.2f, 0.3f, 0.5f, 1});
      texts.push_back(Add<Text>(panels.back()->GetTransform(), {4, 2}));
      texts.back()->SetText(fmt::format("Element {:04}", i));
    }
    // The first layout of all the elements happens here, outside the timed loops.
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
    // With anchors and pivot at zero, the place is the offset from the parent's corner to the
    // element's own, and the size delta is the size itself.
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

void Frame500Elements(benchmark::State& state) {
  GraphicsDevice::Get();
  Panels ui;
  for (auto _ : state) {
    Canvas::ForceUpdateCanvases();
    RenderLoop::RenderFrame();
    // Reading back a single pixel makes the processor wait until the frame is drawn, so the
    // drawing counts in the time.
    GraphicsDevice::Get().ReadPixels(TargetId::CameraTarget(), {0, 0, 1, 1});
  }
}
BENCHMARK(Frame500Elements)->Unit(benchmark::kMillisecond);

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
    // The growing x gives the panel a new position in each pass; setting the same one again would
    // be no move.
    ui.panels[100]->GetRectTransform()->SetAnchoredPosition({x += 0.25f, 100});
    Canvas::ForceUpdateCanvases();
  }
}
BENCHMARK(Update500ElementsOneMoves)->Unit(benchmark::kMicrosecond);

void Update500ElementsAllTextsChange(benchmark::State& state) {
  Panels ui;
  int round = 0;
  for (auto _ : state) {
    // The count runs on across texts and passes, so a text's number rises by 250 from pass to
    // pass, and even the first pass differs from the constructor's numbers. The remainder keeps it
    // at four digits, and so the text at twelve letters.
    for (auto& text : ui.texts) text->SetText(fmt::format("Element {:04}", ++round % 10000));
    Canvas::ForceUpdateCanvases();
  }
}
BENCHMARK(Update500ElementsAllTextsChange)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace rt
