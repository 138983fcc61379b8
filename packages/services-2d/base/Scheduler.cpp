#include "services-2d/base/Scheduler.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/tasks/Time.h"

RT_CLASS(Kestrum::Framework::Schedulers::Timer, RT_FIELD(delay), RT_FIELD(repetTimes), RT_FIELD(residueTime),
         RT_FIELD(residueRepetTimes), RT_METHOD(ResetTime));
RT_CLASS(Kestrum::Framework::Schedulers::Scheduler, RT_BASES(rt::Behaviour), RT_METHOD(GetInstance), RT_METHOD(Stop),
         RT_METHOD(ReStart));

namespace Kestrum::Framework::Schedulers {

Timer::Timer(float delay, int16_t repetTimes, rt::Action<> task)
    : delay(delay), repetTimes(repetTimes), residueTime(delay), residueRepetTimes(repetTimes), task(std::move(task)) {}

void Timer::ResetTime() {
  residueTime = delay;
  residueRepetTimes = repetTimes;
}

bool Timer::Update(float elapsed) {
  residueTime -= elapsed;
  if (residueTime > 0) return false;
  rt::Ref self(this);
  try {
    task();
  } catch (...) {
    rt::LogError(rt::ToText(std::current_exception()));
  }
  const bool goesOn = repetTimes == -1 || (repetTimes >= 1 && --residueRepetTimes > 0);
  if (goesOn) residueTime = delay;
  return !goesOn;
}

void Scheduler::AddUpdateEvent(rt::Action<> handler) {
  if (handler) UpdateEvent.push_back(std::move(handler));
}

void Scheduler::RemoveUpdateEvent(const rt::Action<>& handler) {
  auto last = std::find(UpdateEvent.rbegin(), UpdateEvent.rend(), handler);
  if (last == UpdateEvent.rend()) return;
  // It dies last: what it held may come back to this list.
  rt::Action<> removed = std::move(*last);
  UpdateEvent.erase(std::next(last).base());
}

rt::Ref<Timer> Scheduler::Wait(float delay, int16_t repetTimes, rt::Action<> task) {
  auto timer = rt::New<Timer>(delay, repetTimes, std::move(task));
  ReStart(timer);
  return timer;
}

void Scheduler::Stop(rt::Ref<Timer> timer) {
  if (!timer || std::erase(timers, timer) == 0) return;
  std::erase(_added, timer);
  timer->_isScheduled = false;
}

void Scheduler::ReStart(rt::Ref<Timer> timer) {
  timer->ResetTime();
  if (std::exchange(timer->_isScheduled, true)) return;
  timers.push_back(timer);
  _added.push_back(timer);
}

void Scheduler::OnFrame() {
  rt::Ref self(this);
  for (const rt::Action<>& handler : std::vector(UpdateEvent)) handler();
  _added.clear();
  Advance(timers);
  // What the tasks added has its turn in this frame too. What those add waits, or timers without delay would never
  // let the frame end.
  for (const rt::Ref<Timer>& timer : std::exchange(_added, {})) Advance({timer});
}

void Scheduler::Advance(std::vector<rt::Ref<Timer>> some) {
  for (const rt::Ref<Timer>& timer : some) {
    if (!timer->_isScheduled || std::ranges::count(_added, timer) > 0) continue;
    if (timer->Update(rt::Time::GetDeltaTime())) Stop(timer);
  }
}

void Scheduler::OnDestroyed() {
  _added.clear();
  for (const rt::Ref<Timer>& timer : std::exchange(timers, {})) timer->_isScheduled = false;
  std::exchange(UpdateEvent, {});
}

}  // namespace Kestrum::Framework::Schedulers
