#pragma once
#include <benchmark/benchmark.h>

#include <cstdint>

// Shows how often an iteration asks for memory.
//
//   void RaiseEvent(benchmark::State& state) { Allocations allocations(state);  for (auto _ : state) ... }
class Allocations {
 public:
  explicit Allocations(benchmark::State& state) : _state(state), _before(Count()) {}
  ~Allocations() {
    _state.counters["allocations"] =
        benchmark::Counter(static_cast<double>(Count() - _before), benchmark::Counter::kAvgIterations);
  }
  // Calls of operator new on this thread.
  static int64_t Count();

 private:
  benchmark::State& _state;
  int64_t _before;
};
