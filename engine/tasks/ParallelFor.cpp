#include "engine/tasks/ParallelFor.h"

#include <thread>

#include "engine/tasks/Threads.h"

namespace rt {
namespace {

// Shared by the threads that work on one loop. A helper that comes too late finds nothing left and never touches the
// body, which lies on the caller's stack.
class ParallelLoop : public detail::WorkerJob {
  RT_LOCAL_OBJECT(ParallelLoop, detail::WorkerJob)
  ParallelLoop(int count, int batchSize, detail::ParallelBody call, void* body)
      : _count(count), _batchSize(batchSize), _call(call), _body(body), _left(count) {}

  Ref<detail::TaskState> Run() override {
    Work(_helpers.fetch_add(1, std::memory_order_relaxed) + 1);
    return nullptr;
  }
  void Work(int worker) {
    for (int64_t begin; (begin = _next.fetch_add(_batchSize, std::memory_order_relaxed)) < _count;) {
      int end = static_cast<int>(std::min<int64_t>(begin + _batchSize, _count));
      try {
        _call(_body, static_cast<int>(begin), end, worker);
      } catch (...) {
        std::lock_guard guard(_lock);
        if (!_error) _error = std::current_exception();
      }
      int done = end - static_cast<int>(begin);
      if (_left.fetch_sub(done, std::memory_order_acq_rel) == done) _left.notify_all();
    }
  }
  void Finish() {
    for (int left; (left = _left.load(std::memory_order_acquire)) != 0;) _left.wait(left);
    std::lock_guard guard(_lock);
    if (_error) std::rethrow_exception(_error);
  }

 private:
  const int _count;
  const int _batchSize;
  const detail::ParallelBody _call;
  void* const _body;
  std::atomic<int64_t> _next{0};
  std::atomic<int> _left;
  std::atomic<int> _helpers{0};
  std::mutex _lock;
  std::exception_ptr _error;
};

}  // namespace

int GetHelperCount() {
  static const int count = std::clamp<int>(std::thread::hardware_concurrency(), 2, 128) - 1;
  return count;
}

void detail::RunParallel(int count, int batchSize, ParallelBody call, void* body) {
  if (count <= 0) return;
  if (count <= batchSize) return call(body, 0, count, 0);
  Ref<ParallelLoop> loop = New<ParallelLoop>(count, batchSize, call, body);
  int batches = (count - 1) / batchSize + 1;
  for (int i = std::min(batches - 1, GetHelperCount()); i > 0; --i) PostToWorker(loop);
  loop->Work(0);
  loop->Finish();
}

}  // namespace rt
