#include "scripting/quilox/lib/motions/MotionBase.h"

#include "engine/core/Describe.h"
#include "scripting/quilox/core/InitializeFields.h"
#include "scripting/quilox/lib/motions/internal/MotionValues.h"

namespace Quillfox::Lib {

void ThrowNotFinite() { throw rt::ArgumentException("the motion's value is not a finite number"); }

RunTrace::Channels RunTrace::Undo(Channels present) const {
  for (size_t c = 0; c < present.size() && _isUnderWay; ++c) {
    float moved = present[c] - _written[c];
    // Angles are read within one turn. Colours of whole bytes, and places under a turned parent, are a little off.
    float turns = 360 * std::round(moved / 360);
    if (std::abs(moved - turns) < 0.002f) present[c] = _start[c] + turns;
  }
  return present;
}

constexpr rt::Member Kept(rt::Member field) { return field.Hidden().With(rt::Serialized); }
RT_CLASS(RunTrace, Kept(RT_FIELD(_start)), Kept(RT_FIELD(_written)), Kept(RT_FIELD(_isUnderWay)));
RT_CLASS(IN_MotionBase, RT_BASES(Motion<BasicInstruction>), RT_FIELD(duration),
         Kept(RT_FIELD(_trace)).With(rt::ByReference));
RT_CLASS(IN_Wait, RT_BASES(IN_MotionBase));
RT_CLASS(IN_MotionBaseComposite, RT_BASES(Motion<CompositeInstruction>), RT_FIELD(updateInitValueEverytime),
         Kept(RT_FIELD(_trace)).With(rt::ByReference));

namespace {

// A child that took the tick's time itself would end before its parent's last step, and begin again in it.
constexpr StageFlag kChildStages = ~StageFlag::Evaluate;

}  // namespace

template <class Base>
EvalResult Motion<Base>::Evaluate(float currentTime) {
  return _timeCore.EvaluateAt(*this, currentTime);
}

template <class Base>
float Motion<Base>::GetNormalizedTime() const {
  float duration = GetDuration();
  return duration <= 0 ? 1 : _timeCore.GetTimeElapsed() / duration;
}

template <class Base>
void Motion<Base>::BeforeInitialize(const InitializeContext&, bool) {
  _timeCore = TimebasedCore(*this);
}

template <class Base>
void Motion<Base>::OnBegin() {
  _failed = false;
  if (!_trace) _trace = rt::New<RunTrace>();
  bool isWayBack = _timeCore.BeginRun(this->IsFirstRun());
  if (!isWayBack && !_keepsStart) InitValues();
}

template <class Base>
EvalResult Motion<Base>::OnEvaluate(const TimeSession& time) {
  if (HasFailed()) return EvalResult::Failed;
  const TimebasedCore::Pace pace = GetPace();
  float normalizedTime = _timeCore.UpdateTime(time, pace);
  if (std::isnan(normalizedTime)) throw rt::ArgumentException("the motion's time is not a number", "duration");
  DoGoto(normalizedTime);
  if (_failed) return EvalResult::Failed;
  return _timeCore.IsEndOfMotion(pace) ? EvalResult::Success : EvalResult::Running;
}

template <class Base>
void Motion<Base>::NoteStepMemory(TickMemory& memory) {
  memory.Add(_timeCore, _failed);
  NoteInputs(memory);
}

template <class Base>
void Motion<Base>::NoteInputs(TickMemory& memory) {
  NoteVariables(*this, memory);
}

template class Motion<BasicInstruction>;
template class Motion<CompositeInstruction>;

float IN_MotionBase::GetDuration() const {
  return !duration.IsNull() && duration->GetIsValid() ? duration->GetValue() : 0;
}

EvalResult IN_MotionBase::Continue(float currentTime) {
  // Past this check nothing is thrown: errors become records.
  CheckCanEvaluate();
  _keepsStart = true;
  EvalResult result = Evaluate(currentTime);
  _keepsStart = false;
  return result;
}

void IN_MotionBase::NoteStep(const Channels& start, const Channels& written) {
  // Where its owner leads it back, the end of this motion is only the farthest point.
  if (_leadsBack && !HasFailed()) _trace->Note(start, written, !_isLedBack && IsEndOfMotion());
}

float IN_MotionBase::GetValue(float value, bool animate, const rt::Ref<EaseEvalRef>& evaluator, float normalizedTime,
                              bool relative) {
  return animate ? Eased(evaluator, normalizedTime) + (relative ? value : 0) : value;
}

float IN_MotionBase::GetValue(float from, float to, bool animate, const rt::Ref<EaseEvalRef>& evaluator,
                              float normalizedTime) {
  return animate ? Eased(*evaluator->GetValue(), from, to, normalizedTime) : from;
}

void IN_MotionBaseComposite::AddChild(rt::Ref<IN_MotionBase> child, StageFlag afterInvokationFlags) {
  _child = std::move(child);
  AddInstruction(_child, kChildStages, afterInvokationFlags);
}

void IN_MotionBaseComposite::GotoChild(float seconds, bool isReverse) {
  rt::Ref child = _child;
  child->SetIsReverse(isReverse);
  EvalResult result = std::exchange(_childHasBegun, true) ? child->Continue(seconds) : child->Evaluate(seconds);
  if (result == EvalResult::Failed) FailUnexpectedly();
}

void IN_MotionBaseComposite::BeforeReInitialize(ReInitializeOptions options) {
  Motion::BeforeReInitialize(options);
  // Without force the child stays, and would complain of a second initialisation.
  if (_child) ChangeStageFlags(_child, kChildStages & ~StageFlag::Initialize);
}

void IN_MotionBaseComposite::AfterReInitialize(ReInitializeOptions options) {
  // A child that stays may have been given new variables, or a method that reads others.
  rt::Ref<IBasicLogicUnit> unit = GetRootLogicUnit();
  if (options.Force || !_child) return;
  _child->Initialize({unit ? unit->GetRootObject() : nullptr, _child->GetErrorCollector()}, false);
}

void IN_MotionBaseComposite::OnBegin() {
  _childHasBegun = false;
  Motion::OnBegin();
  if (_child) _child->_trace = _trace;
}

void IN_MotionBaseComposite::NoteInputs(TickMemory& memory) {
  NoteChild(memory);
  Motion::NoteInputs(memory);
}

void IN_MotionBaseComposite::NoteChild(TickMemory& memory) {
  NoteChildList(memory);
  memory.Add(_child, _childHasBegun);
  memory.AddHeld(_child.GetObject());
  if (_child) _child->NoteTickMemory(memory);
}

}  // namespace Quillfox::Lib
