#pragma once
#include "world/simworld/entity/Errors.h"
#include "world/simworld/entity/running-tasks/RunningTask.h"

namespace Kestrum::Nimbo::SimWorld {

// What an operation gives at once: a result or an error, and the task in which the rest of its work goes on, if there
// is any.
//
//   EntityRelationship::SetParent(fish, pond).IfThen({this, &Pond::OnFish}, RunningTask::CallbackPolicy::OnSucess);
template <class T>
struct ResultWithOptionTask {
  using CallbackPolicy = RunningTask::CallbackPolicy;
  ResultWithOptionTask(rt::Ref<IError> error) : _error(std::move(error)) {}
  ResultWithOptionTask(T result, rt::Ref<RunningTask> task = nullptr)
      : _result(std::move(result)), _task(std::move(task)) {}

  // The default where there is an error.
  const T& GetResult() const { return _result; }
  const rt::Ref<IError>& GetError() const { return _error; }
  const rt::Ref<RunningTask>& GetTask() const { return _task; }
  bool GetHasResult() const { return _error.IsNull(); }
  bool GetHasTask() const { return !_task.IsNull(); }

  // Calls the action when the task ends for one of these reasons; at once when there is none or it has ended.
  void Then(const rt::Action<>& action, CallbackPolicy policy) const {
    if (!action) throw rt::ArgumentNullException("action");
    if (GetHasTask())
      _task->AddFinishCallback(action, policy);
    else
      action();
  }
  // The same where there is no error, or where the predicate holds for the result, whether or not there is one.
  void IfThen(const rt::Action<>& action, CallbackPolicy policy) const {
    if (!action) throw rt::ArgumentNullException("action");
    if (GetHasResult()) Then(action, policy);
  }
  void IfThen(const rt::Delegate<bool(const T&)>& predicate, const rt::Action<>& action, CallbackPolicy policy) const {
    if (!predicate) throw rt::ArgumentNullException("predicate");
    if (predicate(_result)) Then(action, policy);
  }
  // Keeps the task, and drops the error.
  template <class U>
  ResultWithOptionTask<U> ToOtherType(U newResult) const {
    return {std::move(newResult), _task};
  }

 private:
  T _result{};
  rt::Ref<IError> _error;
  rt::Ref<RunningTask> _task;
};

}  // namespace Kestrum::Nimbo::SimWorld
