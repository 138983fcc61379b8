#pragma once

namespace rt {

// How long static state lasts. What a game can change or hand over lasts until that game ends, so that the next one
// finds what a fresh process has. The link to the host, the device's settings and the like last as long as the process.
enum class Until { GameEnds, ProcessEnds };

// Puts static state back to how the process began. Test programs run all resets after every test, so that no test
// depends on another; the end of a game runs those of what lasts until then. It stands beside the state, in its .cpp:
//
//   const rt::StateReset reset([] { maskColor = rt::Color::White(); });
//   const rt::StateReset reset(rt::Until::ProcessEnds, [] { BackgroundJobs::ClearEverything(); });
//
// A reset only drops its own state: it needs no other service, writes no file, and may run when nothing was started.
// Games register none, because they are unloaded.
class StateReset {
 public:
  explicit StateReset(void (*reset)()) : StateReset(Until::GameEnds, reset) {}
  StateReset(Until until, void (*reset)()) : _reset(reset), _until(until), _older(_newest) { _newest = this; }
  StateReset(const StateReset&) = delete;

  // Runs the resets of all that lasts until then or shorter, on the main thread and the newest first: upper rooms go
  // before those that they stand on.
  static void RunAll(Until until = Until::ProcessEnds) {
    for (const StateReset* each = _newest; each; each = each->_older) {
      if (each->_until <= until) each->_reset();
    }
  }

 private:
  void (*const _reset)();
  const Until _until;
  const StateReset* const _older;
  static inline constinit const StateReset* _newest = nullptr;
};

}  // namespace rt
