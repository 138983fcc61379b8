#pragma once
#include "saving/keelmoor/AsyncIO.h"

namespace Keelmoor::DefaultImpl {

// A save queue that needs no scene object: its jobs run a short while after the first of them was queued.
class DefaultAsyncIOImpl : public AsyncIO {
  RT_LOCAL_OBJECT(DefaultAsyncIOImpl, AsyncIO)
  // Jobs gather and merge for this many milliseconds.
  int RunInternalInMs = 20;

 protected:
  void AfterQueueJob() override;

 private:
  rt::Task<> RunJobsThreaded();

  std::atomic<bool> _isScheduled{false};
};

}  // namespace Keelmoor::DefaultImpl
