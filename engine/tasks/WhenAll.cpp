#include "engine/tasks/WhenAll.h"

namespace rt {

Task<> WhenAll(std::vector<Task<>> tasks) {
  std::exception_ptr failure;
  std::exception_ptr cancellation;
  for (const Task<>& task : tasks) {
    co_await task.End();
    auto& first = task.GetStatus() == TaskStatus::Cancelled ? cancellation : failure;
    if (std::exception_ptr error = task.GetError(); error && !first) first = error;
  }
  if (failure || cancellation) std::rethrow_exception(failure ? failure : cancellation);
}

static Task<> Watch(Task<> task, int index, TaskSource<int> first) {
  task.GetState()->Observe();
  co_await task.End();
  first.TrySetResult(index);
}

Task<int> WhenAny(std::vector<Task<>> tasks) {
  if (tasks.empty()) throw ArgumentException("there is no task to wait for", "tasks");
  TaskSource<int> first;
  for (size_t i = 0; i < tasks.size(); ++i) Watch(std::move(tasks[i]), static_cast<int>(i), first).Forget();
  return first.GetTask();
}

}  // namespace rt
