/*
 * Ends tasks and sees to the coroutines that wait for them. An end stores the error, then the
 * status, and then takes the waiters if this is the main thread, or posts a wake to it, so the
 * list of waiters needs no lock. When nobody can end a task any more, the frames that wait for it
 * are destroyed.
 */
#include "engine/tasks/TaskState.h"

#include "engine/core/Event.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/ModuleFrames.h"
#include "engine/tasks/Task.h"
#include "engine/tasks/Threads.h"

namespace rt {
namespace {

struct Unobserved {
  Event<const std::exception_ptr&> handlers;
  bool cancellations = false;
};
Unobserved& Instance() {
  static Unobserved* unobserved = new Unobserved;
  return *unobserved;
}

}  // namespace

void UnobservedError::AddHandler(Handler handler) { Instance().handlers.Add(std::move(handler)); }
void UnobservedError::RemoveHandler(const Handler& handler) { Instance().handlers.Remove(handler); }
void UnobservedError::SetIncludesCancellations(bool on) { Instance().cancellations = on; }

void UnobservedError::Report(std::exception_ptr error) {
  if (!IsMainThread()) return PostToMainThread([error] { Report(error); });
  if (!Instance().cancellations && IsError<OperationCanceledException>(error)) return;
  if (Instance().handlers.IsEmpty())
    LogException(error);
  else
    Instance().handlers.Raise(error);
}

Task<> AsTask(const Box& box) { return Task<>(Cast<detail::TaskState>(box.GetObject())); }

namespace detail {

TaskState::~TaskState() {
  if (_error && !_observed) UnobservedError::Report(std::move(_error));
}

void TaskState::Check() {
  switch (GetStatus()) {
    case TaskStatus::Done:
      return;
    case TaskStatus::Pending:
      throw InvalidOperationException("the task has not ended yet");
    default:
      Observe();
      std::rethrow_exception(_error);
  }
}

std::exception_ptr TaskState::GetError() {
  if (!IsCompleted()) return nullptr;
  Observe();
  return _error;
}

void TaskState::Forget() {
  _forgotten = true;
  if (IsCompleted() && _error && !_observed.exchange(true)) UnobservedError::Report(_error);
}

void TaskState::AddWaiter(Waiter& waiter) {
  if (!IsMainThread()) {
    // The list belongs to the main thread. The waiter lies in the suspended frame, so the
    // reference lasts until then. If the task has ended meanwhile, its wake may be over, so the
    // waiter is resumed directly.
    PostToMainThread([self = Ref(this), &waiter] {
      if (self->IsCompleted())
        ReleaseToResume(waiter).resume();
      else
        self->AddWaiter(waiter);
    });
    return;
  }
  waiter.JoinBefore(_waiters);
  // Nobody can end it. The frame is still inside its await_suspend, so its destruction is posted.
  if (_producers == 0 && !_claimed) PostToMainThread({Ref(this), &TaskState::DropWaiters});
}

TaskStatus TaskState::StatusOf(const std::exception_ptr& error) {
  if (!error) return TaskStatus::Done;
  return IsError<OperationCanceledException>(error) ? TaskStatus::Cancelled : TaskStatus::Faulted;
}

void TaskState::Store(TaskStatus status, std::exception_ptr error) {
  _error = std::move(error);
  // Released after the error and the result are in place, so that a thread which sees the end sees
  // them too.
  _status.store(status, std::memory_order_release);
  _status.notify_all();
  if (_error && _forgotten && !_observed.exchange(true)) UnobservedError::Report(_error);
}

void TaskState::Settle(TaskStatus status, std::exception_ptr error, Link& ready) {
  Store(status, std::move(error));
  if (IsMainThread())
    ready.TakeAll(_waiters);
  else
    PostWake(Ref(this));
}

void TaskState::Publish(TaskStatus status, std::exception_ptr error) {
  Link ready;
  Settle(status, std::move(error), ready);
  ResumeAll(ready);
}

void TaskState::PublishLater(TaskStatus status, std::exception_ptr error) {
  Link ready;
  Settle(status, std::move(error), ready);
  // Empty when nobody waits, or off the main thread, where Settle has posted the wake already.
  if (ready.IsAlone()) return;
  _waiters.TakeAll(ready);
  PostWake(Ref(this));
}

void TaskState::Wake(Ref<TaskState> task) {
  Link ready;
  ready.TakeAll(task->_waiters);
  task = nullptr;
  ResumeAll(ready);
}

void TaskState::ResumeAll(Link& ready) {
  while (!ready.IsAlone()) ReleaseToResume(*static_cast<Waiter*>(ready.GetNext())).resume();
}

void TaskState::RemoveProducer() {
  // fetch_sub gives the count before: of two producers the first sees 2 and leaves, the second
  // sees 1 and drops the waiters. After a claim the count no longer matters.
  if (_claimed || _producers.fetch_sub(1, std::memory_order_acq_rel) != 1) return;
  if (IsMainThread())
    DropWaiters();
  else
    PostToMainThread({Ref(this), &TaskState::DropWaiters});
}

void TaskState::DropWaiters() {
  if (_waiters.IsAlone()) return;
  Ref<TaskState> self(this);
  Link dropped;
  // A destroyed coroutine frame gives up its own producer, so those who wait for that task are
  // dropped in turn.
  dropped.TakeAll(_waiters);
  while (!dropped.IsAlone()) static_cast<Waiter*>(dropped.GetNext())->Release().destroy();
}

TaskPromiseBase::TaskPromiseBase(Ref<TaskState> state, Object* self)
    : moduleFrame(TrackFrame(std::coroutine_handle<TaskPromiseBase>::from_promise(*this).address(), state.Get())),
      _producer(std::move(state)),
      _self(self) {}

std::coroutine_handle<> TaskPromiseBase::Finish(std::coroutine_handle<> frame) noexcept {
  // Taken out of the promise, which dies with the frame.
  TaskProducer producer = std::move(_producer);
  std::exception_ptr error = std::move(_error);
  frame.destroy();
  Link ready;
  producer->ClaimFirst();
  const TaskStatus status = TaskState::StatusOf(error);
  producer->Settle(status, std::move(error), ready);
  // Without this reference the last waiter may find the result unshared and move it out in place
  // of a copy.
  producer = {};
  // The last one goes on in place of this frame, so that long chains of tasks need no stack.
  while (!ready.IsAlone()) {
    // Of three waiters two are resumed here and the third is returned.
    std::coroutine_handle<> next = ReleaseToResume(*static_cast<Waiter*>(ready.GetNext()));
    if (ready.IsAlone()) return next;
    next.resume();
  }
  return std::noop_coroutine();
}

}  // namespace detail
}  // namespace rt
