#pragma once
#include <deque>

#include "services/caching/NimboCacheItem.h"

namespace Kestrum::Nimbo::Caching {

// Lets so many fetches run at once, in the order in which they came.
class BasicCacheQueue : public rt::Object, public INimboCacheQueue {
  RT_OBJECT(BasicCacheQueue)

  // After so many seconds a fetch runs on, but no longer counts. Zero or less: it always counts.
  float Timeout = 30;

  int32_t GetMaxConcurrentCount() const { return _mcc; }
  // Throws an IndexOutOfRangeException below 1.
  void SetMaxConcurrentCount(int32_t value);

  rt::Task<> Wait(rt::Ref<NimboCacheItem> item, rt::CancelToken token) override;
  void Complete(const rt::Ref<NimboCacheItem>& item) override;

 private:
  struct WaitData {
    rt::WeakRef<NimboCacheItem> item;
    std::string url;
    rt::CancelToken token;
    double startTime = 0;
    bool waitComplete = false;
  };
  void CheckQueue();

  std::deque<std::shared_ptr<WaitData>> _waitingQueue, _runningQueue;
  int32_t _mcc = 5;
};

}  // namespace Kestrum::Nimbo::Caching
