/*
 * Keeps a pool of Clocker objects for reuse behind one lock, so that Get and Recycle may be called
 * from different threads.
 */
#include "foundation/union-sampler/TimeSampler.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"

namespace Kestrum::Zaziv::Sampler {

static std::mutex s_lock;
static std::vector<rt::Ref<Clocker>> s_TimerPool;

rt::Ref<Clocker> TimeSampler::Get(std::string_view description) {
  std::lock_guard guard(s_lock);
  // The description goes only to a new Clocker; a pooled one comes back as it was recycled.
  if (s_TimerPool.empty()) return rt::New<Clocker>(description);
  rt::Ref<Clocker> clocker = std::move(s_TimerPool.back());
  s_TimerPool.pop_back();
  return clocker;
}

// Pass a clocker in once and not null: Get hands it out again unchecked.
void TimeSampler::Recycle(rt::Ref<Clocker> clocker) {
  std::lock_guard guard(s_lock);
  s_TimerPool.push_back(std::move(clocker));
}

void TimeSampler::ClearEverything() {
  std::lock_guard guard(s_lock);
  // Swapping in a new vector frees the storage as well.
  std::exchange(s_TimerPool, {});
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &TimeSampler::ClearEverything);

RT_CLASS(Clocker, RT_FIELD(Milliseconds));

}  // namespace Kestrum::Zaziv::Sampler
