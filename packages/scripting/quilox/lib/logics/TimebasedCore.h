#pragma once
#include "scripting/quilox/core/Instruction.h"

namespace Quillfox::Lib {

// The time keeping of one time-based instruction, which holds it as a member:
//
//   TimebasedCore _timeCore{*this};
//   bool GetIsReverse() const override { return _timeCore.GetIsReverse(); }  // and the other settings
//   EvalResult Evaluate(float currentTime) override { return _timeCore.EvaluateAt(*this, currentTime); }
//   EvalResult Evaluate(const Step& step) override { return _timeCore.EvaluateAt(*this, step); }
//   void OnBegin() override { _timeCore.ResetTime(); }
//   EvalResult OnEvaluate(const TimeSession& time) override {
//     Show(_timeCore.UpdateTime(time));
//     return _timeCore.IsEndOfMotion() ? EvalResult::Success : EvalResult::Running;
//   }
//
// The owner's duration is read anew at every step.
class TimebasedCore {
 public:
  explicit TimebasedCore(ITimebasedInstruction& ins) : _ins(&ins) {}

  // Tells whether only rounding parts two times, in seconds. Whatever asks whether a time line, a clip or a motion is
  // at its end asks this: by two measures, one would be over and the other not.
  static bool IsSameTime(double a, double b) {
    double larger = std::max(std::abs(a), std::abs(b));
    return std::abs(a - b) < 1e-6 * std::max(larger, 1.0);
  }

  float GetTimeElapsed() const { return _timeElapsed; }
  void SetTimeElapsed(float value) { _timeElapsed = value; }
  // While an owner orders a step, these are the owner's.
  bool GetIsReverse() const { return _step.isReverse; }
  void SetIsReverse(bool value) { _step.isReverse = value; }
  bool GetUseUnscaledDeltaTime() const { return _step.isUnscaled; }
  void SetUseUnscaledDeltaTime(bool value) { _step.isUnscaled = value; }
  bool GetIsSpecifyingTime() const { return _isSpecifyingTime; }
  float GetTimeSpecified() const { return _step.time; }

  // Returns the step under way, as it is handed down to what the instruction owns.
  const Step& GetStep() const { return _step; }
  // Tells, when the instruction begins, whether a new run does. Otherwise its time line's run goes on after this
  // instruction's end, or is led back, and what was noted at its beginning is still good.
  bool IsNewRun() const { return !_step.isReset && (!_isSpecifyingTime || _step.run != _lastRun); }
  static RunId NewRun();

  // Goes to where a run begins: 0, or the duration in reverse.
  void ResetTime();
  // Advances by the tick's time, or goes to the specified time, and returns the normalized time there. Next to the end
  // it goes to the end. An owner that knows its duration saves a call.
  float UpdateTime(const TimeSession& time) { return UpdateTime(time, _ins->GetDuration()); }
  float UpdateTime(const TimeSession& time, float duration);
  bool IsEndOfMotion() const { return IsEndOfMotion(_ins->GetDuration()); }
  // A motion without duration is over at once: no time passes in it.
  bool IsEndOfMotion(float duration) const { return duration <= 0 || _timeElapsed == (_step.isReverse ? 0 : duration); }

  // Evaluates the owner once at that time. Throws InvalidStateException when its state does not allow it.
  EvalResult EvaluateAt(Instruction& owner, float time);
  EvalResult EvaluateAt(Instruction& owner, const Step& step);

 private:
  ITimebasedInstruction* _ins;
  // What is ordered at the moment; between orders, the instruction's own settings.
  Step _step;
  RunId _lastRun = 0;  // of the last order
  float _timeElapsed = 0;
  bool _isSpecifyingTime = false;
};

inline float TimebasedCore::UpdateTime(const TimeSession& time, float duration) {
  if (duration <= 0) return _step.isReverse ? 0 : 1;
  float end = _step.isReverse ? 0 : duration;
  float elapsed = _step.time;
  if (!_isSpecifyingTime) {
    float delta = _step.isUnscaled ? time.GetUnscaledDeltaTime() : time.GetDeltaTime();
    elapsed = _timeElapsed + (_step.isReverse ? -delta : delta);
    if (_step.isReverse ? elapsed < end : elapsed > end) elapsed = end;
  }
  if (IsSameTime(elapsed, end)) elapsed = end;
  _timeElapsed = elapsed;
  return elapsed / duration;
}

}  // namespace Quillfox::Lib
