#pragma once
#include <array>

#include "engine/scene/content/Authored.h"
#include "scripting/quilox/core/CompositeInstruction.h"
#include "scripting/quilox/core/TickMemory.h"
#include "scripting/quilox/lib/logics/TimebasedCore.h"
#include "scripting/quilox/lib/motions/Easing.h"
#include "scripting/quilox/variables/VRef.h"

// Motions are the instructions that take time: a run lasts a duration, and each step writes the value of its moment. A
// unit ticks them, or an owner puts them at a time. A new one only says what a moment looks like:
//
//   class IN_Blink : public IN_MotionBase {
//     RT_OBJECT(IN_Blink)
//     rt::Ref<BoolRef> isOn;
//
//    protected:
//     void DoGoto(float normalizedTime) override { isOn->SetValue(normalizedTime < 0.5f); }
//   };
namespace Quillfox::Lib {

// Tells whether none of the floats that a value consists of is NaN or infinite.
template <class T>
bool IsFinite(const T& value) {
  constexpr uint32_t kExponent = 0x7f800000;  // all of its bits are set in those two alone
  bool isFinite = true;
  for (uint32_t part : std::bit_cast<std::array<uint32_t, sizeof(T) / sizeof(float)>>(value))
    isFinite &= (part & kExponent) != kExponent;
  return isFinite;
}
[[noreturn]] void ThrowNotFinite();
// Returns the value, which is a number or consists of floats. Throws ArgumentException when one is NaN or infinite.
template <class T>
const T& RequireFinite(const T& value) {
  if constexpr (!std::integral<T>) {
    if (!IsFinite(value)) ThrowNotFinite();
  }
  return value;
}

// Remembers the start value that a motion found at its first begin.
template <class T>
class MotionValueCache {
 public:
  const T& GetValue() const { return _cacheValue; }
  // Stores the value when the cache is empty or `force` is true, and else keeps the old one.
  void SetValue(T val, bool force) {
    if (!std::exchange(_hasValue, true) || force) _cacheValue = std::move(val);
  }
  void ClearValue() { *this = {}; }

 private:
  T _cacheValue{};
  bool _hasValue = false;
};

// The trace of a run that leads back to its start. One that is broken off leaves its last value in the variable, where
// the next run must not take it for a start of its own. The copy of an object in the middle of a run has the trace too.
class RunTrace : public rt::Object {
  RT_OBJECT(RunTrace)
  using Channels = std::array<float, 4>;
  // Puts the channels that are as the broken run has left them back to its start. The others were moved since.
  Channels Undo(Channels present) const;
  // Notes a step. The last one of a run leaves nothing to undo.
  void Note(const Channels& start, const Channels& written, bool isLastStep) {
    _start = start, _written = written, _isUnderWay = !isLastStep;
  }

 private:
  Channels _start{}, _written{};
  bool _isUnderWay = false;
};

// The run that all motions share, on top of a plain or a composite instruction.
template <class Base>
class Motion : public Base, public virtual ITimebasedInstruction, public IStepMemory {
  RT_LOCAL_OBJECT(Motion, Base, ITimebasedInstruction, IStepMemory)
  using Base::Evaluate;
  // Takes one step at that time, which is not clamped; a motion that is not under way begins first. Throws
  // InvalidStateException unless it is Ready, Evaluating or Ended.
  EvalResult Evaluate(float currentTime) override;
  float GetNormalizedTime() const override;
  float GetDuration() const override = 0;
  bool GetIsReverse() const override { return _isReverse; }
  void SetIsReverse(bool value) override { _isReverse = value; }
  bool GetUseUnscaledDeltaTime() const override { return _useUnscaledDeltaTime; }
  void SetUseUnscaledDeltaTime(bool value) override { _useUnscaledDeltaTime = value; }
  bool IsEndOfMotion() const { return _timeCore.IsEndOfMotion(); }
  // Makes the current step return Failed.
  void FailUnexpectedly() { _failed = true; }

 protected:
  // Finds the start value when a run begins. One that leads back on the way that the last one came keeps that one's.
  virtual void InitValues() {}
  // Writes the value of a moment: 0 is the start and 1 the end.
  virtual void DoGoto(float normalizedTime) = 0;

  void BeforeInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnBegin() override;
  EvalResult OnEvaluate(const TimeSession& time) override;
  void NoteStepMemory(TickMemory& memory) final;
  // Notes what a step reads besides the time. Unless it is overridden, these are all the described variables.
  virtual void NoteInputs(TickMemory& memory);

