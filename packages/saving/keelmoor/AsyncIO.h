#pragma once
#include <condition_variable>
#include <deque>
#include <list>
#include <mutex>
#include <optional>
#include <thread>
#include <unordered_map>

#include "engine/core/Disposable.h"
#include "engine/tasks/Threads.h"

namespace Keelmoor {

// One piece of work for a save queue, queued once. Its task ends with the work's result or error when the queue
// completes it, or at once when it is cancelled.
class AsyncJob : public rt::Object {
  RT_LOCAL_OBJECT(AsyncJob)
  // Jobs with equal keys are the same work. One without an operation is like no other.
  struct Key {
    const rt::Object* owner = nullptr;  // The serializer or service whose work it is; several may share a queue.
    std::string operation = {};
    std::string path = {};
    rt::Box subject = {};
    size_t extraHashCode = 0;  // Tells many subjects at one path apart quickly.
    bool operator==(const Key&) const = default;
  };
  AsyncJob(Key key, rt::Delegate<rt::Box()> valueGetter, rt::CancelToken token = {});
  rt::Task<rt::Box> GetTask() const { return _done.GetTask(); }

  // The work touches what the main thread changes, so it runs only while that thread waits for it. Work that does not,
  // as a read or a backup, runs beside the frames. Is set before the job is queued.
  bool usesLiveState = true;
  // Finds whole frames: it lets all work with live state pass that waits when its turn comes, and ForceRun leaves it
  // waiting. Is set likewise.
  bool letsSavesPass = false;

 private:
  friend class AsyncIO;
  void RunJob();
  void SetComplete();

  Key _key;
  size_t _hashCode;
  rt::Delegate<rt::Box()> _valueGetter;
  rt::CancelToken _token;
  rt::CancelRegistration _cancelReg;
  std::vector<rt::Ref<AsyncJob>> _joinedJobs;  // The jobs that this one replaced, the oldest first.
  rt::Box _result;
  std::exception_ptr _error;
  rt::TaskSource<rt::Box> _done;
};

// A job without a result.
//
//   auto job = rt::New<AsyncVoidJob>(AsyncJob::Key{this, "BackupAsync"}, rt::Action<>(this, &Service::Backup), token);
//   job->usesLiveState = false;
//   queue->QueueJob(job);
//   co_await job;
class AsyncVoidJob final : public AsyncJob {
  RT_LOCAL_OBJECT(AsyncVoidJob, AsyncJob)
  AsyncVoidJob(Key key, rt::Action<> action, rt::CancelToken token = {});
};

// Runs jobs on a worker thread of its own, one at a time and in the order of their coming. Any thread may queue. By
// itself it runs them only when it is drained; the drivers that derive from it do so as time passes.
class AsyncIO : public rt::Object, public virtual rt::IDisposable {
  RT_LOCAL_OBJECT(AsyncIO, rt::IDisposable)
  // The job replaces an equal one that waits, unless another kind of operation was queued between the two. The callers
  // of both get its outcome, the newer one first.
  // After the queue's end it fails with an ObjectDisposedException.
  void QueueJob(rt::Ref<AsyncJob> job);
  bool GetHasJobsToRun() const;
  bool GetIsRunningAsyncJob() const;
  // Has the callers of finished jobs go on. Does nothing inside a job.
  void CompleteFinishedJobs();
  // Runs and completes all that is queued, and blocks meanwhile. Inside a job it runs the waiting ones as far as they
  // may run now, and leaves their completion for later.
  void ForceComplete();
  // The same in the midst of a frame: what lets saves pass goes on waiting, and none of the callers goes on yet.
  virtual void ForceRun();
  // Drains the queue for the last time.
  void Dispose() override;

 protected:
  ~AsyncIO() override;
  // Is called on the thread that queued, outside the lock.
  virtual void AfterQueueJob() {}
  // Runs one turn of a driver on the main thread: has waiting jobs run, and completes the finished ones.
  void Step();
  // Runs all waiting jobs on the calling thread, for a driver that never starts the worker.
  void RunJobs();
  // No job waits, runs or is yet to be completed.
  bool IsIdle() const;

 private:
  using Jobs = std::list<rt::Ref<AsyncJob>>;
  using Guard = std::unique_lock<std::mutex>;
  // These are called under the lock.
  rt::Ref<AsyncJob> TakeJob(Jobs::iterator place);
  // Some thread waits, and none of those that do is between two frames.
  bool IsMidFrame() const { return _midFrameThreads > 0 && _midFrameThreads == _waitingThreads; }
  void LetSavesPass();
  bool CanRunNextJob();
  void RunJobThreaded();
  void RunJobs(Guard& guard);

  void Drain(bool isMidFrame);
  void Work();

  mutable std::mutex _lock;
  std::condition_variable _changed;
  Jobs _jobsToRun;
  std::unordered_multimap<size_t, Jobs::iterator> _jobs;  // Holds the jobs that a new job may replace, by hash.
  std::deque<rt::Ref<AsyncJob>> _finishedJobs;
  int _waitingThreads = 0, _midFrameThreads = 0;  // The latter are among the former.
  int _runningLiveJobs = 0, _runningOtherJobs = 0;  // A job that drains the queue has others run inside it.
  std::optional<rt::OutsideWork> _busy;
  bool _isClosed = false;
  bool _isEnding = false;
  std::thread _worker;
};

}  // namespace Keelmoor
