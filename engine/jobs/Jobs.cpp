#include "engine/jobs/Jobs.h"

#include <bitset>
#include <condition_variable>
#include <set>
#include <thread>

#include "engine/core/Exception.h"
#include "engine/core/Module.h"
#include "engine/tasks/ParallelFor.h"
#include "engine/tasks/Threads.h"

namespace rt {

using JobPointer = std::shared_ptr<detail::Job>;

namespace {

// The error of a job, shared by all that depend on it.
struct Failure {
  explicit Failure(std::exception_ptr error) : error(std::move(error)) {}
  // The scheduler's lock may be held here, so the log's listeners are called later.
  ~Failure() {
    if (!wasThrown) PostToMainThread([error = error] { LogException(error); });
  }
  std::exception_ptr error;
  std::atomic<bool> wasThrown{false};
};

}  // namespace

struct detail::Job {
  std::function<void(int, int)> body;
  const Module* game = nullptr;  // It is null when the body is the platform's code.
  int count = 0, batchSize = 1;
  std::atomic<int64_t> next{0};  // The first index that no thread has taken.
  std::atomic<int> left{0};      // How many indices have not been worked through.
  std::atomic<bool> failed{false}, done{false};

  // These are guarded by the scheduler's lock.
  std::vector<JobPointer> awaited, dependents;
  std::shared_ptr<Failure> failure;

  static const JobPointer& Of(const JobHandle& handle) { return handle._job; }
};

namespace {

// Waking a thread costs more than most gaps between two jobs last, so a thread looks a few times before it sleeps.
template <class F>
void LingerUntil(F&& isReady) {
  for (int i = 0; i < 64 && !isReady(); ++i) std::this_thread::yield();
}

class Scheduler {
 public:
  // It is never destroyed: its threads live as long as the process.
  static Scheduler& Get() {
    static Scheduler* scheduler = new Scheduler;
    return *scheduler;
  }

  void Add(const JobPointer& job, std::span<const JobHandle> dependencies) {
    std::lock_guard guard(_lock);
    if (job->game) _busyGames.insert(job->game);
    for (const JobHandle& handle : dependencies) {
      const JobPointer& other = detail::Job::Of(handle);
      if (!other) continue;
      if (other->done) {
        Fail(*job, other->failure);
      } else {
        other->dependents.push_back(job);
        job->awaited.push_back(other);
      }
    }
    if (job->awaited.empty() && !Offer(job)) Finish(job);
  }

  // Works only on the job and on what it waits for: so a body may wait too, and nobody is held up by a stranger's work.
  void Complete(const JobPointer& job) {
    std::vector<JobPointer> path{job};
    while (!path.empty()) {
      if (JobPointer awaited = FindAwaited(*path.back())) {
        path.push_back(std::move(awaited));
        continue;
      }
      const JobPointer& ready = path.back();
      Work(ready);
      LingerUntil([&] { return ready->done.load(); });
      ready->done.wait(false);
      path.pop_back();
    }
  }

  bool HasJobsOf(const Module& game) {
    std::lock_guard guard(_lock);
    return _busyGames.contains(&game);
  }

 private:
  void StartWorkers() {
    for (int i = 0; i < GetJobWorkerCount(); ++i) {
      std::thread([this] {
        while (true) Work(WaitForJob());
      }).detach();
    }
  }

  JobPointer FindAwaited(const detail::Job& job) {
    std::lock_guard guard(_lock);
    return job.awaited.empty() ? nullptr : job.awaited.front();
  }

  JobPointer WaitForJob() {
    LingerUntil([this] { return _hasOffers.load(std::memory_order_relaxed); });
    std::unique_lock guard(_lock);
    while (true) {
      while (!_offers.empty() && _offers.front()->next >= _offers.front()->count) _offers.pop_front();
      if (!_offers.empty()) return _offers.front();
      _hasOffers = false;
      _offered.wait(guard);
    }
  }

