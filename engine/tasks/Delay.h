#pragma once
#include "engine/core/Enum.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"

namespace rt {

enum class Clock { Scaled, Unscaled, Real, Frames };
RT_ENUM(Clock, Scaled, Unscaled, Real, Frames)

// Where in a frame waiting code goes on. Routines come after the components' per-frame calls.
enum class LoopPoint { PhysicsStep, Update, Routines, LastUpdate, EndOfFrame };
constexpr int kLoopPoints = 5;
RT_ENUM(LoopPoint, PhysicsStep, Update, Routines, LastUpdate, EndOfFrame)

namespace detail {
// Lets go on who waits for this point. The main loop calls it.
void RunWaits(LoopPoint point);
// Destroys the frames of all who wait.
void DropWaits();
}  // namespace detail

// A wait for a point of the frame loop. Awaiting it allocates nothing; where a Task is wanted it becomes one. A
// cancelled token ends it with OperationCanceledException when the point is next reached, or at once when it already
// was cancelled.
class [[nodiscard]] LoopWait : private detail::Waiter {
 public:
  struct Until {
    LoopPoint point = LoopPoint::Update;
    int64_t frame = 0;  // not before this one
    Clock clock = Clock::Frames;
    double time = 0;  // not before this time either, unless the clock is that of frames
    CancelToken token;
  };
  explicit LoopWait(Until until) : _until(std::move(until)) {}

  bool await_ready() const { return _until.token.IsCancelled(); }
  template <class P>
  void await_suspend(std::coroutine_handle<P> frame) {
    Suspend(frame);
    Join();
  }
  void await_resume() const { _until.token.ThrowIfCancelled(); }
  operator Task<>() const { return Start(_until); }

 private:
  friend void detail::RunWaits(LoopPoint point);
  void Join();
  bool IsOver() const;
  static Task<> Start(Until until);

  Until _until;
};

// `co_await Delay(0.2, Clock::Scaled);` A scaled delay stands still while the time scale is 0, so only a game's own
// play waits by it. The real clock is the awake time; all others are those of the frame, so a delay ends in the update
// of a later frame; one of zero or less in that of the next.
LoopWait Delay(double seconds, Clock clock, CancelToken token = {});
LoopWait DelayFrames(int64_t frames, CancelToken token = {});
// The next frame's update.
LoopWait NextFrame(CancelToken token = {});
// The next time that the loop comes to that point, be it in this frame or the next.
LoopWait NextTurn(LoopPoint point = LoopPoint::Update, CancelToken token = {});
inline LoopWait LastUpdate(CancelToken token = {}) { return NextTurn(LoopPoint::LastUpdate, std::move(token)); }
inline LoopWait EndOfFrame(CancelToken token = {}) { return NextTurn(LoopPoint::EndOfFrame, std::move(token)); }

}  // namespace rt
