#include "scripting/quilox/lib/logics/TimebasedCore.h"

namespace Quillfox::Lib {

void TimebasedCore::ResetTime() { _timeElapsed = _ins->GetIsReverse() ? _ins->GetDuration() : 0; }

bool TimebasedCore::BeginRun(bool isFirstRun) {
  ResetTime();
  bool isReverse = _ins->GetIsReverse();
  return std::exchange(_wasReverse, isReverse) != isReverse && !isFirstRun;
}

float TimebasedCore::UpdateTime(const TimeSession& time, Pace pace) {
  float end = pace.isReverse ? 0 : pace.duration;
  if (pace.duration <= 0) return pace.isReverse ? 0 : 1;
  float delta = pace.isUnscaled ? time.GetUnscaledDeltaTime() : time.GetDeltaTime();
  if (_isSpecifyingTime)
    _timeElapsed = _timeSpecified;
  else
    _timeElapsed =
        pace.isReverse ? std::max(_timeElapsed - delta, 0.0f) : std::min(_timeElapsed + delta, pace.duration);
  if (IsSameTime(_timeElapsed, end)) _timeElapsed = end;
  return _timeElapsed / pace.duration;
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
