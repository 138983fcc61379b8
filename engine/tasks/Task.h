#pragma once
#include <span>
#include <string_view>

#include "engine/core/Box.h"
#include "engine/core/Exception.h"
#include "engine/tasks/TaskState.h"

namespace rt {

// Work that goes on while others run. Written as a coroutine:
//
//   Task<int> Loader::LoadAsync(std::string path, CancelToken token) {
//     co_await Delay(0.2, Clock::Unscaled, token);
//     co_return co_await RunOnWorker([path] { return Measure(path); });
//   }
//   LoadAsync("abc", source->GetToken()).Forget();
//
// It starts at once and runs to its first real wait; any number may await it, and all go on on the main thread. The
// object of a member coroutine is kept alive. Parameters are values: the coroutine outlives its caller's variables.
// The caller awaits a task, keeps it, or calls Forget().
template <class T = void>
class [[nodiscard]] Task {
  using State = typename detail::TaskStateOf<T>::type;

 public:
  // Absent until one is assigned.
  Task() = default;
  Task(std::nullptr_t) {}
  explicit Task(Ref<State> state) : _state(std::move(state)) {}
  // Every task is also one without a result.
  template <class U>
    requires(std::is_void_v<T> && !std::is_void_v<U>)
  Task(const Task<U>& other) : _state(other.GetState()) {}

  explicit operator bool() const { return !_state.IsNull(); }
  bool operator==(const Task&) const = default;

  TaskStatus GetStatus() const { return _state->GetStatus(); }
  // It has ended in any way.
  bool IsCompleted() const { return _state->IsCompleted(); }
  // Throws the error it ended with, and InvalidOperationException while it is pending.
  T GetResult() const {
    _state->Check();
    if constexpr (!std::is_void_v<T>) return *_state->value;
  }
  // What a faulted or cancelled task ended with, null for others.
  std::exception_ptr GetError() const { return _state->GetError(); }
  // Blocks this thread until the task has ended. On the main thread that is for work on other threads alone: whatever
  // has to go on here never would.
  void Wait() const { _state->Wait(); }
  // Nobody is going to await it: its error is reported as soon as it fails.
  void Forget() const { _state->Forget(); }

  static Task FromError(std::exception_ptr error) {
    Ref<State> state = New<State>();
    state->Claim();
    state->Publish(detail::TaskState::StatusOf(error), error);
    return Task(std::move(state));
  }
  template <class U = T>
    requires(!std::is_void_v<T>)
  static Task FromResult(U value) {
    Ref<State> state = New<State>();
    state->Claim();
    state->value.emplace(std::move(value));
    state->Publish(TaskStatus::Done);
    return Task(std::move(state));
  }
  static Task Completed()
    requires(std::is_void_v<T>)
  {
    Ref<State> state = New<State>();
    state->Claim();
    state->Publish(TaskStatus::Done);
    return Task(std::move(state));
  }

  // Waits for the end, however the task ends.
  class EndAwaiter {
   public:
    explicit EndAwaiter(Ref<State> state) : _state(std::move(state)) {}
    bool await_ready() const { return _state->IsCompleted(); }
    template <class P>
    void await_suspend(std::coroutine_handle<P> frame) {
      _waiter.Suspend(frame);
      _state->AddWaiter(_waiter);
    }
    void await_resume() {}

   protected:
    Ref<State> _state;
    detail::Waiter _waiter;
  };
  class Awaiter : public EndAwaiter {
   public:
    using EndAwaiter::EndAwaiter;
    T await_resume() {
      State& state = *this->_state;
      state.Check();
      if constexpr (!std::is_void_v<T>) {
        // Whoever is the last to see a result takes it.
        if constexpr (std::is_copy_constructible_v<T>) {
          if (state.IsShared()) return *state.value;
        }
        return std::move(*state.value);
      }
    }
  };

  Awaiter operator co_await() const& { return Awaiter(_state); }
  Awaiter operator co_await() && { return Awaiter(std::move(_state)); }
  // `co_await task.End();` never throws.
  EndAwaiter End() const { return EndAwaiter(_state); }

  const Ref<State>& GetState() const { return _state; }
  // Boxes handle it as a reference.
  Object* GetObject() const { return _state.GetObject(); }
  bool IsNull() const { return _state.IsNull(); }

