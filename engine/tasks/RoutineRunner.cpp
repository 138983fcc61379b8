/*
 * Moves stacks of enumerators on from frame to frame. A step runs the innermost one until it
 * yields something that is no enumerator; this becomes a wait, and the routine enters the list of
 * the loop point that checks it. An empty stack means not running, whether the routine ended,
 * failed or was stopped.
 */
#include "engine/tasks/RoutineRunner.h"

#include "engine/core/TakeOut.h"
#include "engine/tasks/AsyncOperation.h"
#include "engine/tasks/Time.h"
#include "engine/tasks/Waits.h"

namespace rt {
namespace {

// All running routines by the point of the frame at which they go on, in the order of starting.
using Routines = std::vector<Ref<RunningRoutine>>;
Routines& RoutinesAt(LoopPoint point) {
  static Routines* points = new Routines[kLoopPoints];
  return points[static_cast<int>(point)];
}

}  // namespace

Task<> RunningRoutine::GetTask() {
  if (_isDone) return _error ? Task<>::FromError(_error) : Task<>::Completed();
  if (!_end) {
    _end = TaskSource<>();
    if (!IsRunning()) _end.TrySetCancelled();
  }
  return _end.GetTask();
}

void RunningRoutine::Stop() {
  if (!IsRunning()) return;
  // What the routine holds may be the last to hold this.
  Ref<RunningRoutine> self(this);
  // Emptied before anything dies, so that a nested Stop returns at once. The enumerators die at
  // the closing brace, before self does.
  auto steps = std::exchange(_steps, {});
  _operation = nullptr;
  if (_end) _end.TrySetCancelled();
}

void RunningRoutine::Step() {
  _operation = nullptr;
  try {
    while (IsRunning()) {
      // Holds the enumerator through its own MoveNext, which may call Stop and empty the stack.
      Ref<Enumerator> innermost = _steps.back();
      bool isLeft = innermost->MoveNext();
      // It may have stopped itself.
      if (!IsRunning()) return;
      if (isLeft) {
        Box wait = innermost->GetCurrent();
        Ref<Enumerator> inner = Cast<Enumerator>(wait.GetObject());
        if (!inner) return WaitFor(std::move(wait));
        _steps.push_back(std::move(inner));
      } else {
        // The outer one goes on within this step: when B, yielded by A, ends, the loop moves A in
        // the same frame.
        _steps.pop_back();
      }
    }
    End(nullptr);
  } catch (...) {
    End(std::current_exception());
  }
}

void RunningRoutine::End(std::exception_ptr error) {
  _isDone = true;
  _error = error;
  // What dies with the steps may stop this routine.
  std::exchange(_steps, {});
  if (!error) {
    if (_end) _end.TrySetResult();
  } else if (!_end || !_end.TrySetError(error)) {
    LogException(error);
  }
}

void RunningRoutine::WaitFor(Box wait) {
  Object* object = wait.GetObject();
  _due = 0;
  // A wait of zero seconds yielded in frame 10 is over in frame 11 at the earliest. The 0 below
  // lets a wait for another point end in the same frame.
  _frame = Time::GetFrameCount() + 1;
  LoopPoint point = LoopPoint::Routines;
  if (auto* seconds = Cast<WaitForSeconds>(object).Get()) {
    _due = Time::GetTime() + seconds->GetSeconds();
  } else if (Is<WaitForEndOfFrame>(object)) {
    point = LoopPoint::EndOfFrame;
    _frame = 0;
  } else if (Is<WaitForPhysicsStep>(object)) {
    point = LoopPoint::PhysicsStep;
    _frame = 0;
  } else if (Is<AsyncOperation>(object) || Is<RunningRoutine>(object) || Is<detail::TaskState>(object)) {
    _operation = object;
    _frame = 0;
  }
  // One that stays at its point keeps its place; one that moves is added to the new list, and
  // StepRoutines clears the old entry after the step.
  if (point == std::exchange(_point, point) && _isListed) return;
  _isListed = true;
  RoutinesAt(point).push_back(Ref(this));
}

bool RunningRoutine::IsWaitOver() const {
  if (auto* operation = Cast<AsyncOperation>(_operation).Get()) return operation->IsDone();
  if (auto* routine = Cast<RunningRoutine>(_operation).Get()) return routine->IsDone();
  if (auto* task = Cast<detail::TaskState>(_operation).Get()) return task->IsCompleted();
  return Time::GetFrameCount() >= _frame && Time::GetTime() >= _due - Time::kTolerance;
}

void detail::StepRoutines(LoopPoint point) {
  Routines& routines = RoutinesAt(point);
  // Those that come to this list meanwhile have their turn next time.
  size_t count = routines.size();
  for (size_t i = 0; i < count; ++i) {
    // Goes by index and holds a reference, since a step may add to this list and move its storage.
    Ref<RunningRoutine> routine = routines[i];
    if (routine->IsRunning() && routine->IsWaitOver()) routine->Step();
    if (!routine->IsRunning() || routine->_point != point) routines[i] = nullptr;
  }
  std::erase(routines, Ref<RunningRoutine>());
}

void detail::StopAllRoutines() {
  for (int point = 0; point < kLoopPoints; ++point) {
    for (const auto& routine : std::exchange(RoutinesAt(static_cast<LoopPoint>(point)), {})) routine->Stop();
  }
}

Ref<RunningRoutine> RoutineRunner::Start(Ref<Enumerator> routine) {
  if (routine.IsNull()) throw ArgumentNullException("routine");
  TakeOut(_running, [](const auto& running) { return !running->IsRunning(); });
  Ref<RunningRoutine> running = New<RunningRoutine>();
  running->_steps.push_back(std::move(routine));
  // Listed before its first step, so that a Stop from inside that step finds it.
  _running.push_back(running);
  running->Step();
  return running;
}

void RoutineRunner::Stop(const Ref<Enumerator>& routine) {
  // A copy, since stopping may run code that changes the list. The outermost enumerator alone is
  // compared.
  for (const Ref<RunningRoutine>& running : std::vector(_running)) {
    if (running->IsRunning() && running->_steps.front() == routine) running->Stop();
  }
}

void RoutineRunner::StopAll() {
  for (const Ref<RunningRoutine>& running : std::exchange(_running, {})) running->Stop();
}

}  // namespace rt
