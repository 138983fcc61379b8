#pragma once
#include <optional>

#include "engine/tasks/TaskSource.h"
#include "engine/tasks/Waits.h"

namespace Kestrum::App::Util {

// An operation of the 2D layers that finishes later. Tasks await it, routines yield it:
//
//   co_await download;      co_yield Yield(download);
class IYieldableAndAwaitable : public rt::Interface {
 public:
  RT_INTERFACE(IYieldableAndAwaitable)
  // Handlers of Complete are called when it finishes.
  virtual void AddComplete(rt::Action<> handler) = 0;
  virtual void RemoveComplete(const rt::Action<>& handler) = 0;
  virtual bool IsDone() const = 0;
};

// Waits in a task, and gives the operation itself.
class GeneralAwaiter {
 public:
  explicit GeneralAwaiter(rt::Ref<IYieldableAndAwaitable> yaa) : _yaa(std::move(yaa)) {}

  bool IsCompleted() const { return _yaa->IsDone(); }
  // Calls it when the operation has finished, at once when that is so already.
  void OnCompleted(rt::Action<> continuation) const;
  rt::Ref<IYieldableAndAwaitable> GetResult() const { return _yaa; }
  // Throws InvalidCastException when the operation is no T.
  template <class T>
  rt::Ref<T> GetResultT() const {
    return rt::Box(_yaa).Get<rt::Ref<T>>();
  }

  bool await_ready() const { return IsCompleted(); }
  template <class P>
  bool await_suspend(std::coroutine_handle<P> frame) {
    _end.emplace(GetEnd().GetState());
    if (_end->await_ready()) return false;
    _end->await_suspend(frame);
    return true;
  }
  rt::Ref<IYieldableAndAwaitable> await_resume() {
    if (_end) _end->await_resume();
    return GetResult();
  }

 private:
  rt::Task<> GetEnd() const;

  rt::Ref<IYieldableAndAwaitable> _yaa;
  std::optional<rt::Task<>::Awaiter> _end;
};

// Waits in a routine.
class GeneralYielder : public rt::CustomWait {
  RT_OBJECT(GeneralYielder)
  explicit GeneralYielder(rt::Ref<IYieldableAndAwaitable> yaa) : _yaa(std::move(yaa)) {}
  bool KeepWaiting() override { return !_yaa->IsDone(); }

 private:
  rt::Ref<IYieldableAndAwaitable> _yaa;
};

inline GeneralAwaiter GetAwaiter(const rt::Ref<IYieldableAndAwaitable>& yaa) { return GeneralAwaiter(yaa); }
inline rt::Ref<GeneralYielder> Yield(const rt::Ref<IYieldableAndAwaitable>& yaa) {
  return rt::New<GeneralYielder>(yaa);
}

template <class T>
requires std::derived_from<T, IYieldableAndAwaitable> GeneralAwaiter operator co_await(const rt::Ref<T>& yaa) {
  return GeneralAwaiter(yaa);
}

}  // namespace Kestrum::App::Util
