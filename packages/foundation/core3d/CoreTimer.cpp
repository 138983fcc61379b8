/*
 * Fires callbacks after a delay, at intervals or in each frame, from one list held by a component
 * on the core object. The public adders describe an entry as a Timer and pass it to Add, which
 * checks it, numbers it and stores it. OnFrame then runs Step on the entries, and a false result
 * ends the entry. Removal goes through LetLeave, which only marks an entry, so the list itself
 * changes later.
 */
#include "foundation/core3d/CoreTimer.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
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
  // Starting at a full interval makes the first time step count as due: with 3 seconds, 3 + 0.02
  // is above 3, and 0.02 is carried on.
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
  // Written as a negation so that NaN is refused too.
  if (!(timer.interval >= 0)) throw rt::ArgumentOutOfRangeException(timer.onlyOnce ? "timeout" : "interval");
  if (timer.token.IsCancelled()) return 0;
  rt::Ref<CoreTimer> instance = GetInstance();
  // Counting up first makes 1 the first id, which leaves 0 to mean that nothing was added.
  timer.id = ++s_ID;
  timer.addedInFrame = rt::Time::GetFrameCount();
  timer.target = refObj ? *refObj : instance;
  instance->m_Timers.Add(std::move(timer));
  return s_ID;
}

template <class F>
bool CoreTimer::LetLeave(const F& matches) {
  rt::Ref<CoreTimer> instance = GetInstance();
  Timer* timer = instance ? instance->m_Timers.Find(matches) : nullptr;
  if (timer) timer->isLeaving = true;
  return timer;
}
void CoreTimer::Remove(uint32_t id) {
  if (id != 0) LetLeave([&](const Timer& timer) { return timer.id == id; });
}
void CoreTimer::Remove(const rt::Action<>& action) {
  if (!action.IsNull()) LetLeave([&](const Timer& timer) { return timer.action == action; });
}
void CoreTimer::RemoveAll(const Owner& refObj) {
  if (refObj.IsNull()) return;
  const rt::WeakRef owner(refObj);
  // Skipping entries already marked lets each turn find another one; without that the loop would
  // find the first again and never end.
  while (LetLeave([&](const Timer& timer) { return !timer.isLeaving && timer.target == owner; })) {
  }
}

rt::Ref<CoreTimer> CoreTimer::GetInstance() {
  if (!CoreObject::Ins) {
    rt::LogError("CoreTimer.Instance: CoreObject.Ins is null");
    return nullptr;
  }
  if (!m_Instance) m_Instance = CoreObject::GetGO()->AddComponent<CoreTimer>();
  return m_Instance;
}

bool CoreTimer::Timer::IsDue() {
  if (!onlyOnce && interval <= 0) return true;
  // The time of this frame had passed before it came.
  if (interval > 0 && addedInFrame == rt::Time::GetFrameCount()) return false;
  time += rt::Time::GetDeltaTime();
  if (time <= interval) return false;
  // Keeps what is over, so that intervals do not drift: 3.2 of 3 seconds leaves 0.2. After a long
  // frame it still fires once: 7 leaves 1. For a timeout of 0 the result is NaN, but Step ends
  // that entry anyway.
  time = std::fmod(time, interval);
  return true;
}

bool CoreTimer::Timer::Step() {
  if (isLeaving || token.IsCancelled()) return false;
  if (!IsDue()) return true;
  // Guarded, so that a one-time entry whose callback fails still ends below.
  rt::Guarded(action);
  return !onlyOnce;
}

void CoreTimer::OnFrame() { m_Timers.ForEach(&Timer::Step, kMaxRounds); }

void CoreTimer::OnDestroyed() {
  m_Timers.Clear();
  // After ClearEverything another component may have taken this place, and the end of the old one
  // must not drop it.
  if (m_Instance == rt::Ref(this)) m_Instance = nullptr;
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &CoreTimer::ClearEverything);

RT_CLASS(CoreTimer, RT_BASES(rt::Behaviour));

}  // namespace Kestrum::Zaziv::Core3D
