#include "scripting/quilox/lib/logics/TimebasedCore.h"

namespace Quillfox::Lib {

// So many apart that the passes of a run find room between them.
RunId TimebasedCore::NewRun() {
  static RunId last = 0;
  return last += RunId{1} << 32;
}

void TimebasedCore::ResetTime() {
  _timeElapsed = _step.isReverse ? _ins->GetDuration() : 0;
  if (!_isSpecifyingTime) _step.run = NewRun();
}

EvalResult TimebasedCore::EvaluateAt(Instruction& owner, float time) {
  // Without an owner, each begin is that of a new run.
  const bool isBegin = owner.GetState() != InstructionState::Evaluating;
  return EvaluateAt(owner, Step{.time = time,
                                .isReverse = _ins->GetIsReverse(),
                                .isUnscaled = _ins->GetUseUnscaledDeltaTime(),
                                .run = isBegin ? NewRun() : _lastRun});
}

EvalResult TimebasedCore::EvaluateAt(Instruction& owner, const Step& step) {
  owner.CheckCanEvaluate();
  struct Order {
    TimebasedCore& core;
    const Step own = core._step;
    ~Order() {
      core._lastRun = core._step.run;
      core._step = own;
      core._isSpecifyingTime = false;
    }
  } order{*this};
  _step = step;
  _isSpecifyingTime = true;
  return owner.Evaluate(TimeSession());
}

}  // namespace Quillfox::Lib