 private:
  Ref<State> _state;
};

// Objects that have a GetTask() can be awaited themselves: `co_await operation;`
template <class T>
  requires requires(T& object) { object.GetTask().GetState(); }
auto operator co_await(const Ref<T>& object) {
  return object->GetTask().operator co_await();
}

// The task in a box, whatever its result; absent when the box holds something else.
Task<> AsTask(const Box& box);

template <class T>
struct TypeResolver<Task<T>> {
  static const Type& Get() {
    // In boxes a task is a reference to its shared state.
    using State = typename detail::TaskStateOf<T>::type;
    static const Type type(detail::MakeHolderInit<Task<T>, State>(Kind::Ref, "Task"));
    return type;
  }
};

namespace detail {

template <class T>
inline constexpr bool isView = false;
template <>
inline constexpr bool isView<std::string_view> = true;
template <class T, size_t N>
inline constexpr bool isView<std::span<T, N>> = true;

template <class T>
concept ObjectLike = requires(std::remove_cvref_t<T>& value) { value.AsObject(); };
// A lambda inside its own body, where nobody can tell yet whether it captures anything.
template <class T>
concept Unfinished = !requires { sizeof(T); };
// The object of a member coroutine, which is kept alive, or one without state.
template <class T>
inline constexpr bool isSafeSelf = ObjectLike<T> || std::is_empty_v<std::remove_cvref_t<T>>;
template <Unfinished T>
inline constexpr bool isSafeSelf<T&> = true;

template <class... A>
inline constexpr bool areSafeParameters = true;
template <class First, class... Rest>
inline constexpr bool areSafeParameters<First, Rest...> =
    (std::is_reference_v<First> ? isSafeSelf<First> : !isView<First>) &&
    ((!std::is_reference_v<Rest> && !isView<std::remove_cv_t<Rest>>) && ...);

class TaskPromiseBase {
 public:
  std::suspend_never initial_suspend() noexcept { return {}; }
  struct FinalAwaiter {
    bool await_ready() noexcept { return false; }
    template <class P>
    std::coroutine_handle<> await_suspend(std::coroutine_handle<P> frame) noexcept {
      return frame.promise().Finish(frame);
    }
    void await_resume() noexcept {}
  };
  FinalAwaiter final_suspend() noexcept { return {}; }
  void unhandled_exception() noexcept { _error = std::current_exception(); }

  ModuleFrame* moduleFrame = nullptr;

 protected:
  TaskPromiseBase(Ref<TaskState> state, Object* self);
  ~TaskPromiseBase() {
    if (moduleFrame) [[unlikely]]
      UntrackFrame(moduleFrame);
  }
  TaskState* GetState() const { return _producer.Get(); }

 private:
  // Ends the task, destroys the frame and gives the coroutine to go on with. Not inline: where the compiler sees that
  // a frame is destroyed, it may put it on the caller's stack.
  std::coroutine_handle<> Finish(std::coroutine_handle<> frame) noexcept;

  TaskProducer _producer;
  Ref<Object> _self;
  std::exception_ptr _error;
};

template <class First>
Object* SelfOf(First& first) {
  if constexpr (ObjectLike<First>)
    return ObjectOf(&first);
  else
    return nullptr;
}

template <class T>
class TaskPromiseOf : public TaskPromiseBase {
 public:
  TaskPromiseOf() : TaskPromiseBase(New<State>(), nullptr) {}
  // Gets the coroutine's parameters, its object first.
  template <class First, class... Rest>
  explicit TaskPromiseOf(First& first, Rest&...) : TaskPromiseBase(New<State>(), SelfOf(first)) {}
  Task<T> get_return_object() { return Task<T>(Ref<State>(static_cast<State*>(GetState()))); }

 protected:
  using State = typename TaskStateOf<T>::type;
};

template <class T>
class TaskPromise : public TaskPromiseOf<T> {
 public:
  using TaskPromiseOf<T>::TaskPromiseOf;
  template <class U = T>
    requires std::is_convertible_v<U&&, T>
  void return_value(U&& value) {
    static_cast<typename TaskStateOf<T>::type*>(this->GetState())->value.emplace(std::forward<U>(value));
  }
};
template <>
class TaskPromise<void> : public TaskPromiseOf<void> {
 public:
  using TaskPromiseOf<void>::TaskPromiseOf;
  void return_void() {}
};

// The promise of a lambda. Its own functions are compiled when the lambda is finished.
template <class Promise, class Lambda>
class LambdaPromise : public Promise {
 public:
  using Promise::Promise;
  ~LambdaPromise() { static_assert(std::is_empty_v<Lambda>, "give this lambda parameters instead of captures"); }
};
template <class Promise, class... A>
struct PromiseFor {
  using type = Promise;
};
template <class Promise, Unfinished Lambda, class... Rest>
struct PromiseFor<Promise, Lambda&, Rest...> {
  using type = LambdaPromise<Promise, Lambda>;
};

}  // namespace detail
}  // namespace rt

template <class T, class... A>
struct std::coroutine_traits<rt::Task<T>, A...> {
  static_assert(rt::detail::areSafeParameters<A...>,
                "a task outlives its caller's variables: take values instead of references and views, and make member "
                "coroutines in objects alone");
  using promise_type = typename rt::detail::PromiseFor<rt::detail::TaskPromise<T>, A...>::type;
};
