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
  _core->useUnscaledTime = GetUseUnscaledDeltaTime();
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
template <class F>
void TimelineInstruction<Base>::ForEachLine(F call) {
  for (const rt::Ref<InstructionStackCore>& line : GetLines()) call(*line);
}

template <class Base>
void TimelineInstruction<Base>::Measure(float room) {
  if (this->GetState() != InstructionState::Evaluating) MeasureLines(room);
}

template <class Base>
void TimelineInstruction<Base>::MeasureLines(float room) {
  ForEachLine([=](InstructionStackCore& line) { line.UpdateData(room); });
}

template <class Base>
void TimelineInstruction<Base>::OnPrewarm() {
  ForEachLine([&](InstructionStackCore& line) { line.Run(_timeCore.GetStep().room); });
  _isPrepared = true;
}

template <class Base>
void TimelineInstruction<Base>::OnBegin() {
  // Not every owner prewarms. Since one did, the script may have changed the variables that make the durations.
  if (!_isPrepared && _timeCore.IsNewRun()) OnPrewarm();
  if (_isPrepared) MeasureLines(_timeCore.GetStep().room);
  _isPrepared = false;
  _timeCore.ResetTime();
  ForEachLine([&](InstructionStackCore& line) { Begin(line); });
}

template <class Base>
void TimelineInstruction<Base>::Begin(InstructionStackCore& line) const {
  line.SetCurrentFullTime(GetIsReverse() ? line.fullDuration : 0);
  line.SetCurrentLoopCount(GetIsReverse() ? GetLoops() : 0);
}

template <class Base>
EvalResult TimelineInstruction<Base>::OnEvaluate(const TimeSession& time) {
  _timeCore.UpdateTime(time);
  bool isAtEnd = _timeCore.IsEndOfMotion();
  return PlayTo(_timeCore.GetTimeElapsed()) && isAtEnd ? EvalResult::Success : EvalResult::Running;
}

template <class Base>
void TimelineInstruction<Base>::OnEnd() {
  ForEachLine([](InstructionStackCore& line) { line.Stop(StopPolicy::DoNothing, 0); });
}

template <class Base>
void TimelineInstruction<Base>::OnDispose() {
  ForEachLine([](InstructionStackCore& line) { line.Dispose(); });
}

template class TimelineInstruction<BasicInstruction>;
template class TimelineInstruction<CompositeInstruction>;

}  // namespace Quillfox::Lib
