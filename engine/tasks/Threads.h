#pragma once
#include <type_traits>

#include "engine/core/Delegate.h"
#include "engine/tasks/TaskSource.h"

namespace rt {

// The thread on which the program started, runs its frames and lets tasks go on.
bool IsMainThread();
// Calls the action on the main thread at the next turn of its loop, in the order of posting. From any thread.
void PostToMainThread(Action<> action);

// While one lives, something outside the main thread is at work and will post to it. Loops that move their own clock,
// as those of tests, then wait for it in place of running empty frames.
class OutsideWork {
 public:
  OutsideWork();
  OutsideWork(const OutsideWork&) : OutsideWork() {}
  ~OutsideWork();
  static int GetCount();
};

namespace detail {

// Work for a pool thread.
class WorkerJob : public Object {
  RT_LOCAL_OBJECT(WorkerJob)
  // Gives the task that it ended, if any. The job then goes to the main thread, so that what it holds dies there.
  virtual Ref<TaskState> Run() = 0;
};
void PostToWorker(Ref<WorkerJob> job);

template <class F, class R>
class WorkerCall : public WorkerJob {
  RT_LOCAL_OBJECT(WorkerCall, WorkerJob)
  WorkerCall(F work, CancelToken token) : _work(std::move(work)), _token(std::move(token)) {}
  Task<R> GetTask() const { return Task<R>(_state); }
  Ref<TaskState> Run() override {
    _state->Claim();
    try {
      _token.ThrowIfCancelled();
      if constexpr (std::is_void_v<R>)
        _work();
      else
        _state->value.emplace(_work());
      _state->Store(TaskStatus::Done);
    } catch (...) {
      _state->Store(TaskState::StatusOf(std::current_exception()), std::current_exception());
    }
    return _state;
  }

 private:
  F _work;
  CancelToken _token;
  OutsideWork _outsideWork;
  Ref<typename TaskStateOf<R>::type> _state = New<typename TaskStateOf<R>::type>();
  TaskProducer _producer{_state};
};

// The main thread's inbox.
void PostWake(Ref<TaskState> task);
void RunPosted();
// Sleeps until something is posted or no outside work is left; false when the time ran out first.
bool WaitForPost(double seconds);

}  // namespace detail

// Runs a function on a pool thread. `co_await` gives its result, back on the main thread. When the token is cancelled
// before the function begins, it is not called.
template <class F>
auto RunOnWorker(F work, CancelToken token = {}) -> Task<std::decay_t<std::invoke_result_t<F&>>> {
  using R = std::decay_t<std::invoke_result_t<F&>>;
  auto call = New<detail::WorkerCall<F, R>>(std::move(work), std::move(token));
  Task<R> task = call->GetTask();
  detail::PostToWorker(std::move(call));
  return task;
}

}  // namespace rt
