#include "scripting/quilox/lib/logics/TimebasedCore.h"

#include "engine/math/Vector.h"

namespace Quillfox::Lib {

void TimebasedCore::ResetTime() { _timeElapsed = _ins->GetIsReverse() ? _ins->GetDuration() : 0; }

float TimebasedCore::UpdateTime(const TimeSession& time, Pace pace) {
  float end = pace.isReverse ? 0 : 1;
  if (pace.duration <= 0) return end;
  float delta = pace.isUnscaled ? time.GetUnscaledDeltaTime() : time.GetDeltaTime();
  if (_isSpecifyingTime)
    _timeElapsed = _timeSpecified;
  else
    _timeElapsed =
        pace.isReverse ? std::max(_timeElapsed - delta, 0.0f) : std::min(_timeElapsed + delta, pace.duration);
  float progress = _timeElapsed / pace.duration;
  return rt::Approximately(progress, end) ? end : progress;
}

bool TimebasedCore::IsEndOfMotion(Pace pace) const {
  // No time passes in a motion without duration, so one whose duration is negative, or fell to 0, would never end.
  return pace.duration <= 0 || rt::Approximately(_timeElapsed, pace.isReverse ? 0 : pace.duration);
}

void TimebasedCore::BeginSpecifyTime(float time) {
  _timeSpecified = time;
  _isSpecifyingTime = true;
}

EvalResult TimebasedCore::EvaluateAt(Instruction& owner, float time) {
  owner.CheckCanEvaluate();
  BeginSpecifyTime(time);
  try {
    EvalResult result = owner.Evaluate(TimeSession());
    EndSpecifyTime();
    return result;
  } catch (...) {
    EndSpecifyTime();
    throw;
  }
}

}  // namespace Quillfox::Lib
