#include "app-3d/loaders/BasicLoaderQueue.h"

#include "engine/core/Describe.h"
#include "services/zqv/log/Log.h"

namespace App::Main {

rt::Task<> BasicLoaderQueue::EnqueueAsync(rt::Ref<LoaderBase> loader, rt::CancelToken token) {
  if (!loader) throw rt::ArgumentNullException("loader");
  const auto found = std::ranges::find_if(_loaders, [&](const QueueItem& item) {
    return item.loader == rt::WeakRef(loader) && !item.cancellationToken.IsCancelled();
  });
  const QueueItem& item =
      found != _loaders.end() ? *found : _loaders.emplace_back(QueueItem{loader, rt::TaskSource<>(), token});
  const rt::Task<> wait = item.waitSource.GetTask();
  LoadQueue();
  return wait;
}

void BasicLoaderQueue::LoadQueue() {
  const rt::Ref self(this);
  // One whose listeners were removed has told nothing of its end.
  for (size_t i = _executings.size(); i-- > 0;) {
    const auto loader = _executings[i].Lock();
    if (!loader || loader->CheckIsDone()) FreeSlot(i);
  }
  while (!_loaders.empty() && std::ssize(_executings) < std::max(MaxConcurrentCount, 1)) {
    const QueueItem item = std::move(_loaders.front());
    _loaders.pop_front();
    const auto loader = item.loader.Lock();
    if (!loader || item.cancellationToken.IsCancelled()) {
      item.waitSource.TrySetCancelled(item.cancellationToken);
      continue;
    }
    _executings.push_back(loader);
    loader->loadComplete->AddListener({rt::WeakRef(this), &BasicLoaderQueue::LoaderOnComplete});
    item.waitSource.TrySetResult();
  }
}

void BasicLoaderQueue::LoaderOnComplete(rt::Ref<LoaderBase> loader) {
  const auto found = std::ranges::find(_executings, rt::WeakRef(loader));
  if (found == _executings.end()) return ::ZQV::Log::Error("LoaderQueue出现错乱！");
  FreeSlot(found - _executings.begin());
  LoadQueue();
}

void BasicLoaderQueue::FreeSlot(size_t index) {
  if (const auto loader = _executings[index].Lock())
    loader->loadComplete->RemoveListener({rt::WeakRef(this), &BasicLoaderQueue::LoaderOnComplete});
  _executings.erase(_executings.begin() + index);
}

void BasicLoaderQueue::Dispose() {
  const auto waiting = std::exchange(_loaders, {});
  const auto running = _executings;
  while (!_executings.empty()) FreeSlot(_executings.size() - 1);
  for (const auto& weak : running) {
    if (const auto loader = weak.Lock()) loader->Reset();
  }
  for (const QueueItem& item : waiting) item.waitSource.TrySetCancelled();
}

void LoaderQueueContainer::OnCreated() {
  OnAwake();
  if (!operateChildrenLoaders) return;
  for (const auto& loader : GetComponentsInChildren<LoaderBase>(true)) loader->Queue = GetQueueInstance();
}

void BasicLoaderQueueContainer::OnAwake() {
  _queue = rt::New<BasicLoaderQueue>();
  _queue->MaxConcurrentCount = maxConcurrentCount;
}

RT_CLASS(BasicLoaderQueue, RT_BASES(ILoaderQueue, rt::IDisposable));
RT_CLASS(LoaderQueueContainer, RT_BASES(rt::Component), RT_FIELD(operateChildrenLoaders));
RT_CLASS(BasicLoaderQueueContainer, RT_BASES(LoaderQueueContainer), RT_FIELD(maxConcurrentCount));

}  // namespace App::Main
