/*
 * Times the emission of one signal while many other topics have subscriptions.
 * EmitSignalAmongUnrelated subscribes one listener to a row of topics that differ in their id,
 * then emits on one from the middle. Comparing two sizes shows whether the cost grows with the
 * number of siblings.
 */
#include <benchmark/benchmark.h>

#include "benchmarks/Allocations.h"
#include "benchmarks/Comparisons.h"
#include "scripting/quilox/signal-system/SignalBus.h"

// One emission among 10 and among 10,000 subscriptions that it does not reach. They are its siblings in the topic tree.
namespace {

class Listener : public Plainkit::Destroyable {
  RT_LOCAL_OBJECT(Listener, Plainkit::Destroyable)
  void OnSignal(const Quillfox::SignalTopicInfo&, const int& value) { sum += value; }
  void OnDispose() override {}
  int64_t sum = 0;
};

void EmitSignalAmongUnrelated(benchmark::State& state) {
  auto listener = rt::New<Listener>();
  auto topicOf = [](int64_t id) { return fmt::format("Quilox/LogicUnit/{:032x}/StateChange", id); };
  // The bound is inclusive: for 10 it subscribes ids 0 to 10, which are the one that is reached,
  // id 5, and 10 others.
  for (int64_t id = 0; id <= state.range(0); ++id)
    Quillfox::SignalBus::Probe<int>(topicOf(id), listener, {listener, &Listener::OnSignal});
  std::string topic = topicOf(state.range(0) / 2);
  for (int warmUp = 0; warmUp < 3; ++warmUp) Quillfox::SignalBus::Emit(topic, 1);
  {
    Allocations allocations(state);
    for (auto _ : state) Quillfox::SignalBus::Emit(topic, 1);
  }
  listener->Dispose();
}
BENCHMARK(EmitSignalAmongUnrelated)->Arg(10)->Arg(10000);

const Comparisons comparisons{
    {"a signal among 10,000 foreign subscriptions", "EmitSignalAmongUnrelated/10000", "among 10",
     "EmitSignalAmongUnrelated/10", 1.5},
};

}  // namespace
