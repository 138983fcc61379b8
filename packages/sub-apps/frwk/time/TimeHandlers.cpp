/*
 * Counts down the time that Handle is given and calls back when it is used up. Timeouts and checks
 * finish by GetComplete turning true, while intervals refill their time and go on. LeaveNode ends
 * the use of a handler by dropping its owner and callbacks, which may refer back to it.
 */
#include "sub-apps/frwk/time/TimeHandlers.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "services/zqv/log/Log.h"

namespace Ferrowick::TimeSystem {

rt::Ref<rt::Object> FRWKTimeHandlerBase::GetRefObj() const {
  return _owner.GetObject().IsNull() ? _formerOwner.Lock() : _owner.GetObject();
}

// Reset decides what is left: a timeout has no time left and so counts as complete, an interval
// gets its full time and count back.
void FRWKTimeHandlerBase::Stop() {
  _isRunning = false;
  Reset();
}

void FRWKTimeHandlerBase::Dispose() {
  _owner = {};
  _formerOwner = nullptr;
}

void FRWKTimeHandlerBase::LeaveNode() {
  // Must come before the owner is cleared, or GetRefObj would have nothing to look up.
  _formerOwner = _owner.GetObject();
  _owner = {};
  _isRunning = false;
  DropCallbacks();
}

void TimeoutHandler::Handle(float t) {
  _timeLeft -= t;
  if (_timeLeft > 0 || !_action) return;
  try {
    _action();
  } catch (...) {
    ZQV::Log::Exception(std::current_exception());
  }
}

IntervalHandler::IntervalHandler(rt::Ref<rt::Object> refObj, rt::Action<int> counted, rt::Action<> plain,
                                 float interval, bool runAtStart)
    : FRWKTimeHandlerBase(std::move(refObj)),
      _interval(interval),
      _timeLeft(interval),
      _counted(std::move(counted)),
      _plain(std::move(plain)),
      _runAtStart(runAtStart) {
  // Written as a negation so that NaN is refused too.
  if (!(interval >= kShortest)) throw rt::ArgumentOutOfRangeException("interval");
}

void IntervalHandler::Handle(float t) {
  _timeLeft -= t;
  // What is still due after that many calls follows in the next runs.
  int calls = 0;
  // With an interval of 0.5 and a step of 1.2 the time left goes from -0.7 to -0.2 to 0.3: two
  // calls.
  while (_timeLeft <= 0 && calls++ < MAX_CALLS_PER_FRAME) {
    _timeLeft += _interval;
    Call();
    // The callback itself may have stopped or removed this handler or destroyed its owner.
    if (MayGoOn()) continue;
    // The frame goes on after the pause, and that does not count.
    _timeLeft = _interval;
    return;
  }
}

void IntervalHandler::Call() {
  ++_callTimes;
  rt::Guarded([&] {
    if (_counted) _counted(_callTimes);
    if (_plain) _plain();
  });
}

void IntervalHandler::Start() {
  FRWKTimeHandlerBase::Start();
  // An extra call within Start, also after a pause; it takes nothing off the time left.
  if (_runAtStart) Call();
}

void IntervalHandler::Reset() {
  _callTimes = 0;
  _timeLeft = _interval;
}

void IntervalHandler::DropCallbacks() {
  _counted = nullptr;
  _plain = nullptr;
}

// Without a checker it counts as complete from the start, so Handle must not be called then.
CheckTimeHandler::CheckTimeHandler(rt::Ref<rt::Object> refObj, rt::Ref<rt::Object> target, Checker checker,
                                   rt::Action<> onComplete, rt::Action<> onTimeout, float timeLimit)
    : TimeoutHandler(std::move(refObj), std::move(onTimeout), timeLimit),
      _target(std::move(target)),
      _checker(std::move(checker)),
      _onComplete(std::move(onComplete)),
      _success(!_checker) {}

void CheckTimeHandler::Handle(float t) {
  try {
    // Asked before time is taken off, so success in the last frame beats the limit. It is stored
    // before onComplete runs: if that throws, the time-out still stays out.
    _success = _checker(_target);
    if (_success && _onComplete) _onComplete();
  } catch (...) {
    // The time limit counts all the same.
    rt::LogException(std::current_exception());
  }
  if (!_success) TimeoutHandler::Handle(t);
}

void CheckTimeHandler::DropCallbacks() {
  TimeoutHandler::DropCallbacks();
  _target = nullptr;
  _checker = nullptr;
  _onComplete = nullptr;
}

}  // namespace Ferrowick::TimeSystem

namespace Ferrowick {

RT_CLASS(ITimeHandler);
RT_CLASS(TimeSystem::FRWKTimeHandlerBase, RT_BASES(ITimeHandler));
RT_CLASS(TimeSystem::TimeoutHandler, RT_BASES(TimeSystem::FRWKTimeHandlerBase));
RT_CLASS(TimeSystem::IntervalHandler, RT_BASES(TimeSystem::FRWKTimeHandlerBase));
RT_CLASS(TimeSystem::FrameLoopHandler, RT_BASES(TimeSystem::FRWKTimeHandlerBase));
RT_CLASS(TimeSystem::CheckTimeHandler, RT_BASES(TimeSystem::TimeoutHandler));

}  // namespace Ferrowick
