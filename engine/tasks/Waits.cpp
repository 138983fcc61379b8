#include "engine/tasks/Waits.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"

namespace rt {

const Box& CustomWait::GetCurrent() const {
  static const Box none = nullptr;
  return none;
}

bool WaitForRealSeconds::KeepWaiting() {
  if (_end < 0) _end = Time::GetAwakeTime() + _seconds;
  if (Time::GetAwakeTime() < _end - Time::kTolerance) return true;
  _end = -1;
  return false;
}

RT_CLASS(WaitForSeconds);
RT_CLASS(WaitForEndOfFrame);
RT_CLASS(WaitForPhysicsStep);
RT_CLASS(CustomWait, RT_BASES(Enumerator));
RT_CLASS(WaitForRealSeconds, RT_BASES(CustomWait));
RT_CLASS(WaitUntil, RT_BASES(CustomWait));

}  // namespace rt
