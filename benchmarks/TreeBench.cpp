/*
 * Times two building blocks on random data. SortMillion runs a given sort over a million pairs,
 * for the job and for std::sort, and BoxHierarchy builds a hierarchy over tiny boxes scattered in
 * a unit cube, at three sizes. The jobs are waited for with Complete inside the timed part, so the
 * figures cover finished work.
 */
#include <benchmark/benchmark.h>

#include <random>

#include "benchmarks/Comparisons.h"
#include "rendering/corvane/math/Hierarchy.h"

// The sorting job against the standard sort, and how the hierarchy's build grows with its boxes.
namespace {

using Corvane::Math::Sorting::Pair;

template <class F>
void SortMillion(benchmark::State& state, F sort) {
  // The fixed seed gives both sorts the same pairs in each run.
  std::mt19937 random(1);
  std::vector<Pair> given(1'000'000), pairs;
  for (uint32_t i = 0; i < given.size(); ++i) given[i] = {uint32_t(random()), i};
  for (auto _ : state) {
    // Each round needs a fresh unsorted copy, since the last one left `pairs` sorted; the copying
    // itself is not timed.
    state.PauseTiming();
    pairs = given;
    state.ResumeTiming();
    sort(pairs);
    benchmark::DoNotOptimize(pairs.data());
  }
}
void PairSortJob(benchmark::State& state) {
  SortMillion(state, [](auto& pairs) { Corvane::Math::Sorting::CPU::Execute(pairs.data(), pairs.size()).Complete(); });
}
BENCHMARK(PairSortJob)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);
void PairSortStandard(benchmark::State& state) {
  SortMillion(state,
              [](auto& pairs) { std::sort(pairs.begin(), pairs.end(), [](Pair a, Pair b) { return a.x < b.x; }); });
}
BENCHMARK(PairSortStandard)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

void BoxHierarchy(benchmark::State& state) {
  std::mt19937 random(1);
  std::uniform_real_distribution<float> unit;
  rt::ScopedArray<Corvane::Math::Box3D> boxes(int(state.range()));
  for (auto& box : boxes) {
    rt::Vector3 corner{unit(random), unit(random), unit(random)};
    box = {corner, corner + rt::Vector3::One() * 0.001f};
  }
  Corvane::Math::BoundingVolumeHierarchy::CPU hierarchy(boxes.GetLength());
  for (auto _ : state) hierarchy.Execute(boxes).Complete();
  state.SetItemsProcessed(state.iterations() * state.range());
}
BENCHMARK(BoxHierarchy)->Arg(16384)->Arg(131072)->Arg(1048576)->MeasureProcessCPUTime()->UseRealTime();

// 2 * 64 allows twice linear growth: 1,048,576 boxes are 64 times 16,384, so the large build may
// take 128 times as long.
const Comparisons comparisons{
    {"a million pairs sorted", "PairSortJob", "std::sort", "PairSortStandard", 1.2},
    {"a hierarchy of 1,048,576 boxes", "BoxHierarchy/1048576", "of a 64th of them", "BoxHierarchy/16384", 2 * 64},
};

}  // namespace
