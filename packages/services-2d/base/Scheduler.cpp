#include "services-2d/base/Scheduler.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/tasks/Time.h"

namespace Kestrum::Framework::Schedulers {

RT_CLASS(Timer, RT_FIELD(delay), RT_FIELD(repetTimes), RT_FIELD(residueTime), RT_FIELD(residueRepetTimes),
         RT_METHOD(ResetTime));
RT_CLASS(Scheduler, RT_BASES(rt::Behaviour), RT_METHOD(GetInstance), RT_METHOD(Stop), RT_METHOD(ReStart));

Timer::Timer(float delay, int16_t repetTimes, rt::Action<> task)
    : delay(delay), repetTimes(repetTimes), residueTime(delay), residueRepetTimes(repetTimes), task(std::move(task)) {}

void Timer::ResetTime() {
  residueTime = delay;
  residueRepetTimes = repetTimes;
}

bool Timer::Update(float elapsed) {
  residueTime -= elapsed;
  if (residueTime > 0) return false;
  // Counted before the task, which may restart the timer.
  residueTime = delay;
  if (repetTimes != -1) --residueRepetTimes;
  rt::Ref self(this);
  try {
    task();
  } catch (...) {
    rt::LogError(rt::ToText(std::current_exception()));
  }
  return repetTimes != -1 && residueRepetTimes <= 0;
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
  timers.Remove([&](const rt::Ref<Timer>& each) { return each == timer; });
}

void Scheduler::ReStart(rt::Ref<Timer> timer) {
  timer->ResetTime();
  if (!timers.Find([&](const rt::Ref<Timer>& each) { return each == timer; })) timers.Add(timer);
}

void Scheduler::OnFrame() {
  for (const rt::Action<>& handler : std::vector(UpdateEvent)) handler();
  // What the tasks add has its turn in this frame too. What those add waits, or timers without delay would never let
  // the frame end.
  timers.ForEach([](const rt::Ref<Timer>& timer) { return !timer->Update(rt::Time::GetDeltaTime()); }, 2);
}

void Scheduler::OnDestroyed() {
  timers.Clear();
  std::exchange(UpdateEvent, {});
}

}  // namespace Kestrum::Framework::Schedulers
