/*
 * Runs single instructions for code and reports how each one ends through a tracker.
 * AddInstruction wraps an instruction in a tracker and queues it; a tick walks the queue,
 * evaluates, fires tick callbacks and takes out what is over. A removal asked for during a tick
 * waits in a second list until the walk is through, so callbacks can stop runs without shifting
 * the queue under the loop.
 */
#include "scripting/quilox/lib/logics/InstructionsRunner.h"

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "scripting/quilox/core/DLog.h"

namespace Quillfox::Lib {

RT_CLASS(InstructionRunTracker);
RT_CLASS(InstructionsRunnerUnit, RT_BASES(LogicUnitBase), RT_FIELD(runningMode));
RT_CLASS(InstructionsRunner, RT_BASES(NonStandardLogicUnitContainer),
         RT_FIELD(_runnerUnit).Hidden().With(rt::Serialized));

namespace {

using Tracker = InstructionRunTracker;
using CompleteType = Tracker::CompleteType;

bool IsNull(const Tracker::Callback& callback) {
  return std::visit([](const auto& call) { return call.IsNull(); }, callback);
}

}  // namespace

Tracker::InstructionRunTracker(const rt::Ref<InstructionsRunnerUnit>& unit, rt::Ref<Instruction> instr)
    : unit(unit), _instr(std::move(instr)) {}

rt::Ref<Tracker> Tracker::AddCompleteCallback(PlainCallback callback, CompleteType type) {
  return AddComplete({type, std::move(callback)});
}

rt::Ref<Tracker> Tracker::AddCompleteCallback(InstructionCallback callback, CompleteType type) {
  return AddComplete({type, std::move(callback)});
}

rt::Ref<Tracker> Tracker::AddTickCallback(PlainCallback callback) { return AddTick(std::move(callback)); }

rt::Ref<Tracker> Tracker::AddTickCallback(InstructionCallback callback) { return AddTick(std::move(callback)); }

rt::Ref<Tracker> Tracker::AddComplete(CompleteCallbackData data) {
  if (IsNull(data.callback)) throw rt::ArgumentNullException("callback");
  // Keeps the tracker alive through the call below, since the callback may drop the last other
  // reference to it.
  rt::Ref self(this);
  // The type is compared as a whole: Success | Failure is 3, not 1, so on a dead tracker it runs
  // at once too.
  if (!_instr && data.type != CompleteType::Success) InvokeDelegate(data.callback);
  if (_instr && !_completed) _completeCallbacks.push_back(std::move(data));
  return self;
}

// A null callback is ignored here, while a complete callback that is null throws.
rt::Ref<Tracker> Tracker::AddTick(Callback callback) {
  if (_instr && !_completed && !IsNull(callback)) _tickCallbacks.push_back(std::move(callback));
  return this;
}

rt::Ref<Tracker> Tracker::DismissFailResult() {
  dismissFailResult = true;
  return this;
}

void Tracker::Stop() {
  if (auto runner = unit.Lock()) runner->Remove(this);
}

void Tracker::InvokeDelegate(const Callback& callback) {
  DLog::Guarded([&] {
    if (auto plain = std::get_if<PlainCallback>(&callback))
      (*plain)();
    else
      std::get<InstructionCallback>(callback)(_instr);
  });
}

// Types match by shared bits: one added for Success | Cancelled (5) runs on Cancelled (4) but not
// on Failure (2). The tracker is marked completed and its lists are emptied before the first call,
// so a callback that adds another to this tracker has no effect.
void Tracker::InvokeCompleteCallbacks(CompleteType kind) {
  _completed = true;
  std::vector<CompleteCallbackData> callbacks = std::exchange(_completeCallbacks, {});
  DropCallbacks();
  for (size_t i = callbacks.size(); i-- > 0;) {
    if (int(callbacks[i].type) & int(kind)) InvokeDelegate(callbacks[i].callback);
  }
}

// The count is fixed before the first call: if the first of two callbacks adds a third, the loop
// still ends after the second. The size is checked again because disposing the unit in a callback
// empties the list.
void Tracker::InvokeTickCallbacks() {
  // Each is copied for its call, which may add to the list or empty it.
  for (size_t i = 0, count = _tickCallbacks.size(); i < count && i < _tickCallbacks.size(); ++i)
    InvokeDelegate(Callback(_tickCallbacks[i]));
}

// The locals destroy the callbacks on return, when the members are already empty, so a destructor
// that reaches back to this tracker finds nothing half cleared.
void Tracker::DropCallbacks() {
  auto onTick = std::exchange(_tickCallbacks, {});
  auto onComplete = std::exchange(_completeCallbacks, {});
}

rt::Ref<Tracker> InstructionsRunnerUnit::AddInstruction(rt::Ref<Instruction> instr) {
  if (!instr) throw rt::ArgumentNullException("instr");
  if (auto queued = GetTracker(instr)) return queued;
  if (instr->GetDestroyed() || instr->GetState() > InstructionState::Ended) {
    DLog::LogError("重复添加发生错误的、或已经销毁的Instruction:" + instr->ToString());
    return rt::New<Tracker>();
  }
  // A unit that is still Created has no context to pass on; OnInitialize prepares what is queued
  // by then.
  if (GetState() != LogicUnitState::Created) Prepare(*instr, {GetRootObject(), GetErrorCollector()});
  rt::Ref<Tracker> tracker = _trackers.emplace_back(rt::New<Tracker>(this, instr));
  // An instant that is added again at its end would else never let the tick end.
  if (instr->GetState() == InstructionState::Ended) tracker->_firstTick = _tick + 1;
  return tracker;
}

void InstructionsRunnerUnit::Prepare(Instruction& instr, const InitializeContext& ctx) {
  if (instr.GetState() == InstructionState::Created) InstructionExtensions::TryInitialize(&instr, this, ctx, false);
}

void InstructionsRunnerUnit::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  for (size_t i = 0; i < _trackers.size() && !onlyEssentials; ++i) Prepare(*rt::Ref(_trackers[i])->_instr, ctx);
}

