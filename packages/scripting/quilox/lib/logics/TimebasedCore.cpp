#include "scripting/quilox/lib/logics/TimebasedCore.h"

namespace Quillfox::Lib {

void TimebasedCore::ResetTime() { _timeElapsed = _ins->GetIsReverse() ? _ins->GetDuration() : 0; }

bool TimebasedCore::BeginRun(bool isFirstRun) {
  ResetTime();
  bool isReverse = _ins->GetIsReverse();
  return std::exchange(_wasReverse, isReverse) != isReverse && !isFirstRun;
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