  // Tells whether this step has failed, or has met an error. A variable with an error reads as zero, so that a value
  // worked out since must not be written: the object would jump to the origin when its target is destroyed.
  bool HasFailed() const { return _failed || this->GetState() == InstructionState::ErrorEncountered; }
  // Writes the value unless the step has failed. Throws ArgumentException for one that is NaN or infinite.
  template <class T>
  void Write(const rt::Ref<VariableRef<T>>& variable, const T& value) const {
    if (!HasFailed()) variable->SetValue(RequireFinite(value));
  }

  TimebasedCore _timeCore{*this};
  rt::Ref<RunTrace> _trace;  // is there from the first begin on; derived classes describe it
  bool _keepsStart = false;  // in the next begin

 private:
  TimebasedCore::Pace GetPace() const { return {GetDuration(), _isReverse, _useUnscaledDeltaTime}; }

  bool _failed = false;
  bool _isReverse = false;
  bool _useUnscaledDeltaTime = false;
};
extern template class Motion<BasicInstruction>;
extern template class Motion<CompositeInstruction>;

// The base of the motions that work out their values themselves.
class IN_MotionBase : public Motion<BasicInstruction> {
  RT_OBJECT(IN_MotionBase)
  enum class Method {
    FromTo,      // From `from` to `to`.
    To,          // From the value that the variable had to `to`.
    AlongCurve,  // The ease gives the value itself.
  };
  RT_NESTED_ENUM(Method, FromTo, To, AlongCurve)

  rt::Ref<FloatRef> duration = VRef::Basic::Float(1);

  // Returns the value of `duration`, or 0 when that is missing or not valid.
  float GetDuration() const override;
  // Takes a step at that time within a run of its owner: if it has to begin again, it keeps the start value it has.
  EvalResult Continue(float currentTime);
  // Tells whether the run under way notes its steps, so that a broken one can be undone.
  bool LeavesTrace() const { return _leadsBack; }
  // Says whether its owner leads the value back to where this motion sets out.
  void SetIsLedBack(bool value) { _isLedBack = value; }

  // Returns one channel along a curve: `value` unless it is animated, else the curve's value, plus `value` if relative.
  static float GetValue(float value, bool animate, const rt::Ref<EaseEvalRef>& evaluator, float normalizedTime,
                        bool relative);
  // Returns one channel on its way, or `from` unless it is animated.
  static float GetValue(float from, float to, bool animate, const rt::Ref<EaseEvalRef>& evaluator,
                        float normalizedTime);

 protected:
  // Offers the variable's present value to the cache at a begin, and returns the start value.
  template <class T>
  static T Capture(MotionValueCache<T>& cache, T present, bool everyTime) {
    cache.SetValue(std::move(present), everyTime);
    return cache.GetValue();
  }

  using Channels = RunTrace::Channels;
  // Begins a run. `leadsBack` tells whether it comes back to its start by itself.
  void BeginTrace(bool leadsBack) { _leadsBack = leadsBack || _isLedBack; }
  // Returns the start value that the variable's present value stands for.
  Channels Undisturbed(const Channels& present) const { return _leadsBack ? _trace->Undo(present) : present; }
  void NoteStep(const Channels& start, const Channels& written);

 private:
  friend class IN_MotionBaseComposite;

  bool _isLedBack = false, _leadsBack = false;
};

// Does nothing for its duration.
class IN_Wait : public IN_MotionBase {
  RT_OBJECT(IN_Wait)
 protected:
  void DoGoto(float) override {}
};

// The base of the motions that put a child motion, or something else, at their own time.
class IN_MotionBaseComposite : public Motion<CompositeInstruction> {
  RT_OBJECT(IN_MotionBaseComposite)
  // Takes the start value anew at each begin; otherwise every run starts where the first one did.
  bool updateInitValueEverytime = false;

  // Tells whether the normalized time is exactly at its end.
  bool IsEndOfMotion() const { return GetNormalizedTime() == (GetIsReverse() ? 0 : 1); }

 protected:
  // Makes `child` the motion that GotoChild moves. It follows this one's life, but takes no steps of its own.
  void AddChild(rt::Ref<IN_MotionBase> child, StageFlag afterInvokationFlags);
  // Puts the child at that time, in this motion's direction, and fails when the child does. Only the first call of a
  // run lets the child take a new start value.
  void GotoChild(float seconds) { GotoChild(seconds, GetIsReverse()); }
  void GotoChild(float seconds, bool isReverse);

  void BeforeReInitialize(ReInitializeOptions options) override;
  void AfterReInitialize(ReInitializeOptions options) override;
  void OnBegin() override;
  void NoteInputs(TickMemory& memory) override;
  void NoteChild(TickMemory& memory);

 private:
  rt::Ref<IN_MotionBase> _child;
  bool _childHasBegun = false;
};

}  // namespace Quillfox::Lib
