#pragma once
#include <future>

#include "engine/tasks/Threads.h"

namespace test {

// A slow phone: while one lives, no work begins that is given to other threads. Only TestLoop's Step() and Pass() let
// time go on then, since its other calls wait for the threads.
class BusyWorkers {
 public:
  BusyWorkers() {
    const std::shared_future<void> over = _over.get_future().share();
    for (int i = 0; i < kMostThreads; ++i) rt::RunOnWorker([over] { over.wait(); }).Forget();
  }
  ~BusyWorkers() { _over.set_value(); }

 private:
  static constexpr int kMostThreads = 32;
  std::promise<void> _over;
};

}  // namespace test
