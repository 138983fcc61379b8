#pragma once
#include "engine/core/LiveList.h"
#include "services-2d/base/MonoSingleton.h"

namespace Kestrum::Framework::Schedulers {

// Runs a task after a delay of scaled time: `repetTimes` times, or endlessly for -1, with the delay before each run.
// Any other count runs it once.
class Timer : public rt::Object {
  RT_OBJECT(Timer)
  Timer(float delay, int16_t repetTimes, rt::Action<> task);

  void ResetTime();
  // Lets so many seconds pass, and returns true when the timer has finished. An error of the task is logged.
  bool Update(float elapsed);

  float delay;
  int16_t repetTimes;
  float residueTime;
  int residueRepetTimes;

 private:
  rt::Action<> task;
};

// Gives code that is no component a place in every frame: first the update event, then the timers in the order in
// which they were added. Main thread only.
//
//   auto timer = Scheduler::GetInstance()->Repeat(0.5f, {this, &Clock::Tick});
class Scheduler : public Base::Singleton::MonoSingleton<Scheduler> {
  RT_OBJECT(Scheduler)
  // A subscriber that throws ends the frame's step: later subscribers and the timers miss that frame.
  void AddUpdateEvent(rt::Action<> handler);
  void RemoveUpdateEvent(const rt::Action<>& handler);

  rt::Ref<Timer> Wait(float delay, int16_t repetTimes, rt::Action<> task);
  rt::Ref<Timer> Wait(float delay, rt::Action<> task) { return Wait(delay, 1, std::move(task)); }
  rt::Ref<Timer> Repeat(float delay, rt::Action<> task) { return Wait(delay, -1, std::move(task)); }
  // Does nothing for none, and for a timer that is not scheduled.
  void Stop(rt::Ref<Timer> timer);
  // Gives the timer its full delay and count again, and schedules it unless it is scheduled still.
  void ReStart(rt::Ref<Timer> timer);

 protected:
  void OnFrame() override;
  void OnDestroyed() override;

 private:
  rt::LiveList<rt::Ref<Timer>> timers;
  std::vector<rt::Action<>> UpdateEvent;
};

}  // namespace Kestrum::Framework::Schedulers
