#include "engine/tasks/Threads.h"

#include <condition_variable>
#include <thread>

#include "engine/core/Exception.h"

namespace rt {
namespace {

struct Posted {
  Ref<detail::TaskState> task;  // lets its waiters go on
  Action<> action;
  Ref<Object> released;
};
struct Inbox {
  std::mutex lock;
  std::condition_variable arrived;
  std::vector<Posted> items;
  int outsideWork = 0;

  void Post(Posted item) {
    {
      std::lock_guard guard(lock);
      items.push_back(std::move(item));
    }
    arrived.notify_one();
  }
};
Inbox& Main() {
  static Inbox* inbox = new Inbox;
  return *inbox;
}

const std::thread::id mainThread = std::this_thread::get_id();

// Threads are added while all are busy, since jobs may block on files, up to a limit.
struct Pool {
  static constexpr int kMaxThreads = 32;
  std::mutex lock;
  std::condition_variable arrived;
  std::deque<Ref<detail::WorkerJob>> jobs;
  int threads = 0;
  int idle = 0;

  void Run() {
    std::unique_lock guard(lock);
    while (true) {
      ++idle;
      arrived.wait(guard, [this] { return !jobs.empty(); });
      --idle;
      Ref<detail::WorkerJob> job = std::move(jobs.front());
      jobs.pop_front();
      guard.unlock();
      job->Run();
      Main().Post({.released = std::move(job)});
      guard.lock();
    }
  }
};
Pool& Workers() {
  static Pool* pool = new Pool;
  return *pool;
}

}  // namespace

bool IsMainThread() { return std::this_thread::get_id() == mainThread; }

void PostToMainThread(Action<> action) { Main().Post({.action = std::move(action)}); }

OutsideWork::OutsideWork() {
  std::lock_guard guard(Main().lock);
  ++Main().outsideWork;
}
OutsideWork::~OutsideWork() {
  {
    std::lock_guard guard(Main().lock);
    --Main().outsideWork;
  }
  Main().arrived.notify_one();
}
int OutsideWork::GetCount() {
  std::lock_guard guard(Main().lock);
  return Main().outsideWork;
}

namespace detail {

void PostToWorker(Ref<WorkerJob> job) {
  Pool& pool = Workers();
  std::lock_guard guard(pool.lock);
  pool.jobs.push_back(std::move(job));
  if (static_cast<int>(pool.jobs.size()) > pool.idle && pool.threads < Pool::kMaxThreads) {
    ++pool.threads;
    std::thread([&pool] { pool.Run(); }).detach();
  }
  pool.arrived.notify_one();
}

void PostWake(Ref<TaskState> task) { Main().Post({.task = std::move(task)}); }

void RunPosted() {
  std::vector<Posted> items;
  {
    std::lock_guard guard(Main().lock);
    items.swap(Main().items);
  }
  for (Posted& item : items) {
    try {
      if (!item.task.IsNull())
        TaskState::Wake(std::move(item.task));
      else if (item.action)
        std::exchange(item.action, nullptr)();
      item.released = nullptr;
    } catch (...) {
      LogException(std::current_exception());
    }
  }
}

bool WaitForPost(double seconds) {
  std::unique_lock guard(Main().lock);
  return Main().arrived.wait_for(guard, std::chrono::duration<double>(seconds),
                                 [] { return !Main().items.empty() || Main().outsideWork == 0; });
}

}  // namespace detail
}  // namespace rt
