#pragma once
#include <deque>
#include <future>
#include <mutex>

#include "engine/tasks/TaskSource.h"

namespace Keelmoor {

// One piece of work for a save queue. Its task ends when the queue completes it, or at once when it is cancelled.
class AsyncJob : public rt::Object {
  RT_LOCAL_OBJECT(AsyncJob)
  // Jobs with equal keys are the same work. One without an operation is like no other.
  struct Key {
    std::string operation;
    std::string path;
    rt::Box subject;
    bool operator==(const Key&) const = default;
  };
  AsyncJob(Key key, rt::Delegate<rt::Box()> work, rt::CancelToken token = {});
  rt::Task<rt::Box> GetTask() const { return _done.GetTask(); }

  // The work touches what the main thread changes, so it runs only while that thread waits for it.
  bool usesLiveState = true;

 private:
  friend class AsyncIO;
  void RunJob();
  void SetComplete();

  Key _key;
  rt::Delegate<rt::Box()> _work;
  rt::CancelToken _token;
  rt::CancelRegistration _cancelReg;
  std::vector<rt::Ref<AsyncJob>> _joinedJobs;  // The jobs that this one replaced, the oldest first.
  rt::Box _result;
  std::exception_ptr _error;
  rt::TaskSource<rt::Box> _done;
};

// Runs jobs on a worker, one at a time and in the order of their coming. Any thread may queue.
class AsyncIO : public rt::Object {
  RT_LOCAL_OBJECT(AsyncIO)
  // The job replaces an equal one that waits, unless another kind of operation was queued between the two.
  void QueueJob(rt::Ref<AsyncJob> job);
  bool GetHasJobsToRun() const;
  void CompleteFinishedJobs();
  // Runs and completes all that is queued. Inside a job it runs the waiting ones and leaves their completion for later.
  virtual void ForceComplete();
  virtual void Dispose() { ForceComplete(); }

 protected:
  ~AsyncIO() override;
  virtual void AfterQueueJob() {}
  // One turn of a driver on the main thread: has waiting jobs run, and completes the finished ones.
  void Step();

 private:
  void RunJobs(bool isStateHeld);
  rt::Ref<AsyncJob> TakeJob(bool isStateHeld);
  void RunAndWait();

  mutable std::mutex _lock;
  std::deque<rt::Ref<AsyncJob>> _jobsToRun, _finishedJobs;
  std::mutex _workerLock;
  std::future<void> _threadedTask;
};

}  // namespace Keelmoor
