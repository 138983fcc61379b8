#pragma once
#include "engine/core/Log.h"
#include "engine/tasks/Task.h"

namespace App::Main {

// For a step among others that all have to run: what it throws is logged.
template <class F>
  requires std::is_same_v<std::invoke_result_t<F&>, void>
void Guarded(F&& step) {
  try {
    step();
  } catch (...) {
    rt::LogException(std::current_exception());
  }
}

inline rt::Task<> GuardedAsync(rt::Delegate<rt::Task<>()> step) {
  try {
    co_await step();
  } catch (...) {
    rt::LogException(std::current_exception());
  }
}

}  // namespace App::Main
