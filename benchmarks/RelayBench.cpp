/*
 * Sends one click event to ten listeners, through the handler that OnPointerClickUI puts on an
 * object and through a vector of std::function. Both sides use the listeners of MakeListener, each
 * with a sum of its own, so only the way to them differs.
 */
#include <functional>

#include "benchmarks/Allocations.h"
#include "benchmarks/Comparisons.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/events/Handlers.h"
#include "scene-tools/mono-events/UI_Extensions.h"

// An event through a relay with ten listeners, against a plain vector of functions: at most twice as long. With the
// argument 1 every listener has a token that could be cancelled.
namespace {

using Pointer = rt::Ref<rt::PointerEventData>;
constexpr int kListeners = 10;

// The listener holds a reference, so the sum has to outlive it.
auto MakeListener(int64_t& sum) {
  return [&sum](const Pointer& pointer) { sum += pointer->pointerId; };
}

void RelayTenListeners(benchmark::State& state) {
  auto object = rt::New<rt::SceneObject>("button");
  // Argument 0 gives an empty token, 1 a token from a source. Nothing is cancelled in either case.
  const rt::CancelToken token = state.range(0) ? rt::New<rt::CancelSource>()->GetToken() : rt::CancelToken();
  int64_t sums[kListeners] = {};
  for (int64_t& sum : sums) Tovu::E3D::Events::UI_Extensions::OnPointerClickUI(object, MakeListener(sum), token);
  // All ten were added to the same object, and this one handler is called for them.
  rt::IPointerClickHandler* relay = object->GetComponent<rt::IPointerClickHandler>().Get();
  const Pointer pointer = rt::New<rt::PointerEventData>(nullptr);
  {
    Allocations allocations(state);
    for (auto _ : state) relay->OnPointerClick(pointer);
  }
  // The sums count as used, so the additions can't be dropped as work without effect.
  benchmark::DoNotOptimize(sums);
  rt::SceneManager::Reset();
}
BENCHMARK(RelayTenListeners)->Arg(0)->Arg(1);

void RelayTenListeners_StdFunction(benchmark::State& state) {
  int64_t sums[kListeners] = {};
  std::vector<std::function<void(const Pointer&)>> listeners;
  for (int64_t& sum : sums) listeners.push_back(MakeListener(sum));
  const Pointer pointer = rt::New<rt::PointerEventData>(nullptr);
  for (auto _ : state) {
    benchmark::DoNotOptimize(listeners);
    for (const auto& listener : listeners) listener(pointer);
  }
  benchmark::DoNotOptimize(sums);
}
BENCHMARK(RelayTenListeners_StdFunction);

const Comparisons comparisons{
    {"an event relayed to ten listeners", "RelayTenListeners/0", "ten functions", "RelayTenListeners_StdFunction", 2},
    {"the same with tokens that can be cancelled", "RelayTenListeners/1", "ten functions",
     "RelayTenListeners_StdFunction", 2},
};

}  // namespace
