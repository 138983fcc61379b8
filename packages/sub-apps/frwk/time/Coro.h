#pragma once
#include "engine/core/Type.h"

namespace Ferrowick {

// The timed waits of routines: co_yield Coro::Wait(0.5f);
class Coro {
 public:
  struct CoroWaiter {
    RT_RECORD(CoroWaiter)
    float WaitTime = 0;
    bool UseEngineTime = false;
    bool EngineUnscaledTime = false;
  };

  // Waits in the time of the node that the routine runs on.
  static CoroWaiter Wait(float time) { return {time, false, false}; }
  // These wait in the engine's time, which passes also while the node stands still.
  static CoroWaiter WaitEngineTime(float time) { return {time, true, false}; }
  static CoroWaiter WaitEngineUnscaledTime(float time) { return {time, true, true}; }
};

}  // namespace Ferrowick
