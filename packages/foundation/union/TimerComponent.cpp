#include "foundation/union/TimerComponent.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"

namespace Kestrum::Zaziv {

uint32_t TimerComponent::Add(float duration, rt::Action<> onComplete, int maxTimes) {
  m_Timers.AddFirst({m_NextId, duration, maxTimes, std::move(onComplete)});
  return m_NextId++;
}

bool TimerComponent::HasTimer(uint32_t id) {
  return m_Timers.Find([id](const Timer& timer) { return timer.ID == id; });
}

void TimerComponent::Remove(uint32_t id) {
  m_Timers.Remove([id](const Timer& timer) { return timer.ID == id; });
}

bool TimerComponent::Timer::Update(float deltaTime) {
  if (MaxTimes == 0) return false;
  m_ElapsedTime += deltaTime;
  if (m_ElapsedTime < Duration) return true;
  m_ElapsedTime = 0;
  rt::Guarded([&] {
    if (OnComplete) OnComplete();
  });
  return MaxTimes < 0 || --MaxTimes > 0;
}

void TimerComponent::OnFrame() {
  m_Timers.ForEach([](Timer& timer) { return timer.Update(rt::Time::GetDeltaTime()); });
  if (m_Timers.IsEmpty()) SetEnabled(false);
}

RT_CLASS(TimerComponent, RT_BASES(rt::Behaviour));

}  // namespace Kestrum::Zaziv
