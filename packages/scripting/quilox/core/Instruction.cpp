/*
 * Takes an instruction through its life: RuntimeInitialize moves it from Created to Ready,
 * Evaluate begins it and steps it until it is Ended, and from there it can begin again or be reset
 * to Ready. Errors met on the way become records, and pushing one sets the error state and the
 * result Failed. Since a hook may end or dispose its own instruction, the state is read again
 * after such calls. Small helpers for conditions, timed steps and display names follow.
 */
#include "scripting/quilox/core/Instruction.h"

#include <fmt/format.h>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/scene/content/Authored.h"
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/core/InitializeFields.h"
#include "scripting/quilox/core/TickMemory.h"
#include "scripting/quilox/core/errors/Exceptions.h"

namespace Quillfox {

RT_CLASS(Instruction, RT_BASES(PossibleErrorSource<InstructionError>, IRequireInitialize, IReInitialize),
         RT_MARK(rt::Serializable), RT_FIELD(_resultOnInterrupt).Hidden().With(rt::Serialized),
         RT_FIELD(_name).Hidden().With(rt::Serialized));
RT_CLASS(BasicInstruction, RT_BASES(Instruction));
RT_CLASS(IReevaluable);
RT_CLASS(ConditionBehavior, RT_BASES(BasicInstruction, IReevaluable));
RT_CLASS(ITimebasedInstruction);
RT_CLASS(IStepMemory);

using enum InstructionState;

void Instruction::CheckCanEvaluate() const {
  if (!CanEvaluate()) throw InvalidStateException(_state, {Ready, Evaluating, Ended});
}

// The fields come before OnInitialize, so that this hook can already use the variables and options
// of the instruction.
void Instruction::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  Guarded([&] {
    BeforeInitialize(ctx, onlyEssentials);
    AutoInitializeByCode(ctx, onlyEssentials);
    OnInitialize(ctx, onlyEssentials);
  });
}

void Instruction::AutoInitializeByCode(const InitializeContext& ctx, bool onlyEssentials) {
  InitializeFields(*this, ctx, onlyEssentials);
}

void Instruction::RuntimeInitialize(rt::Ref<IBasicLogicUnit> logicUnit, const InitializeContext& ctx,
                                    bool onlyEssentials) {
  Guarded([&] {
    // The error state is tested first because it also differs from Created, and would otherwise
    // only be logged as a second initialisation.
    if (!onlyEssentials && _state == ErrorEncountered) throw InvalidStateException(_state, {Created});
    if (!onlyEssentials && _state != Created) return LogInitializedTwice(logicUnit);
    _rootLogicUnit = logicUnit;
    // ReInitialize passes an empty context, which leaves the collector from the first
    // initialisation in place.
    if (ctx.IsValid()) SetErrorCollector(ctx.ErrorCollector, true);
    Initialize({ctx.EngineObject, GetErrorCollector()}, false);
    // An instruction whose initialisation has failed stays in its error state.
    if (!onlyEssentials && _state == Created) _state = Ready;
  });
}

void Instruction::LogInitializedTwice(const rt::Ref<IBasicLogicUnit>& logicUnit) const {
  std::string text = fmt::format("当前指令已初始化过！指令名称：{}，指令类型：{}", _name, GetType().GetFullName());
  if (logicUnit) {
    text += fmt::format("\n逻辑单元：{}({})，逻辑单元类型：{}", logicUnit->GetName(), logicUnit->GetId(),
                        logicUnit.GetObject()->GetType().GetFullName());
    if (auto root = logicUnit->GetRootObject()) text += "\nEngineObject名称：" + root->GetName();
  }
  DLog::LogError(text);
}

void Instruction::ReInitialize(ReInitializeOptions options) {
  if (_state == Evaluating) End();
  // Without this, RuntimeInitialize would refuse the instruction as already initialised. End has
  // to come before it, since it acts only on an instruction that is still Evaluating.
  _state = Created;
  if (options.Force) _prewarmed = false;
  ForgetCollectedErrors();
  Guarded([&] {
    BeforeReInitialize(options);
    RuntimeInitialize(GetRootLogicUnit(), {}, false);
    AfterReInitialize(options);
  });
}

void Instruction::Prewarm() {
  // The mark is set before the hook runs, so a hook that throws or asks for prewarming again is
  // not called twice. ResetState and a forced ReInitialize clear it.
  bool wasPrewarmed = std::exchange(_prewarmed, true);
  Guarded([&] {
    if (!CanEvaluate()) throw InvalidStateException(_state, {Ready, Ended});
    if (_state != Evaluating && !wasPrewarmed) OnPrewarm();
  });
}

EvalResult Instruction::Evaluate(const TimeSession& time) {
  try {
    return TakeStep(time);
  } catch (...) {
    EncounterError(std::current_exception());
    return _evalResult;
  }
}

// If OnEvaluate gives Running, Running and Success, three calls make one OnBegin, three OnEvaluate
// and one OnEnd. A fourth call begins again, with _isFirstRun now false because the state was
// Ended and not Ready.
inline EvalResult Instruction::TakeStep(const TimeSession& time) {
  if (_state != Evaluating) {
    CheckCanEvaluate();
    _isFirstRun = _state == Ready;
    _state = Evaluating;
    _evalResult = EvalResult::Running;
    OnBegin();
    if (_state == Disposed) return EvalResult::Failed;
  }
  // A deactivation during a run takes effect here, at the next step: the run is ended without
  // another OnEvaluate, and End replaces the result Running.
  if (_activateStatus == ActiveStatus::Inactivating) {
    End();
    return _evalResult;
  }
  EvalResult result = OnEvaluate(time);
  // A variable that fails does not throw, so the hook's result was made from a default value and does not count.
  if (_state == ErrorEncountered) return EvalResult::Failed;
  // Stored before End, which puts its own result only in the place of Running and so leaves a
  // Success or Failed alone.
  _evalResult = result;
  if (result == EvalResult::Running) return result;
  End();
  return _state == ErrorEncountered ? EvalResult::Failed : result;
}

