#pragma once
#include <deque>

#include "app-3d/loaders/LoaderBase.h"
#include "engine/tasks/TaskSource.h"

namespace App::Main {

// Lets so many loaders load at once, in the order in which they came.
class BasicLoaderQueue : public rt::Object, public ILoaderQueue, public rt::IDisposable {
  RT_OBJECT(BasicLoaderQueue)

  int32_t MaxConcurrentCount = 1;  // less counts as 1

  // A loader that is waiting already keeps its place, and its first token.
  rt::Task<> EnqueueAsync(rt::Ref<LoaderBase> loader, rt::CancelToken token) override;
  // The time-out is only kept.
  float GetLoadTimeout() const override { return _loadTimeout; }
  void SetLoadTimeout(float value) override { _loadTimeout = value; }
  // Cancels the loaders that wait, and resets those that load.
  void Dispose() override;

 private:
  struct QueueItem {
    rt::WeakRef<LoaderBase> loader;
    rt::TaskSource<> waitSource;
    rt::CancelToken cancellationToken;
  };
  void LoadQueue();
  void LoaderOnComplete(rt::Ref<LoaderBase> loader);
  void FreeSlot(size_t index);

  std::deque<QueueItem> _loaders;
  std::vector<rt::WeakRef<LoaderBase>> _executings;
  float _loadTimeout = 10;
};

// Holds a queue, and can give it to all loaders on and below its object when it is created.
class LoaderQueueContainer : public rt::Component {
  RT_OBJECT(LoaderQueueContainer)
  bool operateChildrenLoaders = false;

  virtual rt::Ref<ILoaderQueue> GetQueueInstance() const = 0;

 protected:
  void OnCreated() override;
  virtual void OnAwake() {}
};

class BasicLoaderQueueContainer : public LoaderQueueContainer {
  RT_OBJECT(BasicLoaderQueueContainer)
  int32_t maxConcurrentCount = 5;

  rt::Ref<ILoaderQueue> GetQueueInstance() const override { return _queue; }

 protected:
  void OnAwake() override;

 private:
  rt::Ref<BasicLoaderQueue> _queue;
};

}  // namespace App::Main
