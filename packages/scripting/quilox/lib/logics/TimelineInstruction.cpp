#include "scripting/quilox/lib/logics/TimelineInstruction.h"

namespace Quillfox::Lib {

template <class Base>
int TimelineInstruction<Base>::GetLoops() const {
  int loops = _core->GetLoops();
  return loops < 0 ? 1 : loops;
}

template <class Base>
float TimelineInstruction<Base>::GetNormalizedTime() const {
  return GetDuration() <= 0 ? 1 : _core->GetCurrentFullTime() / GetDuration();
}

template <class Base>
void TimelineInstruction<Base>::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  if (!std::exchange(_coreIsReInitialized, false)) _core->Initialize(this->GetRootLogicUnit(), ctx, onlyEssentials);
  _core->useUnscaledTime = _useUnscaledDeltaTime;
  _core->reversePlay = _isReverse;
  // Content that was written by hand has no durations, and only an outer time line would work them out.
  if (_core->fullDuration == 0 && !onlyEssentials) OnValidate();
}

template <class Base>
void TimelineInstruction<Base>::BeforeReInitialize(ReInitializeOptions options) {
  Base::BeforeReInitialize(options);
  _core->ReInitialize(this->GetRootLogicUnit(), options);
  _coreIsReInitialized = true;
}

template <class Base>
void TimelineInstruction<Base>::OnBegin() {
  // The unit resets only its own instructions. After an error, a clip would stay broken or in the middle of its run.
  for (const rt::Ref<InstructionStackClip>& clip : std::vector(_core->clips)) {
    InstructionState state = clip->instruction->GetState();
    if (state == InstructionState::ErrorEncountered || state == InstructionState::Evaluating)
      clip->instruction->ResetState();
  }
  _timeCore.ResetTime();
  _core->SetCurrentFullTime(_isReverse ? _core->fullDuration : 0);
  _core->SetCurrentLoopCount(_isReverse ? GetLoops() : 0);
}

template <class Base>
EvalResult TimelineInstruction<Base>::OnEvaluate(const TimeSession& time) {
  _timeCore.UpdateTime(time);
  PlayTo(_timeCore.GetTimeElapsed());
  return _timeCore.IsEndOfMotion() ? EvalResult::Success : EvalResult::Running;
}

template <class Base>
void TimelineInstruction<Base>::OnDispose() {
  for (const rt::Ref<InstructionStackClip>& clip : std::vector(_core->clips)) {
    if (clip && clip->instruction) clip->instruction->Dispose();
  }
}

template class TimelineInstruction<BasicInstruction>;
template class TimelineInstruction<CompositeInstruction>;

}  // namespace Quillfox::Lib
