#pragma once
#include "engine/core/LiveList.h"
#include "engine/core/ThreadSafeEvent.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::ScrollPanel {

enum class SimpleTimerMode { Timeout, Interval, FrameLoop, FixedFrameLoop };
RT_ENUM(SimpleTimerMode, Timeout, Interval, FrameLoop, FixedFrameLoop)

// A timer that moves only when it is updated, by hand or by the TimerSystem.
class SimpleTimer : public rt::Object {
  RT_OBJECT(SimpleTimer)
  explicit SimpleTimer(SimpleTimerMode mode) : _mode(mode) {}

  // Listeners get the number of triggers so far. What they throw is logged.
  rt::ThreadSafeEvent<int> OnTrigger;

  bool GetIsRunning() const { return _isRunning; }
  float GetTime() const { return _time; }
  int GetTriggerTimes() const { return _triggerTimes; }
  SimpleTimerMode GetMode() const { return _mode; }
  float GetProgress() const { return _time == 0 ? 0 : currentTime / _time; }
  // A timeout has run out. One of no length never counts as completed.
  bool GetCompleted() const { return _mode == SimpleTimerMode::Timeout && !_isRunning && GetProgress() == 1; }

  // The sign of the time is ignored. Throws InvalidOperationException while it runs.
  void Start(float time);
  void Stop(bool resetData);
  void Reset() { Stop(true); }
  // Lets the frame's time pass, or the given one. An interval makes up for every period that it has missed.
  void Update();
  void Update(float time);
  // Triggers a FixedFrameLoop, whether it runs or not.
  void FixedUpdate();

 private:
  void Trigger() { OnTrigger.Raise(++_triggerTimes); }
  void CatchUp();

  const SimpleTimerMode _mode;
  bool _isRunning = false;
  float _time = 0;
  float currentTime = 0;
  int _triggerTimes = 0;
};

// Runs timers, each for as long as its reference object is not destroyed. Those that name none end with the scene that
// is active when they are made.
//
//   TimerSystem::Timeout(2, {rt::WeakRef(this), &Hint::Show}, this);
//   TimerSystem::RemoveTimer(this);
class TimerSystem : public rt::Behaviour {
  RT_OBJECT(TimerSystem)
  using Timer = rt::Ref<SimpleTimer>;

  // Made on first use. While the app is not playing it logs an error and returns none.
  static rt::Ref<TimerSystem> GetIns();
  // Destroys the system with all its timers, for the app's exit.
  static void ClearEverything();

  static Timer Timeout(const rt::Ref<rt::Object>& refObj, float timeout, rt::Action<> onComplete);
  static Timer Interval(const rt::Ref<rt::Object>& refObj, float interval, rt::Action<int> onTrigger);
  static Timer FrameLoop(const rt::Ref<rt::Object>& refObj, rt::Action<> onFrameLoop);
  static Timer FixedFrameLoop(const rt::Ref<rt::Object>& refObj, rt::Action<> onFrameLoop);
  static Timer Timeout(float timeout, rt::Action<> onComplete, const rt::Ref<rt::EngineObject>& refObj = nullptr) {
    return Timeout(refObj, timeout, std::move(onComplete));
  }
  static Timer Interval(float interval, rt::Action<int> onTrigger, const rt::Ref<rt::EngineObject>& refObj = nullptr) {
    return Interval(refObj, interval, std::move(onTrigger));
  }
  static Timer FrameLoop(rt::Action<> onFrameLoop, const rt::Ref<rt::EngineObject>& refObj = nullptr) {
    return FrameLoop(refObj, std::move(onFrameLoop));
  }
  static Timer FixedFrameLoop(rt::Action<> onFrameLoop, const rt::Ref<rt::EngineObject>& refObj = nullptr) {
    return FixedFrameLoop(refObj, std::move(onFrameLoop));
  }

  // Removes all timers of a reference object, or one timer. Listeners may call them: a removed timer is not updated
  // again.
  static void RemoveTimer(const rt::Ref<rt::Object>& refObj);
  static void RemoveTimer(const Timer& timer);

 protected:
  void OnCreated() override;
  void OnDestroyed() override;
  void OnFrame() override { Pass(&SimpleTimer::Update); }
  void OnPhysicsStep() override { Pass(&SimpleTimer::FixedUpdate); }

 private:
  struct Item {
    Timer timer;
    rt::Ref<rt::Object> refObject;
  };
  static Timer Add(SimpleTimerMode mode, const rt::Ref<rt::Object>& refObj, float time, rt::Action<int> listener);
  void Pass(void (SimpleTimer::*tick)());
  void MakeGeneralRefObj();
  void OnActiveSceneChanged(const rt::Ref<rt::Scene>&, const rt::Ref<rt::Scene>&) { MakeGeneralRefObj(); }

  rt::LiveList<Item> items;  // the newest first
  rt::Ref<rt::SceneObject> _generalRefObj;
};

}  // namespace Kestrum::Nimbo::ScrollPanel
