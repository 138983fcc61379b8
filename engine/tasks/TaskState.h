#pragma once
#include <atomic>
#include <exception>
#include <optional>

#include "engine/core/Delegate.h"
#include "engine/core/Enum.h"
#include "engine/tasks/Waiter.h"

namespace rt {

enum class TaskStatus { Pending, Done, Faulted, Cancelled };
RT_ENUM(TaskStatus, Pending, Done, Faulted, Cancelled)

namespace detail {

// What every copy of a Task shares: how it ended, and who waits for it. Any thread may end it; those who wait go on on
// the main thread, in the order in which they came.
class TaskState : public Object {
  RT_LOCAL_OBJECT(TaskState)
  ~TaskState() override;
  using Object::IsShared;

  TaskStatus GetStatus() const { return _status.load(std::memory_order_acquire); }
  bool IsCompleted() const { return GetStatus() != TaskStatus::Pending; }
  // Throws what it ended with; InvalidOperationException while it is pending.
  void Check();
  std::exception_ptr GetError();
  void Forget();
  // Blocks the thread until it has ended.
  void Wait() { _status.wait(TaskStatus::Pending, std::memory_order_acquire); }
  // Its error counts as seen.
  void Observe() { _observed.store(true, std::memory_order_relaxed); }

  void AddWaiter(Waiter& waiter);

  // Ending has two steps, since a result is stored between them. Claim() is true for the first caller alone.
  void ClaimFirst() { _claimed.store(true, std::memory_order_relaxed); }
  bool Claim() { return !_claimed.exchange(true, std::memory_order_acq_rel); }
  void Publish(TaskStatus status, std::exception_ptr error = nullptr);
  // The same without letting go on who waits.
  void Store(TaskStatus status, std::exception_ptr error = nullptr);
  // The same, but those who wait go on at the next turn of the main loop.
  void PublishLater(TaskStatus status, std::exception_ptr error = nullptr);
  // Lets all go on who wait. The reference is given up first: they may be the last ones to need the task.
  static void Wake(Ref<TaskState> task);

  // These count the producers, who can still end the task. When the last producer goes without having ended it, no
  // waiter can ever go on, and the waiters' frames are destroyed.
  // The first one comes before anybody else knows the task.
  void AddFirstProducer() { _producers.store(1, std::memory_order_relaxed); }
  void AddProducer() { _producers.fetch_add(1, std::memory_order_relaxed); }
  void RemoveProducer();

  static TaskStatus StatusOf(const std::exception_ptr& error);

 private:
  friend class TaskPromiseBase;
  // Gives those who wait, or nobody when the main thread has to be asked first.
  void Settle(TaskStatus status, std::exception_ptr error, Link& ready);
  static void ResumeAll(Link& ready);
  void DropWaiters();

  std::atomic<TaskStatus> _status{TaskStatus::Pending};
  std::atomic<bool> _claimed{false};
  std::atomic<bool> _observed{false};
  std::atomic<bool> _forgotten{false};
  std::atomic<int> _producers{0};
  std::exception_ptr _error;
  Link _waiters;  // main thread only
};

template <class T>
class TaskResult : public TaskState {
  RT_LOCAL_OBJECT(TaskResult, TaskState)
  std::optional<T> value;
};
template <class T>
struct TaskStateOf {
  using type = TaskResult<T>;
};
template <>
struct TaskStateOf<void> {
  using type = TaskState;
};

// One share in the right to end a task.
class TaskProducer {
 public:
  TaskProducer() = default;
  // The first one of a new task.
  explicit TaskProducer(Ref<TaskState> state) : _state(std::move(state)) { _state->AddFirstProducer(); }
  // One more.
  static TaskProducer Join(TaskState* state) {
    TaskProducer producer;
    producer._state = state;
    state->AddProducer();
    return producer;
  }
  TaskProducer(const TaskProducer& other) : _state(other._state) {
    if (!_state.IsNull()) _state->AddProducer();
  }
  TaskProducer(TaskProducer&&) = default;
  TaskProducer& operator=(TaskProducer other) noexcept {
    std::swap(_state, other._state);
    return *this;
  }
  ~TaskProducer() {
    if (!_state.IsNull()) _state->RemoveProducer();
  }
  TaskState* Get() const { return _state.Get(); }
  TaskState* operator->() const { return _state.operator->(); }
  const Ref<TaskState>& GetState() const { return _state; }

 private:
  Ref<TaskState> _state;
};

}  // namespace detail

// Where the error of a task ends up that nobody awaited: with the handlers, in the engine's log when there are none.
// They are called on the main thread.
class UnobservedError {
 public:
  using Handler = Action<const std::exception_ptr&>;
  static void AddHandler(Handler handler);
  static void RemoveHandler(const Handler& handler);
  // Cancellations are dropped unless this is on.
  static void SetIncludesCancellations(bool on);

 private:
  friend class detail::TaskState;
  static void Report(std::exception_ptr error);
};

}  // namespace rt
