/*
 * Carries work between the main thread and a pool. Jobs wait in a queue for pool threads; finished
 * tasks, actions and objects to let die come back through one locked inbox, which RunPosted
 * empties on the main thread. Inbox and pool are never deleted, since detached threads may use
 * them to the end of the process.
 */
#include "engine/tasks/Threads.h"

#include <pthread.h>

#include <condition_variable>
#include <thread>

#include "engine/core/Exception.h"

namespace rt {
namespace {

struct Posted {
  Action<> action;
  Ref<detail::TaskState> task;  // without an action: who waits for it goes on
  Ref<Object> released;         // dies here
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
  static constexpr size_t kMaxThreads = 32;
  std::mutex lock;
  std::condition_variable arrived;
  std::deque<Ref<detail::WorkerJob>> jobs;
  // A deque, since threads keep references to their places and adding at its end leaves those
  // valid.
  std::deque<Ref<detail::WorkerJob>> running;  // one place for each thread
  size_t idle = 0;

  void Run(Ref<detail::WorkerJob>& job) {
    std::unique_lock guard(lock);
    while (true) {
      ++idle;
      arrived.wait(guard, [this] { return !jobs.empty(); });
      --idle;
      job = std::move(jobs.front());
      jobs.pop_front();
      // Unlocked while the job runs, so that others can take and post jobs.
      guard.unlock();
      Ref<detail::TaskState> task = job->Run();
      if (task.IsNull())
        job = nullptr;
      else
        Main().Post({.task = std::move(task), .released = std::move(job)});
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
  // A notified thread counts as idle until it takes its job, which is still queued then. With one
  // idle thread, a second queued job gives 2 > 1 and starts another.
  if (pool.jobs.size() > pool.idle && pool.running.size() < Pool::kMaxThreads) {
    std::thread([&pool, &job = pool.running.emplace_back()] {
      pthread_setname_np(pthread_self(), "worker");
      pool.Run(job);
    }).detach();
  }
  pool.arrived.notify_one();
}

void PostWake(Ref<TaskState> task) { Main().Post({.task = std::move(task)}); }

void RunPosted() {
  std::vector<Posted> items;
  {
    std::lock_guard guard(Main().lock);
    // Taken out so that the actions run without the lock and can post; what they post waits for
    // the next turn.
    items.swap(Main().items);
  }
  for (Posted& item : items) {
    Guarded([&] {
      // The job dies first, and with it its reference to the task, so the last waiter may move the
      // result out.
      item.released = nullptr;
      if (item.action)
        std::exchange(item.action, nullptr)();
      else
        TaskState::Wake(std::move(item.task));
    });
  }
}

bool WaitForPost(double seconds) {
  std::unique_lock guard(Main().lock);
  // With no outside work it returns true at once, even when nothing was posted.
  return Main().arrived.wait_for(guard, std::chrono::duration<double>(seconds),
                                 [] { return !Main().items.empty() || Main().outsideWork == 0; });
}

}  // namespace detail
}  // namespace rt
