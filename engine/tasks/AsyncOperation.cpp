/*
 * Lets an operation end just once, and makes its task source only when somebody asks for a task
 * before that end.
 */
#include "engine/tasks/AsyncOperation.h"

#include "engine/core/Describe.h"

namespace rt {

void AsyncOperation::AddCompleted(Listener listener) {
  if (_done)
    listener(Ref(this));
  else
    _completed.Add(std::move(listener));
}

Task<> AsyncOperation::GetTask() {
  if (_done) return Task<>::Completed();
  if (!_end) _end = TaskSource<>();
  return _end.GetTask();
}

void AsyncOperation::Complete() {
  if (std::exchange(_done, true)) return;
  // Holds the operation, since a listener may drop its last reference.
  Ref<AsyncOperation> self(this);
  _progress = 1;
  _completed.Raise(self);
  _completed.Clear();
  if (_end) std::exchange(_end, nullptr).TrySetResult();
}

RT_CLASS(AsyncOperation, RT_METHOD(IsDone), RT_METHOD(GetProgress));

}  // namespace rt
