/*
 * Times the basic operations of the engine's core: raising events, calling delegates, creating
 * objects and reading fields. Vectors of std::function and std::make_shared do the same work by
 * standard means. Most loops share the small Listener class, whose sum is handed to DoNotOptimize
 * at the end so that the calls count as used.
 */
#include <functional>

#include "benchmarks/Allocations.h"
#include "benchmarks/Comparisons.h"
#include "engine/core/Describe.h"
#include "engine/core/Event.h"

namespace bench {

class Listener : public rt::Object {
  RT_OBJECT(Listener)
  void OnEvent(int value) { sum += value; }
  int64_t sum = 0;
  float range = 1;
};

// Makes the fields known by name, which is how ReadFieldThroughDescriptor finds "range".
RT_CLASS(Listener, RT_FIELD(sum), RT_FIELD(range));

}  // namespace bench

namespace {

using bench::Listener;
constexpr int kListeners = 10;

void RaiseVectorOfFunctions(benchmark::State& state) {
  Allocations allocations(state);
  std::vector<std::function<void(int)>> listeners;
  auto listener = rt::New<Listener>();
  // Ten functions share one listener, so a pass over the vector adds 10 to its sum.
  for (int i = 0; i < kListeners; ++i) listeners.push_back([listener](int value) { listener->OnEvent(value); });
  for (auto _ : state) {
    for (auto& each : listeners) each(1);
  }
  benchmark::DoNotOptimize(listener->sum);
}
BENCHMARK(RaiseVectorOfFunctions);

// What weak listeners need: each is asked whether it still lives, and kept while it is called.
void RaiseVectorOfLocks(benchmark::State& state) {
  struct Plain {
    virtual ~Plain() = default;
    virtual void OnEvent(int value) { sum += value; }
    int64_t sum = 0;
  };
  std::vector<std::function<void(int)>> listeners;
  auto listener = std::make_shared<Plain>();
  for (int i = 0; i < kListeners; ++i)
    listeners.push_back([weak = std::weak_ptr(listener)](int value) {
      if (auto kept = weak.lock()) kept->OnEvent(value);
    });
  // Begins after the listeners are stored and, declared last, ends before they are freed, so only
  // the loop's allocations count.
  Allocations allocations(state);
  for (auto _ : state) {
    for (auto& each : listeners) each(1);
  }
  benchmark::DoNotOptimize(listener->sum);
}
BENCHMARK(RaiseVectorOfLocks);

// Both variants register the same listener ten times and differ only in holding it by a weak or by
// a counted reference.
template <bool Weak>
void RaiseEvent(benchmark::State& state) {
  rt::Event<int> event;
  auto listener = rt::New<Listener>();
  for (int i = 0; i < kListeners; ++i) {
    if (Weak) event.Add({rt::WeakRef(listener), &Listener::OnEvent});
    else event.Add({listener, &Listener::OnEvent});
  }
  Allocations allocations(state);
  for (auto _ : state) event.Raise(1);
  benchmark::DoNotOptimize(listener->sum);
}
// Comparisons finds benchmarks by their exact name, so each variant gets one without template
// arguments.
BENCHMARK(RaiseEvent<false>)->Name("RaiseEvent");
BENCHMARK(RaiseEvent<true>)->Name("RaiseEventToWeakListeners");

void CallDelegate(benchmark::State& state) {
  auto listener = rt::New<Listener>();
  rt::Action<int> action{listener, &Listener::OnEvent};
  Allocations allocations(state);
  for (auto _ : state) action(1);
  benchmark::DoNotOptimize(listener->sum);
}
BENCHMARK(CallDelegate);

void NewObject(benchmark::State& state) {
  Allocations allocations(state);
  // The object is released at the end of the statement, so an iteration covers creating and
  // destroying it, as in MakeShared.
  for (auto _ : state) benchmark::DoNotOptimize(rt::New<Listener>());
}
BENCHMARK(NewObject);
void MakeShared(benchmark::State& state) {
  // Has the same two fields as Listener and a virtual destructor.
  struct Plain {
    virtual ~Plain() = default;
    int64_t sum = 0;
    float range = 1;
  };
  Allocations allocations(state);
  for (auto _ : state) benchmark::DoNotOptimize(std::make_shared<Plain>());
}
BENCHMARK(MakeShared);

void ReadField(benchmark::State& state) {
  auto listener = rt::New<Listener>();
  for (auto _ : state) {
    // Makes the compiler assume that the reference may have changed. Otherwise it could read the
    // field once and reuse the value in every iteration.
    benchmark::DoNotOptimize(listener);
    benchmark::DoNotOptimize(listener->range);
  }
}
BENCHMARK(ReadField);
void ReadFieldThroughDescriptor(benchmark::State& state) {
  auto listener = rt::New<Listener>();
  // The search by name happens once and is not timed; the loop measures reading through the
  // descriptor that was found. Get<float> has to name the field's own type.
  rt::Type::Found field = Listener::StaticType().FindField("range");
  Allocations allocations(state);
  for (auto _ : state) benchmark::DoNotOptimize(field->Get(listener.Get()).Get<float>());
}
BENCHMARK(ReadFieldThroughDescriptor);

const Comparisons comparisons{
    {"an event to ten weak listeners", "RaiseEventToWeakListeners", "ten functions that lock a weak_ptr",
     "RaiseVectorOfLocks", 1.2},
};

}  // namespace
