#include "saving/keelmoor/AsyncIO.h"

#include <algorithm>

namespace Keelmoor {
namespace {

size_t HashOf(const AsyncJob::Key& key) {
  return std::hash<std::string>()(key.path) ^ std::hash<void*>()(key.subject.GetObject()) ^ key.extraHashCode;
}

rt::Delegate<rt::Box()> WithoutResult(rt::Action<> action) {
  if (action.IsNull()) throw rt::ArgumentNullException("action");
  return [action] {
    action();
    return rt::Box();
  };
}

}  // namespace

AsyncJob::AsyncJob(Key key, rt::Delegate<rt::Box()> valueGetter, rt::CancelToken token)
    : _key(std::move(key)), _hashCode(HashOf(_key)), _valueGetter(std::move(valueGetter)), _token(std::move(token)) {
  if (_valueGetter.IsNull()) throw rt::ArgumentNullException("valueGetter");
  if (_token.CanBeCancelled())
    _cancelReg = _token.Register([done = _done, token = _token] { done.TrySetCancelled(token); });
}

AsyncVoidJob::AsyncVoidJob(Key key, rt::Action<> action, rt::CancelToken token)
    : AsyncJob(std::move(key), WithoutResult(std::move(action)), std::move(token)) {}

void AsyncJob::RunJob() {
  // A cancelled job must not take the work of those it replaced with it.
  AsyncJob* wanted = _token.IsCancelled() ? nullptr : this;
  for (size_t i = _joinedJobs.size(); !wanted && i-- > 0;) {
    if (!_joinedJobs[i]->_token.IsCancelled()) wanted = _joinedJobs[i].Get();
  }
  try {
    if (!wanted) throw rt::OperationCanceledException(_token);
    _result = wanted->_valueGetter();
  } catch (...) {
    _error = std::current_exception();
  }
}

void AsyncJob::SetComplete() {
  auto complete = [this](AsyncJob& job) {
    job._cancelReg.Unregister();
    // The token may be in the midst of its callbacks, with the job's own still to come.
    if (job._token.IsCancelled()) job._done.TrySetCancelled(job._token);
    _error ? job._done.TrySetError(_error) : job._done.TrySetResult(_result);
  };
  complete(*this);
  for (size_t i = _joinedJobs.size(); i-- > 0;) complete(*_joinedJobs[i]);
}

AsyncIO::~AsyncIO() {
  if (!_worker.joinable()) return;
  {
    Guard guard(_lock);
    _isEnding = true;
  }
  _changed.notify_all();
  _worker.join();
}

void AsyncIO::QueueJob(rt::Ref<AsyncJob> job) {
  const AsyncJob::Key& key = job->_key;
  Guard guard(_lock);
  if (_isClosed) {
    guard.unlock();
    job->_error = std::make_exception_ptr(rt::ObjectDisposedException("The save queue has ended."));
    return job->SetComplete();
  }
  if (!_jobs.empty() && _jobsToRun.back()->_key.operation != key.operation) _jobs = {};
  auto [first, last] = _jobs.equal_range(job->_hashCode);
  auto equal = std::find_if(first, last, [&](const auto& entry) { return (*entry.second)->_key == key; });
  if (equal != last) {
    rt::Ref<AsyncJob> older = TakeJob(equal->second);
    job->_joinedJobs = std::exchange(older->_joinedJobs, {});
    job->_joinedJobs.push_back(std::move(older));
  }
  auto place = _jobsToRun.insert(_jobsToRun.end(), std::move(job));
  if (!key.operation.empty()) _jobs.emplace((*place)->_hashCode, place);
  guard.unlock();
  AfterQueueJob();
}

rt::Ref<AsyncJob> AsyncIO::TakeJob(Jobs::iterator place) {
  rt::Ref<AsyncJob> job = std::move(*place);
  auto [first, last] = _jobs.equal_range(job->_hashCode);
  auto entry = std::find_if(first, last, [&](const auto& other) { return other.second == place; });
  if (entry != last) _jobs.erase(entry);
  _jobsToRun.erase(place);
  return job;
}

bool AsyncIO::GetHasJobsToRun() const {
  Guard guard(_lock);
  return !_jobsToRun.empty();
}

bool AsyncIO::GetIsRunningAsyncJob() const {
  Guard guard(_lock);
  return _busy.has_value();
}

bool AsyncIO::IsIdle() const {
  Guard guard(_lock);
  return !_busy && _jobsToRun.empty() && _finishedJobs.empty();
}

void AsyncIO::LetSavesPass() {
  auto passes = [this](const rt::Ref<AsyncJob>& job) {
    return job->usesLiveState || (IsMidFrame() && !job->letsSavesPass);
  };
  if (_jobsToRun.empty() || !_jobsToRun.front()->letsSavesPass || std::ranges::none_of(_jobsToRun, passes)) return;
  while (_jobsToRun.front()->letsSavesPass)
    _jobsToRun.splice(_jobsToRun.end(), _jobsToRun, _jobsToRun.begin());
}

bool AsyncIO::CanRunNextJob() {
  LetSavesPass();
  if (_jobsToRun.empty() || (IsMidFrame() && _jobsToRun.front()->letsSavesPass)) return false;
  return _waitingThreads > 0 || !_jobsToRun.front()->usesLiveState;
}

void AsyncIO::RunJobThreaded() {
  if (_busy || _jobsToRun.empty()) return;
  if (!_worker.joinable()) _worker = std::thread([this] { Work(); });
  _busy.emplace();
  _changed.notify_all();
}

void AsyncIO::Work() {
  Guard guard(_lock);
  while (true) {
    _changed.wait(guard, [this] { return _busy || _isEnding; });
    if (!_busy) return;
    RunJobs(guard);
    _busy.reset();
    _changed.notify_all();
  }
}

void AsyncIO::RunJobs(Guard& guard) {
  while (CanRunNextJob()) {
    rt::Ref<AsyncJob> job = TakeJob(_jobsToRun.begin());
    int& running = job->usesLiveState ? _runningLiveJobs : _runningOtherJobs;
    ++running;
    if (_runningLiveJobs == 0) _changed.notify_all();
    guard.unlock();
    job->RunJob();
    guard.lock();
    --running;
    _finishedJobs.push_back(std::move(job));
  }
}

void AsyncIO::RunJobs() {
  Guard guard(_lock);
  ++_waitingThreads;
  RunJobs(guard);
  --_waitingThreads;
}

void AsyncIO::CompleteFinishedJobs() {
  rt::Ref self(this);
  while (true) {
    Guard guard(_lock);
    if (_finishedJobs.empty() || _worker.get_id() == std::this_thread::get_id()) return;
    rt::Ref<AsyncJob> job = std::move(_finishedJobs.front());
    _finishedJobs.pop_front();
    guard.unlock();
    job->SetComplete();
  }
}

void AsyncIO::ForceComplete() {
  ForceRun();
  Drain(false);
  CompleteFinishedJobs();
}

void AsyncIO::Dispose() {
  rt::Ref self(this);
  ForceComplete();
  Guard guard(_lock);
  _isClosed = true;
  guard.unlock();
  // Whoever went on after that may have saved once more.
  ForceComplete();
}

void AsyncIO::ForceRun() { Drain(true); }

void AsyncIO::Drain(bool isMidFrame) {
  Guard guard(_lock);
  if (_worker.get_id() == std::this_thread::get_id()) return RunJobs(guard);
  ++_waitingThreads;
  _midFrameThreads += isMidFrame;
  RunJobThreaded();
  _changed.wait(guard, [this] { return !_busy; });
  --_waitingThreads;
  _midFrameThreads -= isMidFrame;
}

void AsyncIO::Step() {
  Guard guard(_lock);
  LetSavesPass();
  bool holdsStill = !_busy && !_jobsToRun.empty() && _jobsToRun.front()->usesLiveState;
  RunJobThreaded();
  if (holdsStill) {
    ++_waitingThreads;
    _changed.wait(guard, [this] { return !_busy || (_runningLiveJobs == 0 && _runningOtherJobs > 0); });
    --_waitingThreads;
  }
  guard.unlock();
  CompleteFinishedJobs();
}

}  // namespace Keelmoor
