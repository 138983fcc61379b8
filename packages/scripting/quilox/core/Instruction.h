#pragma once
#include "scripting/quilox/core/Attributes.h"
#include "scripting/quilox/core/ILogicUnit.h"
#include "scripting/quilox/core/InstructionState.h"
#include "scripting/quilox/core/errors/PossibleErrorSource.h"

// One node of an authored script. Its author writes the hooks and the description, from which the instruction is
// loaded, copied and saved, and its variables are initialised, named and checked:
//
//   class IN_Add : public BasicInstruction {
//     RT_OBJECT(IN_Add)
//     rt::Ref<IntRef> amount = VRef::Basic::Int(1), sum;
//
//    protected:
//     EvalResult OnEvaluate(const TimeSession& time) override {
//       sum->SetValue(sum->GetValue() + amount->GetValue());
//       return EvalResult::Success;
//     }
//   };
//   RT_CLASS(IN_Add, RT_BASES(BasicInstruction), RT_FIELD(amount), RT_FIELD(sum).With(WritableAttribute));
//
// A variable's field is always filled once loaded, unless it is marked rt::ByReference. What a hook throws, and what a
// variable cannot do, becomes an error record and puts the instruction and all above it into their error state.
namespace Quillfox {

// Its owner initialises it once (InstructionExtensions::TryInitialize), resets and prewarms it before a run, evaluates
// it each tick until the result is not Running, and keeps a Ref to it during all these calls. Of the main thread.
class Instruction : public PossibleErrorSource<InstructionError>,
                    public virtual IRequireInitialize,
                    public virtual IReInitialize {
  RT_OBJECT(Instruction)
  // Returns the name that the author gave it, which may be empty.
  const std::string& GetName() const { return _name; }
  rt::Ref<IBasicLogicUnit> GetRootLogicUnit() const { return _rootLogicUnit.Lock(); }
  ActiveStatus GetActivateStatus() const { return _activateStatus; }
  InstructionState GetState() const { return _state; }
  // Returns the result of the last evaluation, which a reset does not change.
  EvalResult GetEvalResult() const { return _evalResult; }
  // Tells whether it is Ready, Evaluating or Ended.
  bool CanEvaluate() const { return _state >= InstructionState::Ready && _state <= InstructionState::Ended; }
  // Throws InvalidStateException unless CanEvaluate.
  void CheckCanEvaluate() const;
  // Tells whether it is Ended, ErrorEncountered or Disposed.
  bool IsOver() const { return _state > InstructionState::Evaluating; }

  // Calls the three hooks of the initialisation, and leaves the state as it is.
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  // Ends it and initialises it again under the same unit and collector.
  void ReInitialize(ReInitializeOptions options) override;
  // Puts it under a unit and under the context's collector, initialises it and makes it Ready.
  virtual void RuntimeInitialize(rt::Ref<IBasicLogicUnit> logicUnit, const InitializeContext& ctx, bool onlyEssentials);
  virtual void Prewarm();
  // Begins a run unless one is under way, takes a step, and ends the run unless the result is Running.
  virtual EvalResult Evaluate(const TimeSession& time);
  // Interrupts the run, if one is under way.
  virtual void End() { End(_resultOnInterrupt); }
  // Makes it Ready again, also after an error. Throws InvalidStateException when it is Created or Disposed.
  virtual void ResetState();
  virtual void SetActivation(bool activated);
  virtual void OnValidate() {}
  void Dispose() override;
  // Notes what an evaluation reads of it and of the variables in its described fields.
  void NoteTickMemory(TickMemory& memory);

 protected:
  Instruction() = default;

  virtual void BeforeInitialize(const InitializeContext& ctx, bool onlyEssentials) {}
  // Initialises the variables that the description names (see InitializeFields). No class needs to override it.
  virtual void AutoInitializeByCode(const InitializeContext& ctx, bool onlyEssentials);
  virtual void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {}
  // Called once after each reset, before the first run.
  virtual void OnPrewarm() {}
  virtual void OnBegin() {}
  // Tells OnBegin whether this is the first run since the last reset.
  bool IsFirstRun() const { return _isFirstRun; }
  virtual EvalResult OnEvaluate(const TimeSession& time) { return EvalResult::Success; }
  // Called when a run has its result or is interrupted, but not after an error.
  virtual void OnEnd() {}
  virtual void BeforeReInitialize(ReInitializeOptions options) {}
  virtual void AfterReInitialize(ReInitializeOptions options) {}
  virtual void BeforeDispose() {}
  void OnDispose() override {}
  virtual void AfterDispose() {}

  void SetActivateStatus(ActiveStatus value) { _activateStatus = value; }
  void SetState(InstructionState value) { _state = value; }
  void SetEvalResult(EvalResult value) { _evalResult = value; }

  using PossibleErrorSource::EncounterError;
  void EncounterError(rt::Ref<Error> err) override;
  rt::Ref<Error> DoCreateError(Error::Cause cause) override;
  void OnErrorPushed(rt::Ref<Error> err) override;

  // The result of a run that is ended while it is still Running.
  EvalResult _resultOnInterrupt = EvalResult::Failed;

 private:
  EvalResult TakeStep(const TimeSession& time);
  void End(EvalResult result);
  void LogInitializedTwice(const rt::Ref<IBasicLogicUnit>& logicUnit) const;

  std::string _name;
  rt::WeakRef<IBasicLogicUnit> _rootLogicUnit;
  InstructionState _state = InstructionState::Created;
  EvalResult _evalResult = EvalResult::Running;
  ActiveStatus _activateStatus = ActiveStatus::Active;
  bool _prewarmed = false;
  bool _isFirstRun = true;
  bool _isEnding = false;
  bool _isDisposing = false;
};

// The base of ordinary instructions, which can change the hooks and nothing else.
class BasicInstruction : public Instruction {
  RT_OBJECT(BasicInstruction)
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) final {
    Instruction::Initialize(ctx, onlyEssentials);
  }
  void ReInitialize(ReInitializeOptions options) final { Instruction::ReInitialize(options); }
  void RuntimeInitialize(rt::Ref<IBasicLogicUnit> logicUnit, const InitializeContext& ctx, bool onlyEssentials) final {
    Instruction::RuntimeInitialize(std::move(logicUnit), ctx, onlyEssentials);
  }
  void Prewarm() final { Instruction::Prewarm(); }
  EvalResult Evaluate(const TimeSession& time) final { return Instruction::Evaluate(time); }
  void End() final { Instruction::End(); }
  void ResetState() final { Instruction::ResetState(); }
  void Dispose() final { Instruction::Dispose(); }

