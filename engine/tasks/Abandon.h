#pragma once
#include "engine/tasks/Task.h"

namespace rt {

namespace detail {
inline Task<> ObserveEnd(Task<> task) {
  co_await task.End();
  task.GetError();
}
}  // namespace detail

// Keeps a task's error from being reported as unobserved. It is for a caller that polls the task and may give up
// before the task has ended.
inline void AllowAbandoning(Task<> task) { detail::ObserveEnd(std::move(task)).Forget(); }

}  // namespace rt
