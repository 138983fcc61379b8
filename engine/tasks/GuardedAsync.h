#pragma once
#include "engine/tasks/Task.h"

namespace rt {

// Starts and awaits a step that must not stop what comes after it: what it throws is logged.
inline Task<> GuardedAsync(Delegate<Task<>()> step) {
  try {
    co_await step();
  } catch (...) {
    LogException(std::current_exception());
  }
}

}  // namespace rt