 protected:
  BasicInstruction() = default;
};

class IReevaluable : public rt::Interface {
  RT_INTERFACE(IReevaluable)
  virtual bool GetCanReevaluate() const = 0;
  // Returns the condition that gave the result, and the result.
  virtual std::pair<rt::Ref<IReevaluable>, EvalResult> Reevaluate(const TimeSession& time) = 0;
};

// The base of conditions, which their owner may ask again at any time.
class ConditionBehavior : public BasicInstruction, public virtual IReevaluable {
  RT_OBJECT(ConditionBehavior)
  std::pair<rt::Ref<IReevaluable>, EvalResult> Reevaluate(const TimeSession& time) final {
    return {this, StandardizeReevaluate(this, time)};
  }
  bool GetCanReevaluate() const override { return true; }
  // Evaluates once and ends the run: a result of Running counts as Failed.
  static EvalResult StandardizeReevaluate(rt::Ref<Instruction> ins, const TimeSession& time);

 protected:
  ConditionBehavior() = default;
};

// Names one run of a time line, which leads there and back on one way. Each pass in the mode Loop is a run of its own.
// With 0 there is none.
using RunId = uint64_t;

// What an owner orders of a time-based instruction. The outermost time line makes it, and all within hand it down.
struct Step {
  float time = 0;           // the seconds of the run that have passed, which are not clamped
  bool isReverse = false;   // the run goes from the end to the start
  bool isUnscaled = false;  // the owner goes by unscaled time
  bool isJump = false;      // the owner is put at another time, whatever its unit does, and not played up to there
  bool isReset = false;     // the jump leads back: all goes to where it has set out
  float room = INFINITY;    // the seconds that the owner has left from where the instruction begins
  RunId run = 0;
};

// An instruction whose effect follows a time line, so that an owner can put it at any time. Its class says
// `using Instruction::Evaluate;` beside the Evaluate that it adds; TimebasedCore keeps its time.
class ITimebasedInstruction : public rt::Interface {
  RT_INTERFACE(ITimebasedInstruction)
  virtual bool GetUseUnscaledDeltaTime() const = 0;
  virtual void SetUseUnscaledDeltaTime(bool value) = 0;
  virtual bool GetIsReverse() const = 0;
  virtual void SetIsReverse(bool value) = 0;
  virtual float GetNormalizedTime() const = 0;
  virtual float GetDuration() const = 0;
  // Evaluates the instruction as if so many seconds of its run had passed.
  virtual EvalResult Evaluate(float currentTime) = 0;
  // Evaluates the instruction as its owner orders it.
  virtual EvalResult Evaluate(const Step& step);
};

namespace InstructionExtensions {
// Returns the author's name for it, else its class name without "IN_"; "NULL" for no instruction.
std::string GetDisplayName(const rt::Ref<Instruction>& ins);
// Initialises it for a run under the unit, or its essentials alone.
void TryInitialize(rt::Ref<Instruction> ins, rt::Ref<IBasicLogicUnit> lu, const InitializeContext& ctx,
                   bool onlyEssentials);
}  // namespace InstructionExtensions

}  // namespace Quillfox