rt::Ref<Tracker> InstructionsRunnerUnit::GetTracker(const rt::Ref<Instruction>& instr) const {
  auto found = std::ranges::find(_trackers, instr, &Tracker::GetInstruction);
  return found == _trackers.end() ? nullptr : *found;
}

void InstructionsRunnerUnit::Remove(rt::Ref<Tracker> tracker) {
  if (!tracker || !tracker->_instr) return;
  if (tracker->unit != rt::WeakRef(this)) return DLog::LogError("tracker的父容器不是当前RunnerUnit，你传参传错了");
  if (IsTicking())
    _pendingRemoves.push_back(tracker);
  else
    Cancel(tracker);
}

void InstructionsRunnerUnit::Cancel(rt::Ref<Tracker> tracker) {
  // Nothing erased means that the run is already over or was cancelled before, as when it is
  // stopped twice in one tick; its callbacks must not run again.
  if (!std::erase(_trackers, tracker)) return;
  // Given to a runner again, it would else go on from the middle.
  tracker->_instr->End();
  tracker->InvokeCompleteCallbacks(CompleteType::Cancelled);
}

void InstructionsRunnerUnit::OnStop() {
  if (IsTicking()) {
    _pendingRemoves.insert(_pendingRemoves.end(), _trackers.begin(), _trackers.end());
    return;
  }
  // Works on a copy, since each removal shrinks the queue and a callback may add to it. What
  // callbacks add here is not cancelled.
  const std::vector<rt::Ref<Tracker>> trackers = _trackers;
  for (size_t i = trackers.size(); i-- > 0;) Remove(trackers[i]);
}

void InstructionsRunnerUnit::OnTick(const TimeSession& session) {
  ++_tick;
  TickTrackers(session);
  CancelPendingRemoves();
}

// The index stays put after a removal, because the next tracker moves into its place. In Sequence,
// the next one starts in the same tick once the one before is over; with A ending and B still
// going, C waits. Trackers that callbacks append are reached in this same walk, unless their first
// tick is later.
void InstructionsRunnerUnit::TickTrackers(const TimeSession& session) {
  for (size_t i = 0; i < _trackers.size();) {
    rt::Ref<Tracker> tracker = _trackers[i];
    const Instruction& instr = *tracker->_instr;
    // An ended instruction added again during tick 7 gets first tick 8: 7 < 8 skips it now, and
    // tick 8 evaluates it.
    const bool waits = _tick < tracker->_firstTick;
    if (!waits && instr.CanEvaluate()) Evaluate(*tracker, session);
    if (!waits && instr.IsOver()) {
      bool hasEnded = instr.GetState() == InstructionState::Ended;
      // Its callbacks may add it again, which leads nowhere for a broken one.
      if (hasEnded) std::erase(_trackers, tracker);
      tracker->InvokeCompleteCallbacks(hasEnded ? CompleteType::Success : CompleteType::Failure);
      // Takes out a failed run, which stayed queued during its callbacks so that adding it again
      // returned this same tracker. After a success, an instruction added again has a new tracker,
      // which this leaves alone.
      std::erase(_trackers, tracker);
    } else if (runningMode == RunningMode::Sequence) {
      return;
    } else {
      ++i;
    }
  }
}

void InstructionsRunnerUnit::Evaluate(Tracker& tracker, const TimeSession& session) {
  // A Failed result is only logged; the run goes on until the instruction itself is over.
  if (tracker._instr->Evaluate(session) == EvalResult::Failed && !tracker.dismissFailResult) {
    std::string name = InstructionExtensions::GetDisplayName(tracker._instr);
    DLog::Log("<color=\"#ff6600\"指令执行时返回值为Failed：" + name + "</color>", GetRootObject().Get());
  }
  tracker.InvokeTickCallbacks();
}

void InstructionsRunnerUnit::CancelPendingRemoves() {
  // Goes by index because a complete callback may append further removals, which are then handled
  // in this pass.
  for (size_t i = 0; i < _pendingRemoves.size(); ++i) Cancel(_pendingRemoves[i]);
  _pendingRemoves.clear();
}

void InstructionsRunnerUnit::OnDispose() {
  // A callback usually holds whoever holds its tracker.
  _pendingRemoves.clear();
  // The queue is emptied first, so a walk during which the unit is disposed finds no more trackers
  // and ends.
  for (const rt::Ref<Tracker>& tracker : std::exchange(_trackers, {})) tracker->DropCallbacks();
}

rt::Ref<InstructionsRunnerUnit> InstructionsRunner::GetUnit(const rt::Ref<rt::SceneObject>& object) {
  return object ? object->GetOrAddComponent<InstructionsRunner>()->GetRunnerUnit() : nullptr;
}

rt::Ref<InstructionsRunnerUnit> InstructionsRunner::GetUnit(const rt::Ref<rt::Component>& component) {
  return component ? GetUnit(component->GetSceneObject()) : nullptr;
}

// With Stopped added, enabling the component again also revives a stopped unit, so that it can
// work off newly queued instructions.
bool InstructionsRunner::ResumesFrom(LogicUnitState state) const {
  return state == LogicUnitState::Stopped || SelfRunningContainer::ResumesFrom(state);
}

}  // namespace Quillfox::Lib
