#pragma once
#include "engine/core/Event.h"
#include "engine/tasks/TaskSource.h"

namespace rt {

// Base of what the engine does in the background: loading, requests, unloading. Tasks await it, routines yield it:
//
//   co_await operation;      co_yield operation;
class AsyncOperation : public Object {
  RT_OBJECT(AsyncOperation)
  using Listener = Action<const Ref<AsyncOperation>&>;

  // An operation that ends off the main thread may answer true before its listeners hear of it.
  virtual bool IsDone() const { return _done; }
  // From 0 to 1.
  virtual float GetProgress() const { return _progress; }
  // Hears of the end; at once when it is done already.
  void AddCompleted(Listener listener);
  void RemoveCompleted(const Listener& listener) { _completed.Remove(listener); }
  // Ends with the operation. Whether that went well is the operation's own to tell.
  Task<> GetTask();

 protected:
  void SetProgress(float progress) { _progress = progress; }
  // On the main thread. Listeners hear of it inside the call, then those go on who await it.
  void Complete();

 private:
  bool _done = false;
  float _progress = 0;
  Event<const Ref<AsyncOperation>&> _completed;
  TaskSource<> _end{nullptr};
};

}  // namespace rt
