#include "world/simworld/time-zone/CodeTimer.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/tasks/ObjectPool.h"
#include "engine/tasks/Pools.h"
#include "world/simworld/internal/WorldLog.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::CodeTimer);

namespace Kestrum::Nimbo::SimWorld {
namespace {

// Whether a timer waits there already is told by its id; a search would cost too much with thousands of them.
rt::ObjectPool<CodeTimer>& Pool() {
  static rt::ObjectPool<CodeTimer> pool({.create = [] { return rt::New<CodeTimer>(); }, .checkDoubleRelease = false});
  return pool;
}
int nextId = 1;
const rt::StateReset reset([] {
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
  timer->_finished = timer->_isLeaving = false;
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
  const int id = timer->GetId();
  (_isAdvancing ? _pending : _timers).push_back(std::move(timer));
  return id;
}

void CodeTimers::Remove(int id) {
  const auto found = std::ranges::find(_timers, id, &CodeTimer::GetId);
  if (found == _timers.end()) return;
  (*found)->_isLeaving = true;
  _isAnyLeaving = true;
  if (!_isAdvancing) DropLeaving();
}

void CodeTimers::Advance(const TimeSession& time) {
  if (_isAdvancing) return;
  for (rt::Ref<CodeTimer>& timer : _pending) _timers.push_back(std::move(timer));
  _pending.clear();
  _isAdvancing = true;
  for (const rt::Ref<CodeTimer>& timer : _timers) {
    timer->Update(timer->GetIsUnscaled() ? time.GetUnscaledDeltaTime() : time.GetDeltaTime());
    if (timer->GetFinished()) timer->_isLeaving = _isAnyLeaving = true;
    if (_isStopped) break;
  }
  _isAdvancing = false;
  if (_isAnyLeaving) DropLeaving();
}

void CodeTimers::DropLeaving() {
  _isAnyLeaving = false;
  rt::PooledList<rt::Ref<CodeTimer>> leaving;
  std::erase_if(_timers, [&](const rt::Ref<CodeTimer>& timer) {
    if (timer->_isLeaving) leaving->push_back(timer);
    return timer->_isLeaving;
  });
  for (const rt::Ref<CodeTimer>& timer : *leaving) CodeTimer::Return(timer);
}

void CodeTimers::Clear() {
  for (std::vector<rt::Ref<CodeTimer>>* list : {&_pending, &_timers}) {
    for (const rt::Ref<CodeTimer>& timer : std::exchange(*list, {})) CodeTimer::Return(timer);
  }
}

}  // namespace Kestrum::Nimbo::SimWorld
