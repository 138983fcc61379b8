#include "services/caching/BasicCacheQueue.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Time.h"
#include "services/caching/internal/CacheFiles.h"

namespace Kestrum::Nimbo::Caching {

void BasicCacheQueue::SetMaxConcurrentCount(int32_t value) {
  if (value < 1) throw rt::IndexOutOfRangeException("value");
  _mcc = value;
}

rt::Task<> BasicCacheQueue::Wait(rt::Ref<NimboCacheItem> item, rt::CancelToken token) {
  const auto entry = _waitingQueue.emplace_back(std::make_shared<WaitData>(WaitData{item, item->GetUrl(), token}));
  CheckQueue();
  while (!entry->waitComplete) co_await rt::Delay(0.05, rt::Clock::Unscaled, token);
}

void BasicCacheQueue::Complete(const rt::Ref<NimboCacheItem>& item) {
  const auto found = std::find_if(_runningQueue.rbegin(), _runningQueue.rend(),
                                  [&](const auto& entry) { return entry->item.Lock() == item; });
  if (found != _runningQueue.rend()) _runningQueue.erase(std::next(found).base());
  CheckQueue();
}

void BasicCacheQueue::CheckQueue() {
  const double now = rt::Time::GetAwakeTime();
  std::erase_if(_runningQueue, [&](const auto& entry) {
    const bool isOver = (Timeout > 0 && now - entry->startTime > Timeout) || entry->token.IsCancelled();
    if (isOver) LogInfo("下载超时或取消：" + entry->url);
    return isOver;
  });
  // They would take slots that nobody gives back.
  std::erase_if(_waitingQueue, [](const auto& entry) { return entry->token.IsCancelled(); });
  while (std::ssize(_runningQueue) < _mcc && !_waitingQueue.empty()) {
    WaitData& entry = *_runningQueue.emplace_back(std::move(_waitingQueue.front()));
    _waitingQueue.pop_front();
    entry.startTime = now;
    entry.waitComplete = true;
  }
}

RT_CLASS(BasicCacheQueue, RT_BASES(INimboCacheQueue));

}  // namespace Kestrum::Nimbo::Caching
