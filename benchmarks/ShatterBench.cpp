/*
 * Cuts a sphere mesh with a tilted plane and times it for two hull classes at two sizes. CutBall
 * takes the hull class as its template argument, so FastHull and LegacyHull go through the same
 * steps. Building the hull, splitting it and fetching both meshes fall inside the timed loop;
 * making the ball does not.
 */
#include <benchmark/benchmark.h>

#include "benchmarks/Comparisons.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/scene/SceneManager.h"
#include "play/shatter-toolkit/Hulls.h"

// Cutting a ball of about 1,000 and of about 100,000 triangles in two. The rates of triangles are the figures to
// compare.
namespace Kestrum::Nimbo::ShatterToolkit {
namespace {

template <class Hull>
void CutBall(benchmark::State& state) {
  const auto ball = rt::MakeSphere(int(state.range(0)));
  const auto mapper = rt::New<rt::SceneObject>("mapper")->AddComponent<TargetUvMapper>();
  for (auto _ : state) {
    IHull::Ptr above, below;
    Hull(ball).Split({0, 0.1f, 0}, rt::Vector3{1, 2, 3}.Normalized(), true, mapper, above, below);
    benchmark::DoNotOptimize(above->GetMesh());
    benchmark::DoNotOptimize(below->GetMesh());
  }
  state.counters["triangles"] = double(ball->GetAllIndices().size() / 3);
  state.SetItemsProcessed(state.iterations() * int64_t(ball->GetAllIndices().size() / 3));
  rt::SceneManager::Reset();
}
BENCHMARK(CutBall<FastHull>)->Arg(32)->Arg(316)->Unit(benchmark::kMillisecond);
BENCHMARK(CutBall<LegacyHull>)->Arg(32)->Arg(316)->Unit(benchmark::kMillisecond);

// The limits allow 1.2 times linear growth: 99,224 / 960 is about 103.4, so the larger ball may
// take about 124 times as long.
const Comparisons comparisons{
    {"a ball of 99,224 triangles cut", "CutBall<FastHull>/316", "of 960 triangles", "CutBall<FastHull>/32",
     1.2 * 99'224 / 960},
    {"the same by the older way", "CutBall<LegacyHull>/316", "of 960 triangles", "CutBall<LegacyHull>/32",
     1.2 * 99'224 / 960},
};

}  // namespace
}  // namespace Kestrum::Nimbo::ShatterToolkit
