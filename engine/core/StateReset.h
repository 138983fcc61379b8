#pragma once

namespace rt {

// Puts static state back to how the process began. Test programs run all resets after every test, so that no test
// depends on another. It stands beside the state, in its .cpp:
//
//   const rt::StateReset reset([] { BackgroundJobs::ClearEverything(); averageFrameTime = 0; });
//
// A reset only drops its own state: it needs no other service, writes no file, and may run when nothing was started.
// Games register none, because they are unloaded.
class StateReset {
 public:
  explicit StateReset(void (*reset)()) : _reset(reset), _older(_newest) { _newest = this; }
  StateReset(const StateReset&) = delete;

  // Runs every reset on the main thread, the newest first: upper rooms go before those that they stand on.
  static void RunAll() {
    for (const StateReset* each = _newest; each; each = each->_older) each->_reset();
  }

 private:
  void (*const _reset)();
  const StateReset* const _older;
  static inline constinit const StateReset* _newest = nullptr;
};

}  // namespace rt