  void Work(const JobPointer& job) {
    for (int64_t begin; (begin = job->next.fetch_add(job->batchSize)) < job->count;) {
      int size = static_cast<int>(std::min<int64_t>(job->batchSize, job->count - begin));
      try {
        if (!job->failed) job->body(static_cast<int>(begin), static_cast<int>(begin) + size);
      } catch (...) {
        std::lock_guard guard(_lock);
        if (!job->failed) Fail(*job, std::make_shared<Failure>(std::current_exception()));
      }
      if (job->left.fetch_sub(size) != size) continue;
      // What the body holds is gone before anybody hears of the end.
      job->body = nullptr;
      std::lock_guard guard(_lock);
      Finish(job);
    }
  }

  // The next three are called with the lock held.
  static void Fail(detail::Job& job, const std::shared_ptr<Failure>& failure) {
    if (failure && !job.failed.exchange(true)) job.failure = failure;
  }

  // Returns false for a job without indices, which nobody has to work on.
  bool Offer(const JobPointer& job) {
    if (job->count == 0) return false;
    if (!std::exchange(_hasWorkers, true)) StartWorkers();
    _offers.push_back(job);
    _hasOffers = true;
    job->count > job->batchSize ? _offered.notify_all() : _offered.notify_one();
    return true;
  }

  void Finish(JobPointer first) {
    for (std::vector<JobPointer> finished{std::move(first)}; !finished.empty();) {
      JobPointer job = std::move(finished.back());
      finished.pop_back();
      for (JobPointer& dependent : std::exchange(job->dependents, {})) {
        Fail(*dependent, job->failure);
        dependent->awaited.erase(std::ranges::find(dependent->awaited, job));
        if (dependent->awaited.empty() && !Offer(dependent)) finished.push_back(std::move(dependent));
      }
      if (job->game) _busyGames.erase(_busyGames.find(job->game));
      job->done = true;
      job->done.notify_all();
    }
  }

  std::mutex _lock;
  std::condition_variable _offered;
  std::deque<JobPointer> _offers;
  std::atomic<bool> _hasOffers{false};
  bool _hasWorkers = false;
  std::multiset<const Module*> _busyGames;  // A game stands here once for each unfinished job.
};

// Holds a thread's number until the thread ends.
class ThreadNumber {
 public:
  ThreadNumber() {
    std::lock_guard guard(_lock);
    while (value < kMaxJobThreads && _taken[value]) ++value;
    if (value == kMaxJobThreads) throw InvalidOperationException("Too many threads work on jobs.");
    _taken[value] = true;
  }
  ~ThreadNumber() {
    std::lock_guard guard(_lock);
    _taken[value] = false;
  }
  int value = 1;

 private:
  static inline std::mutex _lock;
  static inline std::bitset<kMaxJobThreads> _taken;
};

}  // namespace

int GetJobWorkerCount() { return std::min(GetHelperCount(), kMaxJobThreads / 2); }

int GetJobThreadIndex() {
  if (IsMainThread()) return 0;
  static thread_local ThreadNumber number;
  return number.value;
}

bool HasUnfinishedJobs(const Module& game) { return Scheduler::Get().HasJobsOf(game); }

JobHandle detail::ScheduleBatches(std::function<void(int, int)> body, int count, int batchSize,
                                  std::span<const JobHandle> dependencies) {
  auto job = std::make_shared<Job>();
  if (count > 0) job->body = std::move(body);
  // The description of a lambda's type lies in the same module as its code.
  if (const Module& owner = Module::OfCode(&job->body.target_type()); owner.IsUnloadable()) job->game = &owner;
  job->left = job->count = std::max(count, 0);
  job->batchSize = std::max(batchSize, 1);
  Scheduler::Get().Add(job, dependencies);
  return JobHandle(std::move(job));
}

JobHandle JobHandle::Combine(std::span<const JobHandle> handles) {
  return detail::ScheduleBatches(nullptr, 0, 1, handles);
}

bool JobHandle::IsCompleted() const { return !_job || _job->done; }

void JobHandle::Complete() const {
  if (!_job) return;
  if (!_job->done) Scheduler::Get().Complete(_job);
  if (!_job->failed) return;
  _job->failure->wasThrown = true;
  std::rethrow_exception(_job->failure->error);
}

}  // namespace rt
