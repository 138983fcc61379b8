#pragma once
#include "engine/scene/content/Authored.h"
#include "scripting/quilox/core/CompositeInstruction.h"
#include "scripting/quilox/core/TickMemory.h"
#include "scripting/quilox/lib/logics/TimebasedCore.h"
#include "scripting/quilox/lib/motions/Easing.h"
#include "scripting/quilox/variables/Channels.h"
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

// Remembers for one motion what it has done to its variable, and so knows where the next run sets out. The copy of an
// object knows it too. Values are compared exactly: each number for itself, and a rotation as a whole.
struct MotionValueCache {
  RT_RECORD(MotionValueCache)
  // Returns the start of a run that begins with this value in the variable, which belongs to `whose`. That is the value
  // itself or, unless `everyTime` is set, the one that the first run of this object has found. But what is still as the
  // motion has left it keeps the start that it had, when the run is no new one, or when the last one was broken off on
  // a way that leads back.
  template <class T>
  T Begin(const rt::Ref<rt::Object>& whose, const T& present, bool isNewRun, bool everyTime) {
    constexpr bool isWhole = std::same_as<T, rt::Quaternion>;
    return FromParts<T>(Begin(rt::Cast<rt::EngineObject>(whose), ToParts(present), isWhole, isNewRun, everyTime));
  }
  // Notes what the variable says after each write of the motion.
  template <class T>
  void Leave(const T& readBack) {
    _left = ToParts(readBack);
  }
  // Lets the next run take the place of the first one.
  void ClearValue() { _hasFirst = false; }

  // Says that the run under way comes back to its start by itself.
  bool comesBack = false;

 private:
  using Parts = std::array<int, 4>;  // the bits of the value's numbers
  template <class T>
  static Parts ToParts(const T& value) {
    Parts parts{};
    std::memcpy(parts.data(), &value, sizeof value);
    return parts;
  }
  template <class T>
  static T FromParts(const Parts& parts) {
    T value;
    std::memcpy(static_cast<void*>(&value), parts.data(), sizeof value);
    return value;
  }
  Parts Begin(const rt::Ref<rt::EngineObject>& whose, const Parts& present, bool isWhole, bool isNewRun,
              bool everyTime);

  Parts _first{}, _start{}, _left{};
  rt::WeakRef<rt::EngineObject> _whose;
  bool _hasFirst = false;
};

// The run that all motions share, on top of a plain or a composite instruction.
template <class Base>
class Motion : public Base, public virtual ITimebasedInstruction, public IStepMemory {
  RT_LOCAL_OBJECT(Motion, Base, ITimebasedInstruction, IStepMemory)
  using Base::Evaluate;
  // Takes one step at that time, which is not clamped; a motion that is not under way begins first. Throws
  // InvalidStateException unless it is Ready, Evaluating or Ended.
  EvalResult Evaluate(float currentTime) override { return _timeCore.EvaluateAt(*this, currentTime); }
  EvalResult Evaluate(const Step& step) override { return _timeCore.EvaluateAt(*this, step); }
  float GetNormalizedTime() const override;
  float GetDuration() const override = 0;
  bool GetIsReverse() const override { return _timeCore.GetIsReverse(); }
  void SetIsReverse(bool value) override { _timeCore.SetIsReverse(value); }
  bool GetUseUnscaledDeltaTime() const override { return _timeCore.GetUseUnscaledDeltaTime(); }
  void SetUseUnscaledDeltaTime(bool value) override { _timeCore.SetUseUnscaledDeltaTime(value); }
  bool IsEndOfMotion() const { return _timeCore.IsEndOfMotion(); }
  // Makes the current step return Failed.
  void FailUnexpectedly() { _failed = true; }

 protected:
  // Finds the start value when the motion begins, and again when it is led back in the middle of its run: what it moves
  // may have been carried elsewhere since.
  virtual void InitValues() {}
  // Writes the value of a moment: 0 is the start and 1 the end.
  virtual void DoGoto(float normalizedTime) = 0;

  void BeforeReInitialize(ReInitializeOptions options) override;
  void OnBegin() override;
  EvalResult OnEvaluate(const TimeSession& time) override;
  void NoteStepMemory(TickMemory& memory) final;
  // Notes what a step reads besides the time. Unless it is overridden, these are all the described variables.
  virtual void NoteInputs(TickMemory& memory);

  // Tells whether this step has failed, or has met an error. What could not be read since counts as zero.
  bool HasFailed() const { return _failed || this->GetState() == InstructionState::ErrorEncountered; }
  // Returns the start value of a run that begins with `present` in the variable which the motion writes.
  template <class T>
  T TakeStart(const VariableReferenceBase& variable, const T& present, bool everyTime) {
    return _cache->Begin(variable.GetTarget(), present, _timeCore.IsNewRun(), everyTime);
  }
  // Write the value of a step, unless that has failed. They throw ArgumentException for one that is NaN or infinite.
  template <class T>
  void Write(const rt::Ref<VariableRef<T>>& variable, const T& value) {
    if (!HasFailed()) variable->SetValue(RequireFinite(value));
    if (!HasFailed()) _cache->Leave(variable->GetValue());
  }
  void Write(const rt::Ref<VariableReferenceBase>& variable, const Channels& values);

  TimebasedCore _timeCore{*this};
  MotionValueCache _ownCache;             // derived classes describe it
  MotionValueCache* _cache = &_ownCache;  // for the child of a composite motion, that of its parent

 private:
  bool _failed = false;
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
  // Returns one channel along a curve: `value` unless it is animated, else the curve's value, plus `value` if relative.
  static float GetValue(float value, bool animate, const rt::Ref<EaseEvalRef>& evaluator, float normalizedTime,
                        bool relative);
  // Returns one channel on its way, or `from` unless it is animated.
  static float GetValue(float from, float to, bool animate, const rt::Ref<EaseEvalRef>& evaluator,
                        float normalizedTime);

 private:
  friend class IN_MotionBaseComposite;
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
  // Takes the start value anew at each begin; otherwise every run starts where the first one did. Both are meant so, as
  // docs/scripting.md says.
  bool updateInitValueEverytime = false;

 protected:
  // Makes `child` the motion that GotoChild moves. It follows this one's life, but takes no steps of its own.
  void AddChild(rt::Ref<IN_MotionBase> child, StageFlag afterInvokationFlags);
  // Puts the child at that time, in this motion's direction, and fails when the child does.
  void GotoChild(float seconds) { GotoChild(seconds, GetIsReverse()); }
  void GotoChild(float seconds, bool isReverse);

  void BeforeReInitialize(ReInitializeOptions options) override;
  void AfterReInitialize(ReInitializeOptions options) override;
  void NoteInputs(TickMemory& memory) override;
  void NoteChild(TickMemory& memory);

 private:
  rt::Ref<IN_MotionBase> _child;
};

}  // namespace Quillfox::Lib
