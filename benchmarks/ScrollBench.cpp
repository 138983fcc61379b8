/*
 * Times one frame of a scrolling list at two lengths and compares the results. MakeList builds a
 * data source and a panel; ScrollListFrame then adds a controller that takes over the scrolling
 * and sets a new position before each frame. The list's callbacks merely report a length and
 * consume an index, so the measure is of the panel's own work.
 */
#include "benchmarks/Allocations.h"
#include "benchmarks/Comparisons.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "scene-tools/scroll-panel/ScrollControllers.h"

// A frame of a moving list with 100,000 entries against one with 100: they should cost the same.
namespace {

namespace scroll = ::Kestrum::Nimbo::ScrollPanel;

rt::Ref<scroll::ScrollPanel> MakeList(int length) {
  auto source = rt::DataAsset::Create<scroll::ScrollDataSource>();
  source->itemSize = 100;
  source->templatePrefab = rt::New<rt::SceneObject>("item");
  source->SetScrollData([length] { return length; },
                        [](const rt::Ref<rt::SceneObject>&, int index) { benchmark::DoNotOptimize(index); });
  auto list = rt::New<rt::SceneObject>("list"), container = rt::New<rt::SceneObject>("container");
  // The list stays inactive until the panel has its container and its data source, so that its
  // components do not start half set up.
  list->SetActive(false);
  rt::RectTransform::Of(*list).SetSizeDelta({1200, 100});
  container->GetTransform()->SetParent(list->GetTransform(), false);
  auto panel = list->AddComponent<scroll::ScrollPanel>();
  panel->container = &rt::RectTransform::Of(*container);
  panel->scrollDataSourceObject = source;
  list->AddComponent<scroll::ScrollPanelElasticBackController>();
  list->SetActive(true);
  return panel;
}

void ScrollListFrame(benchmark::State& state) {
  auto panel = MakeList(int(state.range(0)));
  auto mover = panel->GetSceneObject()->AddComponent<scroll::CustomControllerBase>();
  rt::MainLoop::RunFrame();
  panel->GetScrollManager().TryTakeControll(mover);
  {
    Allocations allocations(state);
    float share = 0;
    for (auto _ : state) {
      // The share climbs by 0.013 a frame and wraps at 1, about 77 frames a pass. It is a fraction
      // of the minimum scroll value, not a number of entries.
      share = rt::Repeat(share + 0.013f, 1);
      panel->SetScrollValue(mover, panel->GetMinScrollVal() * share, scroll::ScrollPanel::CoordType::UI);
      rt::MainLoop::RunFrame();
    }
  }
  rt::SceneManager::Reset();
}
BENCHMARK(ScrollListFrame)->Arg(100)->Arg(100000)->Unit(benchmark::kMicrosecond);

const Comparisons comparisons{
    {"a moving list of 100,000 entries", "ScrollListFrame/100000", "of 100 entries", "ScrollListFrame/100", 1.2},
};

}  // namespace
