#pragma once
#include "engine/core/Delegate.h"
#include "engine/core/LiveList.h"
#include "scripting/quilox/core/TimeSession.h"

namespace Kestrum::Nimbo::SimWorld {

using ::Quillfox::TimeSession;

// Calls something when its time has run out: once, so many times, or for ever. Timers come from a pool and go back to
// it; callers know them by their ids, which no two of a run share.
class CodeTimer : public rt::Object {
  RT_OBJECT(CodeTimer)
  // A negative number of cycles has no end. Throws ArgumentOutOfRangeException for an interval or a number of 0, and
  // for a negative interval.
  static rt::Ref<CodeTimer> GetTimer(float interval, int cycleCount, rt::Action<> callback, bool isUnscaled);
  static void Return(const rt::Ref<CodeTimer>& timer);

  // 0 while it waits in the pool.
  int GetId() const { return _id; }
  bool GetIsActive() const { return _id != 0; }
  bool GetIsUnscaled() const { return _isUnscaled; }
  bool GetFinished() const { return _finished; }
  // Calls back at most once, however much time has passed. What is over is taken off the next cycle, unless it fills
  // that one too: then a whole cycle begins.
  void Update(float deltaTime);

 private:
  float _interval = 0;
  float _timeLeft = 0;
  int _cycleCount = 0;  // still to come
  rt::Action<> _callback;
  int _id = 0;
  bool _isUnscaled = false;
  bool _finished = false;
};

// The timers of one clock. Callbacks may add and remove timers: new ones are first advanced by the next pass, removed
// ones leave at the end of this one.
class CodeTimers {
 public:
  // Returns the new timer's id.
  int Add(float interval, int cycleCount, rt::Action<> callback, bool isUnscaled);
  void Remove(int id);
  void Advance(const TimeSession& time);
  bool IsAdvancing() const { return _timers.IsWalked(); }
  // A running pass advances no further timer.
  void Clear() { _timers.Clear(); }

 private:
  // Gives its timer back to the pool.
  struct Loan {
    rt::Ref<CodeTimer> timer;
    explicit Loan(rt::Ref<CodeTimer> of) : timer(std::move(of)) {}
    Loan(Loan&&) = default;
    ~Loan() { CodeTimer::Return(timer); }
  };
  rt::LiveList<Loan> _timers;
};

}  // namespace Kestrum::Nimbo::SimWorld
