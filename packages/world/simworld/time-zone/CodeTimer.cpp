#include "world/simworld/time-zone/CodeTimer.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/tasks/ObjectPool.h"
#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(CodeTimer);

namespace {

// Whether a timer waits there already is told by its id; a search would cost too much with thousands of them. Clocks
// that live until the process ends still give their timers back, so it has no end.
rt::ObjectPool<CodeTimer>& Pool() {
  static auto& pool =
      *new rt::ObjectPool<CodeTimer>({.create = [] { return rt::New<CodeTimer>(); }, .checkDoubleRelease = false});
  return pool;
}
int nextId = 1;
const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  Pool().Clear();
  nextId = 1;
});

}  // namespace

rt::Ref<CodeTimer> CodeTimer::GetTimer(float interval, int cycleCount, rt::Action<> callback, bool isUnscaled) {
  if (!(interval > 0)) throw rt::ArgumentOutOfRangeException("interval");
  if (cycleCount == 0) throw rt::ArgumentOutOfRangeException("cycleCount要么大于0要么小于零，就是不能等于0");
  rt::Ref<CodeTimer> timer = Pool().Get();
  timer->_interval = timer->_timeLeft = interval;
  timer->_cycleCount = cycleCount;
  timer->_callback = std::move(callback);
  timer->_isUnscaled = isUnscaled;
  timer->_finished = false;
  if (nextId == 0) nextId = 1;
  timer->_id = nextId;
  nextId = static_cast<int>(static_cast<uint32_t>(nextId) + 1);
  return timer;
}

void CodeTimer::Return(const rt::Ref<CodeTimer>& timer) {
  if (timer.IsNull() || !timer->GetIsActive()) return;
  // It dies last, as it may come back here.
  const rt::Action<> callback = std::exchange(timer->_callback, nullptr);
  timer->_id = 0;
  Pool().Release(timer);
}

void CodeTimer::Update(float deltaTime) {
  if (_timeLeft <= 0) return;
  _timeLeft -= deltaTime;
  if (_timeLeft > 0) return;
  if (_callback) LogFailure([&] { _callback.CallKept(); });
  if (_cycleCount > 0) --_cycleCount;
  _finished = _cycleCount == 0;
  if (_finished) return;
  _timeLeft += _interval;
  if (_timeLeft <= 0) _timeLeft = _interval;
}

int CodeTimers::Add(float interval, int cycleCount, rt::Action<> callback, bool isUnscaled) {
  rt::Ref<CodeTimer> timer = CodeTimer::GetTimer(interval, cycleCount, std::move(callback), isUnscaled);
  _timers.Add(Loan(timer));
  return timer->GetId();
}

void CodeTimers::Remove(int id) {
  _timers.RemoveAfterWalk([id](const Loan& each) { return each.timer->GetId() == id; });
}

void CodeTimers::Advance(const TimeSession& time) {
  if (IsAdvancing()) return;
  _timers.ForEach([&](const Loan& each) {
    each.timer->Update(each.timer->GetIsUnscaled() ? time.GetUnscaledDeltaTime() : time.GetDeltaTime());
    return !each.timer->GetFinished();
  });
}

}  // namespace Kestrum::Nimbo::SimWorld
