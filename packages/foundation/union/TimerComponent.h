#pragma once
#include "engine/core/LiveList.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Zaziv {

// Timers in scaled time on one scene object. It sleeps while it has none.
class TimerComponent : public rt::Behaviour {
  RT_OBJECT(TimerComponent)

  // Calls back every `duration` seconds, `maxTimes` times; without end when that is negative.
  uint32_t Add(float duration, rt::Action<> onComplete, int maxTimes);
  bool HasTimer(uint32_t id);
  void Remove(uint32_t id);

 protected:
  void OnFrame() override;
  void OnDestroyed() override { m_Timers.Clear(); }

 private:
  struct Timer {
    uint32_t ID;
    float Duration;
    int MaxTimes;  // still to come
    rt::Action<> OnComplete;
    float m_ElapsedTime = 0;
    bool Update(float deltaTime);  // false: it has finished
  };
  rt::LiveList<Timer> m_Timers;  // the newest first
  uint32_t m_NextId = 1;
};

}  // namespace Kestrum::Zaziv
