#include "saving/keelmoor/AsyncIO.h"

#include <algorithm>

namespace Keelmoor {
namespace {
thread_local const AsyncIO* servedQueue = nullptr;
}

AsyncJob::AsyncJob(Key key, rt::Delegate<rt::Box()> work, rt::CancelToken token)
    : _key(std::move(key)), _work(std::move(work)), _token(std::move(token)) {
  if (!_work) throw rt::ArgumentNullException("action");
  _cancelReg = _token.Register([done = _done] { done.TrySetCancelled(); });
}

void AsyncJob::RunJob() {
  // A cancelled job must not take the work of those it replaced with it.
  AsyncJob* wanted = _token.IsCancelled() ? nullptr : this;
  for (size_t i = _joinedJobs.size(); !wanted && i-- > 0;) {
    if (!_joinedJobs[i]->_token.IsCancelled()) wanted = _joinedJobs[i].Get();
  }
  try {
    if (!wanted) throw rt::OperationCanceledException(_token);
    _result = wanted->_work();
  } catch (...) {
    _error = std::current_exception();
  }
}

void AsyncJob::SetComplete() {
  auto complete = [this](AsyncJob& job) {
    job._cancelReg.Unregister();
    _error ? job._done.TrySetError(_error) : job._done.TrySetResult(_result);
  };
  complete(*this);
  for (size_t i = _joinedJobs.size(); i-- > 0;) complete(*_joinedJobs[i]);
}

AsyncIO::~AsyncIO() {
  if (_threadedTask.valid()) _threadedTask.wait();
}

void AsyncIO::QueueJob(rt::Ref<AsyncJob> job) {
  {
    std::lock_guard guard(_lock);
    const AsyncJob::Key& key = job->_key;
    auto older = std::find_if(_jobsToRun.rbegin(), _jobsToRun.rend(), [&](const auto& other) {
      return key.operation.empty() || other->_key.operation != key.operation || other->_key == key;
    });
    if (older != _jobsToRun.rend() && !key.operation.empty() && (*older)->_key == key) {
      job->_joinedJobs = std::exchange((*older)->_joinedJobs, {});
      job->_joinedJobs.push_back(*older);
      _jobsToRun.erase(std::next(older).base());
    }
    _jobsToRun.push_back(std::move(job));
  }
  AfterQueueJob();
}

bool AsyncIO::GetHasJobsToRun() const {
  std::lock_guard guard(_lock);
  return !_jobsToRun.empty();
}

rt::Ref<AsyncJob> AsyncIO::TakeJob(bool isStateHeld) {
  std::lock_guard guard(_lock);
  if (_jobsToRun.empty() || (_jobsToRun.front()->usesLiveState && !isStateHeld)) return nullptr;
  rt::Ref<AsyncJob> job = std::move(_jobsToRun.front());
  _jobsToRun.pop_front();
  return job;
}

void AsyncIO::RunJobs(bool isStateHeld) {
  servedQueue = this;
  while (rt::Ref<AsyncJob> job = TakeJob(isStateHeld)) {
    job->RunJob();
    std::lock_guard guard(_lock);
    _finishedJobs.push_back(std::move(job));
  }
}

void AsyncIO::CompleteFinishedJobs() {
  rt::Ref self(this);
  for (;;) {
    std::unique_lock guard(_lock);
    if (_finishedJobs.empty()) return;
    rt::Ref<AsyncJob> job = std::move(_finishedJobs.front());
    _finishedJobs.pop_front();
    guard.unlock();
    job->SetComplete();
  }
}

void AsyncIO::RunAndWait() {
  if (_threadedTask.valid()) _threadedTask.get();
  if (GetHasJobsToRun()) std::async(std::launch::async, [this] { RunJobs(true); }).get();
}

void AsyncIO::ForceComplete() {
  if (servedQueue == this) return RunJobs(true);
  {
    std::lock_guard guard(_workerLock);
    RunAndWait();
  }
  CompleteFinishedJobs();
}

void AsyncIO::Step() {
  std::unique_lock worker(_workerLock);
  if (!_threadedTask.valid() || _threadedTask.wait_for(std::chrono::seconds(0)) == std::future_status::ready) {
    std::unique_lock guard(_lock);
    bool waits = !_jobsToRun.empty();
    bool usesLiveState = waits && _jobsToRun.front()->usesLiveState;
    guard.unlock();
    if (usesLiveState)
      RunAndWait();
    else if (waits)
      _threadedTask = std::async(std::launch::async, [this] { RunJobs(false); });
  }
  worker.unlock();
  CompleteFinishedJobs();
}

}  // namespace Keelmoor
