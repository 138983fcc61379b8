#pragma once
#include <optional>

#include "engine/tasks/TaskSource.h"
#include "engine/tasks/Waits.h"
#include "foundation/ks-brio/SafeAction.h"

namespace Kestrum::Zaziv::Core3D {
template <class Signature>
class SecureDelegate;
}

namespace ZQV {

// Something that finishes later: an answer, a download, a request. Tasks await it, routines yield it:
//
//   co_await answer;      co_yield IYieldableAndAwaitableExtensions::Yield(answer);
class IYieldableAndAwaitable : public rt::Interface {
 public:
  RT_INTERFACE(IYieldableAndAwaitable)
  // Handlers of Complete are called once, when it finishes, and never when they come later.
  virtual void AddComplete(rt::Action<> handler) = 0;
  virtual void RemoveComplete(const rt::Action<>& handler) = 0;
  virtual bool IsDone() const = 0;
};

// Implemented besides, by an operation that has something to say to those who await it: an error that it throws, or a
// result. One of the two.
class IYieldableAndAwaitableVoidResult : public rt::Interface {
 public:
  RT_INTERFACE(IYieldableAndAwaitableVoidResult)
  virtual void GetResult() = 0;
};
class IYieldableAndAwaitableResult : public rt::Interface {
 public:
  RT_INTERFACE(IYieldableAndAwaitableResult)
  virtual rt::Box GetResult() = 0;
};

// Waits in a task. Awaiting no operation ends at once.
class GeneralAwaiter {
 public:
  explicit GeneralAwaiter(rt::Ref<IYieldableAndAwaitable> yaa) : _yaa(std::move(yaa)) {}
  virtual ~GeneralAwaiter() = default;

  bool IsCompleted() const { return _yaa.IsNull() || _yaa->IsDone(); }
  // Calls it when the operation has finished, at once when that is so already.
  virtual void OnCompleted(rt::Action<> continuation);
  virtual void UnsafeOnCompleted(rt::Action<> continuation) { OnCompleted(std::move(continuation)); }
  rt::Box GetResult();

  bool await_ready() const { return IsCompleted(); }
  template <class P>
  void await_suspend(std::coroutine_handle<P> frame) {
    rt::TaskSource<> end;
    _end.emplace(end.GetTask().GetState());
    _end->await_suspend(frame);
    // The frame, and this awaiter with it, may be gone before the call returns.
    rt::Ref<IYieldableAndAwaitable> yaa = _yaa;
    GeneralAwaiter(yaa).OnCompleted([end] { end.TrySetResult(); });
  }
  rt::Box await_resume() {
    if (_end) _end->await_resume();
    return GetResult();
  }

 private:
  rt::Ref<IYieldableAndAwaitable> _yaa;
  std::optional<rt::Task<>::Awaiter> _end;
};

template <class T>
  requires std::derived_from<T, IYieldableAndAwaitable>
GeneralAwaiter operator co_await(const rt::Ref<T>& yaa) {
  return GeneralAwaiter(yaa);
}

// Wait in a routine: for an operation, and for a task.
class GeneralYielder : public rt::CustomWait {
  RT_OBJECT(GeneralYielder)
  explicit GeneralYielder(rt::Ref<IYieldableAndAwaitable> yaa) : _yaa(std::move(yaa)) {}
  bool KeepWaiting() override { return !_yaa->IsDone(); }

 private:
  rt::Ref<IYieldableAndAwaitable> _yaa;
};
class TaskYielder : public rt::CustomWait {
  RT_OBJECT(TaskYielder)
  explicit TaskYielder(rt::Task<> task) : _task(std::move(task)) {}
  bool KeepWaiting() override { return _task && !_task.IsCompleted(); }

 private:
  rt::Task<> _task;
};

class IYieldableAndAwaitableExtensions {
 public:
  static GeneralAwaiter GetAwaiter(const rt::Ref<IYieldableAndAwaitable>& yaa) { return GeneralAwaiter(yaa); }
  static rt::Ref<GeneralYielder> Yield(const rt::Ref<IYieldableAndAwaitable>& yaa) {
    return rt::New<GeneralYielder>(yaa);
  }

  // Calls back with the operation when it has finished, at once when that is so already. The callback goes dead with
  // its owner, or with the code module that it comes from.
  template <class T>
  static void AddCompleteCallback(const rt::Ref<T>& yaa, rt::Ref<::Kestrum::Brio::SafeAction<rt::Ref<T>>> onComplete) {
    CallBack(yaa, [onComplete](const rt::Ref<T>& done) {
      if (onComplete) onComplete->Invoke(done);
    });
  }
  template <class T>
  static void AddCompleteCallback(const rt::Ref<T>& yaa,
                                  rt::Ref<::Kestrum::Zaziv::Core3D::SecureDelegate<void(rt::Ref<T>)>> onComplete) {
    CallBack(yaa, [onComplete](const rt::Ref<T>& done) {
      if (onComplete) onComplete->SafeInvoke(done);
    });
  }
  template <class T>
  static void AddCompleteCallback(const rt::Ref<T>& yaa, const rt::Ref<::Kestrum::Brio::IDestroyable>& thisObj,
                                  rt::Action<rt::Ref<T>> onComplete) {
    AddCompleteCallback(yaa, rt::New<::Kestrum::Brio::SafeAction<rt::Ref<T>>>(thisObj, std::move(onComplete)));
  }

 private:
  template <class T, class F>
  static void CallBack(const rt::Ref<T>& yaa, F call) {
    // The operation keeps its handlers, so they don't keep it.
    GeneralAwaiter(yaa).OnCompleted([call, weak = rt::WeakRef<T>(yaa)] { call(weak.Lock()); });
  }
};

}  // namespace ZQV
