#pragma once
#include "engine/tasks/Delay.h"
#include "engine/tasks/Routine.h"
#include "engine/tasks/TaskSource.h"

namespace rt {

namespace detail {
// Steps the routines whose turn has come. The main loop calls it.
void StepRoutines(LoopPoint point);
void StopAllRoutines();
}  // namespace detail

// A routine that the frame loop steps. Tasks can await it, other routines yield it.
class RunningRoutine : public Object {
  RT_LOCAL_OBJECT(RunningRoutine)
  // It came to its end. One that was stopped never does.
  bool IsDone() const { return _isDone; }
  bool IsRunning() const { return !_steps.empty(); }
  // Ends with the routine; cancelled when it is stopped. An error of the routine ends up here, and also in the engine's
  // log when nobody had asked for the task before.
  Task<> GetTask();
  void Stop();

 private:
  friend class RoutineRunner;
  friend void detail::StepRoutines(LoopPoint);
  void Step();
  void End(std::exception_ptr error);
  void WaitFor(Box wait);
  bool IsWaitOver() const;

  std::vector<Ref<Enumerator>> _steps;  // the routine, and those that it waits for, the innermost last
  Ref<Object> _operation;               // an engine operation or a routine that was started by itself
  double _due = 0;
  int64_t _frame = 0;  // not before this one
  LoopPoint _point = LoopPoint::Routines;
  bool _isListed = false;
  bool _isDone = false;
  std::exception_ptr _error;
  TaskSource<> _end{nullptr};
};

// Runs the routines of one owner, as a component does. They end with it.
class RoutineRunner : public Object {
  RT_LOCAL_OBJECT(RoutineRunner)
  ~RoutineRunner() override { StopAll(); }
  // Runs the first step at once. A routine that was stopped goes on where it stood.
  Ref<RunningRoutine> Start(Ref<Enumerator> routine);
  // Stops it wherever it was started here.
  void Stop(const Ref<Enumerator>& routine);
  void StopAll();

 private:
  std::vector<Ref<RunningRoutine>> _running;
};

}  // namespace rt
