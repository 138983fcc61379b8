#pragma once
#include "engine/tasks/TaskSource.h"

namespace rt {

// Ends when all have ended: with the first error in their order, cancelled when some were and none failed.
Task<> WhenAll(std::vector<Task<>> tasks);
// Gives the results in the tasks' order.
template <class T>
Task<std::vector<T>> WhenAll(std::vector<Task<T>> tasks) {
  co_await WhenAll(std::vector<Task<>>(tasks.begin(), tasks.end()));
  std::vector<T> results;
  for (const Task<T>& task : tasks) results.push_back(task.GetResult());
  co_return results;
}
template <class... T>
  requires(sizeof...(T) > 0 && (std::is_convertible_v<T, Task<>> && ...))
Task<> WhenAll(T... tasks) {
  return WhenAll(std::vector<Task<>>{std::move(tasks)...});
}

// Gives the place of the first that ends, in whatever way. It never fails, and the errors of all count as seen: who
// wants to know looks at the task itself.
Task<int> WhenAny(std::vector<Task<>> tasks);
template <class... T>
  requires(sizeof...(T) > 0 && (std::is_convertible_v<T, Task<>> && ...))
Task<int> WhenAny(T... tasks) {
  return WhenAny(std::vector<Task<>>{std::move(tasks)...});
}

}  // namespace rt
