#include <benchmark/benchmark.h>

#include "benchmarks/Allocations.h"
#include "benchmarks/Comparisons.h"
#include "foundation/plainkit/Destroyable.h"

// A simple event beside the least that can call ten listeners. Each counts for itself: with one sum for all, the time
// would be what the processor takes from one change of it to the next.
namespace {

class Listener : public rt::Object {
  RT_LOCAL_OBJECT(Listener)
  void OnScore(int score) { sum += score; }
  int64_t sum = 0;
};
constexpr int kListeners = 10;

void CallTenFunctions(benchmark::State& state) {
  std::vector<std::function<void(int)>> functions;
  for (int i = 0; i < kListeners; ++i)
    functions.push_back([listener = rt::New<Listener>()](int score) { listener->OnScore(score); });
  Allocations allocations(state);
  for (auto _ : state) {
    for (auto& function : functions) function(1);
  }
}
BENCHMARK(CallTenFunctions);

template <bool Owned>
void TriggerSimpleEvent(benchmark::State& state) {
  auto event = rt::New<Plainkit::SimpleEventOf<int>>();
  for (int i = 0; i < kListeners; ++i) {
    const rt::Action<int> listener{rt::New<Listener>(), &Listener::OnScore};
    if (Owned)
      event->AddListener(rt::New<Plainkit::SimpleDestroyable>(), listener);
    else
      event->AddListener(listener);
  }
  Allocations allocations(state);
  for (auto _ : state) event->Trigger(1);
}
BENCHMARK(TriggerSimpleEvent<false>)->Name("TriggerSimpleEvent");
BENCHMARK(TriggerSimpleEvent<true>)->Name("TriggerSimpleEventOfTenOwners");

// The time for each owner is the same among few and among many.
void JoinAndLeaveSimpleEvent(benchmark::State& state) {
  auto event = rt::New<Plainkit::SimpleEventOf<int>>();
  auto listener = rt::New<Listener>();
  std::vector<rt::Ref<Plainkit::IDestroyable>> owners(state.range(0));
  for (auto& owner : owners) owner = rt::New<Plainkit::SimpleDestroyable>();
  for (auto _ : state) {
    for (auto& owner : owners) event->AddListener(owner, {listener, &Listener::OnScore});
    for (auto& owner : owners) event->RemoveListener(owner);
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(JoinAndLeaveSimpleEvent)->Arg(100)->Arg(8000);

const Comparisons comparisons{
    {"a simple event to ten listeners", "TriggerSimpleEvent", "ten functions", "CallTenFunctions", 1.5},
    {"a simple event to ten owners' listeners", "TriggerSimpleEventOfTenOwners", "ten functions", "CallTenFunctions",
     2.5},
};

}  // namespace
