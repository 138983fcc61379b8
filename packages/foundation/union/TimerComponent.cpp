#include "foundation/union/TimerComponent.h"

#include "engine/core/Describe.h"
#include "engine/core/TakeOut.h"
#include "engine/tasks/Time.h"

namespace Kestrum::Zaziv {

uint32_t TimerComponent::Add(float duration, rt::Action<> onComplete, int maxTimes) {
  m_Timers.push_back({m_NextId++, duration, maxTimes, std::move(onComplete)});
  return m_Timers.back().ID;
}

bool TimerComponent::HasTimer(uint32_t id) const {
  return std::ranges::find(m_Timers, id, &Timer::ID) != m_Timers.end();
}

void TimerComponent::Remove(uint32_t id) {
  rt::TakeOut(m_Timers, [id](const Timer& timer) { return timer.ID == id; });
}

bool TimerComponent::Timer::Update(float deltaTime) {
  if (MaxTimes >= 0 && m_LoopCount >= MaxTimes) return true;
  m_ElapsedTime += deltaTime;
  if (m_ElapsedTime < Duration) return false;
  m_ElapsedTime = 0;
  if (MaxTimes >= 0) ++m_LoopCount;
  rt::Guarded([&] {
    if (OnComplete) OnComplete();
  });
  return MaxTimes >= 0 && m_LoopCount >= MaxTimes;
}

void TimerComponent::OnFrame() {
  // Callbacks may add and remove timers: each is found again by its id, and new ones wait for the next frame.
  std::vector<uint32_t> ids;
  for (size_t i = m_Timers.size(); i-- > 0;) ids.push_back(m_Timers[i].ID);
  for (uint32_t id : ids) {
    if (IsDestroyed()) return;
    auto found = std::ranges::find(m_Timers, id, &Timer::ID);
    if (found == m_Timers.end()) continue;
    Timer timer = *found;
    bool finished = timer.Update(rt::Time::GetDeltaTime());
    found = std::ranges::find(m_Timers, id, &Timer::ID);
    if (found == m_Timers.end()) continue;
    if (finished)
      m_Timers.erase(found);
    else
      *found = std::move(timer);
  }
  if (m_Timers.empty()) SetEnabled(false);
}

}  // namespace Kestrum::Zaziv

RT_CLASS(Kestrum::Zaziv::TimerComponent, RT_BASES(rt::Behaviour));
