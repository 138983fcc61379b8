/*
 * Measures what tasks and routines cost per step, with a plain queue of callbacks as the
 * yardstick. CallbackQueue, AwaitNextFrame and StepRoutines each keep 1000 endless jobs going and
 * count their steps, so their rates can be compared directly. The remaining benchmarks time single
 * operations: a call, an await, a completion and a small parallel loop.
 */
#include <functional>

#include "benchmarks/Allocations.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/ParallelFor.h"
#include "engine/tasks/RoutineRunner.h"
#include "engine/tasks/TaskSource.h"

// Tasks and routines against a plain queue of callbacks.
namespace {

constexpr int kWaiting = 1000;

// The measure: what a frame loop without tasks would do.
void CallbackQueue(benchmark::State& state) {
  Allocations allocations(state);
  std::vector<std::function<void()>> queue, running;
  int64_t count = 0;
  struct Job {
    std::vector<std::function<void()>>* queue;
    int64_t* count;
    int64_t padding = 0;  // a callback holds more than fits into a std::function
    void operator()() {
      ++*count;
      queue->push_back(*this);
    }
  };
  for (int i = 0; i < kWaiting; ++i) queue.push_back(Job{&queue, &count});
  for (auto _ : state) {
    // The callbacks add to `queue` while `running` is walked, so the two must be separate vectors.
    // The swap exchanges their contents, not the objects, so the pointer in each Job stays valid,
    // and clear keeps the memory for the next round.
    running.swap(queue);
    for (auto& callback : running) callback();
    running.clear();
  }
  state.SetItemsProcessed(count);
}
BENCHMARK(CallbackQueue);

rt::Task<> CountFrames(int64_t* count) {
  while (true) {
    co_await rt::NextFrame();
    ++*count;
  }
}
void AwaitNextFrame(benchmark::State& state) {
  rt::MainLoop::Reset();
  int64_t count = 0;
  for (int i = 0; i < kWaiting; ++i) CountFrames(&count).Forget();
  {
    Allocations allocations(state);
    for (auto _ : state) rt::MainLoop::RunFrame();
  }
  state.SetItemsProcessed(count);
  // The coroutines hold the address of `count`, so the loop is reset before that local goes away.
  rt::MainLoop::Reset();
}
BENCHMARK(AwaitNextFrame);

rt::Routine StepFrames(int64_t* count) {
  while (true) {
    co_yield nullptr;
    ++*count;
  }
}
void StepRoutines(benchmark::State& state) {
  rt::MainLoop::Reset();
  int64_t count = 0;
  auto runner = rt::New<rt::RoutineRunner>();
  for (int i = 0; i < kWaiting; ++i) runner->Start(StepFrames(&count));
  {
    Allocations allocations(state);
    for (auto _ : state) rt::MainLoop::RunFrame();
  }
  state.SetItemsProcessed(count);
  rt::MainLoop::Reset();
}
BENCHMARK(StepRoutines);

void CallFunction(benchmark::State& state) {
  std::function<int(int)> function = [](int value) { return value + 1; };
  int value = 0;
  for (auto _ : state) benchmark::DoNotOptimize(value = function(value));
}
BENCHMARK(CallFunction);

rt::Task<int> AddOne(int value) { co_return value + 1; }
rt::Task<> AwaitMany(benchmark::State* state) {
  int value = 0;
  for (auto _ : *state) benchmark::DoNotOptimize(value = co_await AddOne(value));
}
void CallTaskThatIsDoneAtOnce(benchmark::State& state) {
  Allocations allocations(state);
  // AddOne waits for nothing, so the whole loop can run to its end without a main loop.
  AwaitMany(&state).GetResult();
}
BENCHMARK(CallTaskThatIsDoneAtOnce);

rt::Task<> AwaitAgain(benchmark::State* state, rt::Task<int> task) {
  for (auto _ : *state) benchmark::DoNotOptimize(co_await task);
}
void AwaitFinishedTask(benchmark::State& state) {
  Allocations allocations(state);
  AwaitAgain(&state, AddOne(1)).GetResult();
}
BENCHMARK(AwaitFinishedTask);

rt::Task<int> Pass(rt::Task<int> task) { co_return co_await task; }
void CompleteAwaitedTask(benchmark::State& state) {
  Allocations allocations(state);
  for (auto _ : state) {
    rt::TaskSource<int> source;
    rt::Task<int> result = Pass(source.GetTask());
    // Pass has been waiting for `source` until now. Its result is read right after, with no frame
    // in between, so the completion has to reach it within this call.
    source.SetResult(1);
    benchmark::DoNotOptimize(result.GetResult());
  }
}
BENCHMARK(CompleteAwaitedTask);

void SmallParallelLoop(benchmark::State& state) {
  std::vector<float> values(10'000, 1);
  for (auto _ : state) {
    // Each index touches its own element, so no lock is needed. Repeated rounds let the values
    // settle instead of growing, near 100.5 for the last index.
    rt::ParallelFor(values.size(), 1000, [&](int i) { values[i] = std::sqrt(values[i] + i); });
  }
}
BENCHMARK(SmallParallelLoop)->UseRealTime();

}  // namespace
