// The bounds of a million points by our jobs, beside oneTBB's parallel reduce. Both are timed by the clock on the wall.
#include <benchmark/benchmark.h>
#include <tbb/blocked_range.h>
#include <tbb/parallel_reduce.h>

#include "benchmarks/Comparisons.h"
#include "rendering/corvane/core/ArrayJobs.h"

namespace {

// A million points from a fixed seed, so that both benchmarks work on the same ones.
struct Points : rt::ScopedArray<rt::Vector2> {
  Points() : ScopedArray(1'000'000) {
    rt::SeededRandom random(1);
    for (rt::Vector2& point : *this) point = random.NextVector3().XY();
  }
};

void Bounds2D_Jobs(benchmark::State& state) {
  Points points;
  for (auto _ : state) benchmark::DoNotOptimize(Corvane::Vector2ArrayExtension::ComputeBounds(points));
}
// The calling thread's own processor time would leave out the workers, so the wall clock decides
// and the processor time is that of the whole process.
BENCHMARK(Bounds2D_Jobs)->UseRealTime()->MeasureProcessCPUTime();

void Bounds2D_OneTbb(benchmark::State& state) {
  Points points;
  using Range = tbb::blocked_range<const rt::Vector2*>;
  // A box holds its minimum in x and y and its maximum in z and w: the points (2, 7) and (5, 1)
  // give (2, 1, 5, 7).
  auto unite = [](rt::Vector4 a, rt::Vector4 b) {
    return rt::Vector4{std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.z, b.z), std::max(a.w, b.w)};
  };
  auto bound = [&](const Range& range, rt::Vector4 box) {
    for (rt::Vector2 p : range) box = unite(box, {p.x, p.y, p.x, p.y});
    return box;
  };
  // The neutral start that parallel_reduce needs for each part: united with any box, it gives that
  // box.
  const rt::Vector4 nothing{INFINITY, INFINITY, -INFINITY, -INFINITY};
  for (auto _ : state)
    benchmark::DoNotOptimize(tbb::parallel_reduce(Range(points.begin(), points.end()), nothing, bound, unite));
}
BENCHMARK(Bounds2D_OneTbb)->UseRealTime()->MeasureProcessCPUTime();

const Comparisons comparisons{
    {"the bounds of a million points", "Bounds2D_Jobs", "oneTBB", "Bounds2D_OneTbb", 1.2},
};

}  // namespace