void Instruction::End(EvalResult result) {
  // OnEnd may stop or restart the unit, which ends its instructions.
  if (_state != Evaluating || _isEnding) return;
  _isEnding = true;
  Guarded([&] {
    OnEnd();
    if (_evalResult == EvalResult::Running) _evalResult = result;
    // OnEnd may have disposed the instruction or moved it to another state, which must not be
    // overwritten with Ended.
    if (_state == Evaluating) _state = Ended;
    if (_activateStatus == ActiveStatus::Inactivating) _activateStatus = ActiveStatus::Inactive;
  });
  // Cleared outside the guarded call, so that an OnEnd that throws does not block all later ends.
  _isEnding = false;
}

void Instruction::ResetState() {
  if (_state == Created || _state == Disposed)
    throw InvalidStateException(_state, {Ready, Evaluating, Ended, ErrorEncountered});
  // An instruction that is already Ready keeps its prewarming.
  if (_state == Ready) return;
  // Ending comes first because OnEnd can leave an error, which is then cleared below with the
  // others, or dispose the instruction, which must not become Ready again.
  if (_state == Evaluating) End();
  if (_state == Disposed) return;
  if (_state == ErrorEncountered) SetError(nullptr);
  ForgetCollectedErrors();
  _prewarmed = false;
  _state = Ready;
}

// Activating again before the next step cancels a pending deactivation, and the run goes on
// without OnEnd or a new OnBegin.
void Instruction::SetActivation(bool activated) {
  if (activated)
    _activateStatus = ActiveStatus::Active;
  else
    _activateStatus = _state == Evaluating ? ActiveStatus::Inactivating : ActiveStatus::Inactive;
}

void Instruction::Dispose() {
  if (std::exchange(_isDisposing, true)) return;
  // Hooks and listeners may drop the last outside reference, so this one keeps the object alive
  // until the end of the call.
  rt::Ref self(this);
  // A throw is only logged, not recorded as an error of an instruction that is going away, and the
  // steps below are still carried out.
  DLog::Guarded([&] {
    BeforeDispose();
    OnDispose();
    AfterDispose();
  });
  _state = Disposed;
  // So that subscriptions which it owns end now.
  GetOnDestroy()->Trigger();
  GetOnDestroy()->RemoveAllListeners();
  SetDestroyed(true);
}

void Instruction::NoteTickMemory(TickMemory& memory) {
  memory.Add(*this, _state, _activateStatus);
  // A class with IStepMemory notes by itself what its step touches. For all others the variables
  // in the described fields are taken.
  if (auto own = rt::Cast<IStepMemory>(rt::Ref(this)))
    own->NoteStepMemory(memory);
  else
    NoteVariables(*this, memory);
}

void Instruction::EncounterError(rt::Ref<Error> err) {
  auto own = rt::Cast<InstructionError>(err);
  // An error made here already names this instruction last. One handed on from child A to parent B
  // names A last, so B is added.
  if (own && own->GetInstructions().back() != rt::WeakRef(this)) own->AddInstruction(this);
  PossibleErrorSource::EncounterError(std::move(err));
}

rt::Ref<Error> Instruction::DoCreateError(Error::Cause cause) {
  return rt::New<InstructionError>(std::move(cause), this);
}

void Instruction::OnErrorPushed(rt::Ref<Error>) {
  _state = ErrorEncountered;
  _evalResult = EvalResult::Failed;
}

// A condition has to answer within one call, so Running counts as Failed, and the instruction is
// ended so that the next call begins it afresh.
EvalResult ConditionBehavior::StandardizeReevaluate(rt::Ref<Instruction> ins, const TimeSession& time) {
  EvalResult result = ins->Evaluate(time);
  if (ins->GetState() == Evaluating) ins->End();
  return result == EvalResult::Running ? EvalResult::Failed : result;
}

EvalResult ITimebasedInstruction::Evaluate(const Step& step) {
  SetUseUnscaledDeltaTime(step.isUnscaled);
  SetIsReverse(step.isReverse);
  return Evaluate(step.time);
}

std::string InstructionExtensions::GetDisplayName(const rt::Ref<Instruction>& ins) {
  if (!ins) return "NULL";
  // Without a name of its own, IN_ListIndexOf is shown as ListIndexOf.
  return ins->GetName().empty() ? rt::Replace(ins->GetType().GetName(), "IN_", "") : ins->GetName();
}

void InstructionExtensions::TryInitialize(rt::Ref<Instruction> ins, rt::Ref<IBasicLogicUnit> lu,
                                          const InitializeContext& ctx, bool onlyEssentials) {
  if (!ins) throw rt::ArgumentNullException("ins");
  // Initialize alone neither stores the logic unit nor makes the instruction Ready, so one
  // initialised in this way cannot be evaluated yet.
  if (onlyEssentials)
    ins->Initialize(ctx, true);
  else
    ins->RuntimeInitialize(std::move(lu), ctx, false);
}

}  // namespace Quillfox
