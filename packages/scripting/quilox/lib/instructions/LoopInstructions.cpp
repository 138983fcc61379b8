#include "scripting/quilox/lib/instructions/LoopInstructions.h"

#include "scripting/quilox/lib/instructions/internal/Fields.h"

LIB_CLASS(BasicLoopInstruction, CompositeInstruction, RT_BASES(Quillfox::ITimebasedInstruction), RT_FIELD(loopIndex),
          RT_FIELD(_core).Hidden().With(rt::Serialized));
LIB_CLASS(IN_ListForLoop, BasicLoopInstruction);
LIB_CLASS(IN_ListForeachLoop, BasicLoopInstruction, BY_REFERENCE(list), BY_REFERENCE(item));

namespace Quillfox::Lib {

float BasicLoopInstruction::GetNormalizedTime() const {
  return GetDuration() <= 0 ? 1 : _core->GetCurrentFullTime() / GetDuration();
}

void BasicLoopInstruction::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  if (!std::exchange(_coreIsReInitialized, false)) _core->Initialize(GetRootLogicUnit(), ctx, onlyEssentials);
  _core->useUnscaledTime = _useUnscaledDeltaTime;
  _core->reversePlay = _isReverse;
  // Content that was written by hand has no durations.
  if (_core->fullDuration == 0 && !onlyEssentials) OnValidate();
}

void BasicLoopInstruction::BeforeReInitialize(ReInitializeOptions options) {
  _core->ReInitialize(GetRootLogicUnit(), options);
  _coreIsReInitialized = true;
}

void BasicLoopInstruction::OnBegin() {
  // The unit resets only its own instructions. After an error, a clip would stay broken or in the middle of its run.
  for (const rt::Ref<InstructionStackClip>& clip : std::vector(_core->clips)) {
    InstructionState state = clip->instruction->GetState();
    if (state == InstructionState::ErrorEncountered || state == InstructionState::Evaluating)
      clip->instruction->ResetState();
  }
  _timeCore.ResetTime();
  _core->SetCurrentFullTime(_isReverse ? _core->fullDuration : 0);
  _core->SetCurrentLoopCount(_isReverse ? _core->GetLoops() : 0);
}

EvalResult BasicLoopInstruction::OnEvaluate(const TimeSession& time) {
  _timeCore.UpdateTime(time);
  PlayBody(_timeCore.GetTimeElapsed());
  loopIndex->SetValue(_core->GetCurrentLoopCount());
  return _timeCore.IsEndOfMotion() ? EvalResult::Success : EvalResult::Running;
}

void BasicLoopInstruction::OnEnd() { _core->Stop(StopPolicy::DoNothing, 0); }

void BasicLoopInstruction::OnDispose() {
  for (const rt::Ref<InstructionStackClip>& clip : std::vector(_core->clips)) {
    if (clip && clip->instruction) clip->instruction->Dispose();
  }
}

void IN_ListForLoop::PlayBody(float fullTime) { GetCore()->FullProcessClips(fullTime, false, false); }

void IN_ListForeachLoop::PlayBody(float fullTime) {
  rt::Ref<UntypedList> items = Fields::ListIn(list);
  if (!items) return;
  rt::Ref<InstructionStackCore> body = GetCore();
  float startTime = body->GetCurrentFullTime();
  int startPass = body->GetCurrentLoopCount();
  uint32_t version = items->GetVersion();
  for (int i = 0; i < items->GetCount(); ++i) {
    item->SetRawValue(items->GetRaw(i));
    body->SetCurrentFullTime(startTime);
    body->SetCurrentLoopCount(startPass);
    body->FullProcessClips(fullTime, true, false);
    // The body has met an error, or has stopped or destroyed the unit.
    if (GetState() != InstructionState::Evaluating) return;
    items->CheckVersion(version);
  }
}

}  // namespace Quillfox::Lib
