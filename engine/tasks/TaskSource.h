#pragma once
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"

namespace rt {

// How those who wait for a completion go on.
enum class Continuations { AtOnce, NextTurn };

// A completion that code ends by hand. Copies share it; the first outcome wins, from whatever thread it comes. On the
// main thread those who wait go on inside the call, unless the source was made with Continuations::NextTurn.
//
//   TaskSource<bool> answer;  ...  bool yes = co_await answer.GetTask();  ...  answer.TrySetResult(true);
template <class T = void>
class TaskSource {
  using State = typename detail::TaskStateOf<T>::type;

 public:
  explicit TaskSource(Continuations continuations = Continuations::AtOnce)
      : _producer(New<State>()), _continuations(continuations) {}
  // Absent, as a field before its first use.
  TaskSource(std::nullptr_t) {}
  explicit operator bool() const { return _producer.Get(); }

  Task<T> GetTask() const { return Task<T>(Ref<State>(static_cast<State*>(_producer.Get()))); }

  // These tell whether they ended the task.
  template <class U = T>
    requires(!std::is_void_v<T>)
  bool TrySetResult(U value) const {
    if (!_producer->Claim()) return false;
    static_cast<State*>(_producer.Get())->value.emplace(std::move(value));
    return Publish(TaskStatus::Done);
  }
  bool TrySetResult() const
    requires(std::is_void_v<T>)
  {
    return _producer->Claim() && Publish(TaskStatus::Done);
  }
  bool TrySetError(std::exception_ptr error) const {
    return _producer->Claim() && Publish(detail::TaskState::StatusOf(error), error);
  }
  template <class E>
    requires std::derived_from<E, std::exception>
  bool TrySetError(E error) const {
    return TrySetError(std::make_exception_ptr(std::move(error)));
  }
  bool TrySetCancelled(const CancelToken& token = {}) const { return TrySetError(OperationCanceledException(token)); }

  // These throw InvalidOperationException when it has ended before.
  template <class U = T>
    requires(!std::is_void_v<T>)
  void SetResult(U value) const {
    Require(TrySetResult(std::move(value)));
  }
  void SetResult() const
    requires(std::is_void_v<T>)
  {
    Require(TrySetResult());
  }
  template <class E>
  void SetError(E error) const {
    Require(TrySetError(std::move(error)));
  }
  void SetCancelled(const CancelToken& token = {}) const { Require(TrySetCancelled(token)); }

 private:
  bool Publish(TaskStatus status, std::exception_ptr error = nullptr) const {
    if (_continuations == Continuations::AtOnce)
      _producer->Publish(status, std::move(error));
    else
      _producer->PublishLater(status, std::move(error));
    return true;
  }
  static void Require(bool ended) {
    if (!ended) throw InvalidOperationException("the task has already ended");
  }

  detail::TaskProducer _producer;
  Continuations _continuations = Continuations::AtOnce;
};

}  // namespace rt
