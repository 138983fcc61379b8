#include "engine/tasks/Waits.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"

namespace rt {

const Box& CustomWait::GetCurrent() const {
  static const Box none = nullptr;
  return none;
}

bool WaitForRealSeconds::KeepWaiting() {
  if (_end < 0) _end = Time::GetRealTime() + _seconds;
  if (Time::GetRealTime() < _end - Time::kTolerance) return true;
  _end = -1;
  return false;
}

}  // namespace rt

RT_CLASS(rt::WaitForSeconds);
RT_CLASS(rt::WaitForEndOfFrame);
RT_CLASS(rt::WaitForPhysicsStep);
RT_CLASS(rt::CustomWait, RT_BASES(rt::Enumerator));
RT_CLASS(rt::WaitForRealSeconds, RT_BASES(rt::CustomWait));
RT_CLASS(rt::WaitUntil, RT_BASES(rt::CustomWait));
