/*
 * Carries a motion from its begin through its steps: OnBegin clears the failure and the clock and
 * finds the start, then OnEvaluate updates the time, lets DoGoto write the moment and reports
 * whether the run goes on. MotionValueCache decides where a run sets out, from what Write has left
 * in the variable. A composite motion shares its cache with its child and places that child in
 * time itself.
 */
#include "scripting/quilox/lib/motions/MotionBase.h"

#include "engine/core/Describe.h"
#include "scripting/quilox/core/InitializeFields.h"
#include "scripting/quilox/lib/motions/internal/MotionValues.h"

namespace Quillfox::Lib {

void ThrowNotFinite() { throw rt::ArgumentException("the motion's value is not a finite number"); }

// Picks the start channel by channel, or for a whole value all at once. Say the first run went
// from 2 to 5: the next finds 5 and starts at 2, or at 5 with `everyTime`. If the last run went
// from 1, comes back and was broken off at 0.8, a variable still at 0.8 keeps the start 1, even
// with `everyTime`.
MotionValueCache::Parts MotionValueCache::Begin(const rt::Ref<rt::EngineObject>& whose, const Parts& present,
                                                bool isWhole, bool isNewRun, bool everyTime) {
  const bool isSame = _whose == rt::WeakRef(whose), keepsStart = isSame && (!isNewRun || comesBack);
  const Parts& usual = everyTime || !isSame || !_hasFirst ? present : _first;
  for (size_t i = 0; i < present.size(); ++i) {
    const bool isLeft = isWhole ? present == _left : present[i] == _left[i];
    if (!keepsStart || !isLeft) _start[i] = usual[i];
  }
  if (!isSame || !_hasFirst) _first = _start;
  _hasFirst = true;
  _whose = whose;
  return _start;
}

constexpr rt::Member Kept(rt::Member field) { return field.Hidden().With(rt::Serialized); }
// `_first` and `_hasFirst` are not described, so an object filled from these fields alone counts
// its next run as the first.
RT_CLASS(MotionValueCache, Kept(RT_FIELD(comesBack)), Kept(RT_FIELD(_start)), Kept(RT_FIELD(_left)),
         Kept(RT_FIELD(_whose)));
RT_CLASS(IN_MotionBase, RT_BASES(Motion<BasicInstruction>), RT_FIELD(duration), Kept(RT_FIELD(_ownCache)));
RT_CLASS(IN_Wait, RT_BASES(IN_MotionBase));
RT_CLASS(IN_MotionBaseComposite, RT_BASES(Motion<CompositeInstruction>), RT_FIELD(updateInitValueEverytime),
         Kept(RT_FIELD(_ownCache)));

namespace {

// A child that took the tick's time itself would end before its parent's last step, and begin again in it.
constexpr StageFlag kChildStages = ~StageFlag::Evaluate;

}  // namespace

template <class Base>
float Motion<Base>::GetNormalizedTime() const {
  float duration = GetDuration();
  // Without a duration the motion counts as being at its end, which also avoids a division by
  // zero.
  return duration <= 0 ? 1 : _timeCore.GetTimeElapsed() / duration;
}

template <class Base>
void Motion<Base>::BeforeReInitialize(ReInitializeOptions options) {
  Base::BeforeReInitialize(options);
  if (options.Force) _cache->ClearValue();
}

template <class Base>
void Motion<Base>::OnBegin() {
  _failed = false;
  _timeCore.ResetTime();
  InitValues();
}

template <class Base>
EvalResult Motion<Base>::OnEvaluate(const TimeSession& time) {
  // Comes before the time is updated and DoGoto runs, so that this very step already uses the new
  // start.
  if (_timeCore.GetStep().isReset) InitValues();
  const float duration = GetDuration(), normalizedTime = _timeCore.UpdateTime(time, duration);
  if (std::isnan(normalizedTime)) throw rt::ArgumentException("the motion's time is not a number", "duration");
  // Catches errors met while finding the start or the duration, before anything is written; the
  // check after DoGoto catches a failure of the step itself.
  if (HasFailed()) return EvalResult::Failed;
  DoGoto(normalizedTime);
  if (_failed) return EvalResult::Failed;
  return _timeCore.IsEndOfMotion(duration) ? EvalResult::Success : EvalResult::Running;
}

template <class Base>
void Motion<Base>::Write(const rt::Ref<VariableReferenceBase>& variable, const Channels& values) {
  if (!HasFailed()) WriteChannels(variable, RequireFinite(values));
  // Reads the value back because the variable may hold something other than what it was given, and
  // Begin compares exactly. The state is checked again since the write itself can fail.
  if (!HasFailed()) _cache->Leave(ReadChannels(variable, "result"));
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

// The member templates are defined in this file and declared extern in the header, so another base
// needs its own line here to link.
template class Motion<BasicInstruction>;
template class Motion<CompositeInstruction>;

float IN_MotionBase::GetDuration() const {
  return !duration.IsNull() && duration->GetIsValid() ? duration->GetValue() : 0;
}

float IN_MotionBase::GetValue(float value, bool animate, const rt::Ref<EaseEvalRef>& evaluator, float normalizedTime,
                              bool relative) {
  return animate ? Eased(evaluator, normalizedTime) + (relative ? value : 0) : value;
}

float IN_MotionBase::GetValue(float from, float to, bool animate, const rt::Ref<EaseEvalRef>& evaluator,
                              float normalizedTime) {
  return animate ? Eased(*Require(evaluator, "ease"), from, to, normalizedTime) : from;
}

void IN_MotionBaseComposite::AddChild(rt::Ref<IN_MotionBase> child, StageFlag afterInvokationFlags) {
  _child = std::move(child);
  // From here on both use one memory of start and last value, so the parent's settings, such as
  // `comesBack`, hold for the child's TakeStart too.
  _child->_cache = _cache;
  AddInstruction(_child, kChildStages, afterInvokationFlags);
}

void IN_MotionBaseComposite::GotoChild(float seconds, bool isReverse) {
  // Copies the parent's step to pass on its other fields, such as `isReset`, and replaces only
  // time and direction.
  Step step = _timeCore.GetStep();
  step.time = seconds;
  step.isReverse = isReverse;
  // The temporary reference keeps the child alive during the call, even if `_child` is replaced
  // meanwhile.
  if (rt::Ref(_child)->Evaluate(step) == EvalResult::Failed) FailUnexpectedly();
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

void IN_MotionBaseComposite::NoteInputs(TickMemory& memory) {
  NoteChild(memory);
  Motion::NoteInputs(memory);
}

void IN_MotionBaseComposite::NoteChild(TickMemory& memory) {
  NoteChildList(memory);
  // Notes which child it is as well as the child's own state, since GotoChild's result depends on
  // both. There is none before AddChild.
  memory.Add(_child);
  memory.AddHeld(_child.GetObject());
  if (_child) _child->NoteTickMemory(memory);
}

}  // namespace Quillfox::Lib
