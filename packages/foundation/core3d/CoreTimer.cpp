#include "foundation/core3d/CoreTimer.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/TakeOut.h"
#include "engine/tasks/Time.h"
#include "foundation/core3d/CoreObject.h"

namespace Kestrum::Zaziv::Core3D {

// Timers that always add another without delay go on in the next frame after so many.
constexpr int kMaxRounds = 16;

uint32_t CoreTimer::AddTimeout(rt::Action<> action, float timeout, rt::CancelToken token) {
  return Add(nullptr, {.interval = timeout, .onlyOnce = true, .action = std::move(action), .token = std::move(token)});
}
uint32_t CoreTimer::AddTimeout(const Owner& refObj, rt::Action<> action, float timeout, rt::CancelToken token) {
  return Add(&refObj, {.interval = timeout, .onlyOnce = true, .action = std::move(action), .token = std::move(token)});
}
uint32_t CoreTimer::AddInterval(rt::Action<> action, float interval, bool runAtStart, rt::CancelToken token) {
  return Add(nullptr, {.time = runAtStart ? interval : 0,
                       .interval = interval,
                       .action = std::move(action),
                       .token = std::move(token)});
}
uint32_t CoreTimer::AddInterval(const Owner& refObj, rt::Action<> action, float interval, bool runAtStart,
                                rt::CancelToken token) {
  return Add(&refObj, {.time = runAtStart ? interval : 0,
                       .interval = interval,
                       .action = std::move(action),
                       .token = std::move(token)});
}
uint32_t CoreTimer::AddFrameLoop(rt::Action<> action, rt::CancelToken token) {
  return Add(nullptr, {.action = std::move(action), .token = std::move(token)});
}
uint32_t CoreTimer::AddFrameLoop(const Owner& refObj, rt::Action<> action, rt::CancelToken token) {
  return Add(&refObj, {.action = std::move(action), .token = std::move(token)});
}

uint32_t CoreTimer::Add(const Owner* refObj, Timer timer) {
  if (timer.action.IsNull()) throw rt::ArgumentNullException("action");
  if (!(timer.interval >= 0)) throw rt::ArgumentOutOfRangeException(timer.onlyOnce ? "timeout" : "interval");
  if (timer.token.IsCancelled()) return 0;
  rt::Ref<CoreTimer> instance = GetInstance();
  timer.id = ++s_ID;
  timer.addedInFrame = rt::Time::GetFrameCount();
  timer.target = refObj ? *refObj : instance;
  instance->m_Timers.push_back(std::move(timer));
  return s_ID;
}

void CoreTimer::Remove(uint32_t id) {
  if (id == 0) return;
  if (rt::Ref<CoreTimer> instance = GetInstance()) instance->MarkRemoved(id);
}
void CoreTimer::Remove(const rt::Action<>& action) {
  if (action.IsNull()) return;
  rt::Ref<CoreTimer> instance = GetInstance();
  if (!instance) return;
  auto found = std::ranges::find(instance->m_Timers, action, &Timer::action);
  if (found != instance->m_Timers.end()) instance->MarkRemoved(found->id);
}
void CoreTimer::RemoveAll(const Owner& refObj) {
  if (refObj.IsNull()) return;
  rt::Ref<CoreTimer> instance = GetInstance();
  if (!instance) return;
  for (const Timer& timer : instance->m_Timers) {
    if (timer.target == rt::WeakRef(refObj)) instance->MarkRemoved(timer.id);
  }
}
void CoreTimer::MarkRemoved(uint32_t id) {
  if (!IsRemoved(id)) m_Removes.push_back(id);
}

rt::Ref<CoreTimer> CoreTimer::GetInstance() {
  if (!CoreObject::Ins) {
    rt::LogError("CoreTimer.Instance: CoreObject.Ins is null");
    return nullptr;
  }
  if (!m_Instance) m_Instance = CoreObject::GetGO()->AddComponent<CoreTimer>();
  return m_Instance;
}

bool CoreTimer::Timer::Advance(float deltaTime) {
  if (!onlyOnce && interval <= 0) return true;
  // The time of this frame had passed before it came.
  if (interval > 0 && addedInFrame == rt::Time::GetFrameCount()) return false;
  time += deltaTime;
  if (time <= interval) return false;
  time = std::fmod(time, interval);
  return true;
}

void CoreTimer::OnFrame() {
  auto gone = rt::TakeOut(m_Timers, [this](const Timer& timer) { return IsRemoved(timer.id); });
  m_Removes.clear();
  gone.clear();  // what dies with them may add and remove timers
  // Timers that callbacks add have their turn in the next round.
  size_t i = 0;
  for (int round = 0; round < kMaxRounds && i < m_Timers.size(); ++round) {
    for (const size_t end = m_Timers.size(); i < end && !IsDestroyed(); ++i) Step(m_Timers[i]);
  }
}

void CoreTimer::Step(Timer& timer) {
  const uint32_t id = timer.id;
  if (IsRemoved(id)) return;
  if (timer.token.IsCancelled()) return MarkRemoved(id);
  if (!timer.Advance(rt::Time::GetDeltaTime())) return;
  // The callback may move the list, and `timer` with it.
  const bool onlyOnce = timer.onlyOnce;
  rt::Guarded(timer.action);
  if (onlyOnce) MarkRemoved(id);
}

void CoreTimer::OnDestroyed() {
  if (m_Instance == rt::Ref(this)) m_Instance = nullptr;
}

static const rt::StateReset reset(&CoreTimer::ClearEverything);

}  // namespace Kestrum::Zaziv::Core3D

RT_CLASS(Kestrum::Zaziv::Core3D::CoreTimer, RT_BASES(rt::Behaviour));
