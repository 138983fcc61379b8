#include "engine/tasks/Delay.h"

#include "engine/tasks/ModuleFrames.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Time.h"

namespace rt {
namespace {

detail::Link& WaitersAt(LoopPoint point) {
  static detail::Link* points = new detail::Link[kLoopPoints];
  return points[static_cast<int>(point)];
}

double Now(Clock clock) {
  switch (clock) {
    case Clock::Scaled:
      return Time::GetTime();
    case Clock::Unscaled:
      return Time::GetUnscaledTime();
    default:
      return Time::GetAwakeTime();
  }
}

}  // namespace

void LoopWait::Join() {
  if (IsMainThread()) return JoinBefore(WaitersAt(_until.point));
  PostToMainThread([this] { JoinBefore(WaitersAt(_until.point)); });
}

bool LoopWait::IsOver() const {
  if (_until.token.IsCancelled()) return true;
  if (Time::GetFrameCount() < _until.frame) return false;
  return _until.clock == Clock::Frames || Now(_until.clock) >= _until.time - Time::kTolerance;
}

Task<> LoopWait::Start(Until until) { co_await LoopWait(std::move(until)); }

void detail::RunWaits(LoopPoint point) {
  Link& head = WaitersAt(point);
  if (head.IsAlone()) return;
  // Who joins from now on comes after this mark and has to wait for the next time.
  Link end;
  end.JoinBefore(head);
  Link next;
  for (Link* each = head.GetNext(); each != &end; each = next.GetNext()) {
    // What goes on may take any other out of the ring; the place kept here stays.
    next.JoinBefore(*each->GetNext());
    LoopWait& wait = static_cast<LoopWait&>(*each);
    if (wait.IsOver()) ReleaseToResume(wait).resume();
  }
}

void detail::DropWaits() {
  for (int point = 0; point < kLoopPoints; ++point) {
    Link& head = WaitersAt(static_cast<LoopPoint>(point));
    while (!head.IsAlone()) static_cast<Waiter*>(head.GetNext())->Release().destroy();
  }
}

LoopWait Delay(double seconds, Clock clock, CancelToken token) {
  if (clock == Clock::Frames) return DelayFrames(static_cast<int64_t>(seconds), std::move(token));
  return LoopWait(
      {.frame = Time::GetFrameCount() + 1, .clock = clock, .time = Now(clock) + seconds, .token = std::move(token)});
}

LoopWait DelayFrames(int64_t frames, CancelToken token) {
  return LoopWait({.frame = Time::GetFrameCount() + std::max<int64_t>(frames, 1), .token = std::move(token)});
}

LoopWait NextFrame(CancelToken token) { return DelayFrames(1, std::move(token)); }

LoopWait NextTurn(LoopPoint point, CancelToken token) { return LoopWait({.point = point, .token = std::move(token)}); }

}  // namespace rt
