#pragma once
#include "scripting/quilox/core/Instruction.h"

namespace Quillfox::Lib {

// The time keeping of one time-based instruction, which holds it as a member:
//
//   TimebasedCore _timeCore{*this};
//   EvalResult Evaluate(float currentTime) override { return _timeCore.EvaluateAt(*this, currentTime); }
//   void OnBegin() override { _timeCore.ResetTime(); }
//   EvalResult OnEvaluate(const TimeSession& time) override {
//     Show(_timeCore.UpdateTime(time));
//     return _timeCore.IsEndOfMotion() ? EvalResult::Success : EvalResult::Running;
//   }
//
// The owner's duration and direction are read anew at every step.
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
  float GetTimeSpecified() const { return _timeSpecified; }
  void SetTimeSpecified(float value) { _timeSpecified = value; }
  bool GetIsSpecifyingTime() const { return _isSpecifyingTime; }
  void SetIsSpecifyingTime(bool value) { _isSpecifyingTime = value; }

  // Goes to where a run begins: 0, or the duration in reverse.
  void ResetTime();
  // The same, for owners that keep something from the beginning of a run, such as a start value. Returns whether this
  // run leads back on the way that the last one came, so that they must not take it anew.
  bool BeginRun(bool isFirstRun);
  // Advances by the tick's time, or goes to the specified time, and returns the normalized time there. Next to the end
  // it goes to the end.
  float UpdateTime(const TimeSession& time) { return UpdateTime(time, GetPace()); }
  bool IsEndOfMotion() const { return IsEndOfMotion(GetPace()); }

  // What a step asks its owner. An owner that knows it already saves the calls.
  struct Pace {
    float duration;
    bool isReverse, isUnscaled;
  };
  float UpdateTime(const TimeSession& time, Pace pace);
  // A motion without duration is over at once: no time passes in it.
  bool IsEndOfMotion(Pace pace) const {
    return pace.duration <= 0 || _timeElapsed == (pace.isReverse ? 0 : pace.duration);
  }

  // Between these two, UpdateTime goes to that time, which is not clamped.
  void BeginSpecifyTime(float time);
  void EndSpecifyTime() { _isSpecifyingTime = false; }
  // Evaluates the owner once at that time. Throws InvalidStateException when its state does not allow it.
  EvalResult EvaluateAt(Instruction& owner, float time);

 private:
  Pace GetPace() const { return {_ins->GetDuration(), _ins->GetIsReverse(), _ins->GetUseUnscaledDeltaTime()}; }

  ITimebasedInstruction* _ins;
  float _timeElapsed = 0;
  float _timeSpecified = 0;
  bool _isSpecifyingTime = false;
  bool _wasReverse = false;
};

inline float TimebasedCore::UpdateTime(const TimeSession& time, Pace pace) {
  if (pace.duration <= 0) return pace.isReverse ? 0 : 1;
  float end = pace.isReverse ? 0 : pace.duration;
  float elapsed = _timeSpecified;
  if (!_isSpecifyingTime) {
    float delta = pace.isUnscaled ? time.GetUnscaledDeltaTime() : time.GetDeltaTime();
    elapsed = _timeElapsed + (pace.isReverse ? -delta : delta);
    if (pace.isReverse ? elapsed < end : elapsed > end) elapsed = end;
  }
  if (IsSameTime(elapsed, end)) elapsed = end;
  _timeElapsed = elapsed;
  return elapsed / pace.duration;
}

}  // namespace Quillfox::Lib
