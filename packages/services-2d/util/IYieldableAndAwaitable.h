#pragma once
#include "services/zqv/IYieldableAndAwaitable.h"

namespace Kestrum::App::Util {

// An operation of the 2D layers that finishes later. Tasks await it, routines yield it:
//
//   co_await download;      co_yield Yield(download);
using ::ZQV::GeneralYielder;
using ::ZQV::IYieldableAndAwaitable;

// Waits in a task, and gives the operation itself.
class GeneralAwaiter : public ::ZQV::GeneralAwaiter {
 public:
  explicit GeneralAwaiter(rt::Ref<IYieldableAndAwaitable> yaa) : ::ZQV::GeneralAwaiter(yaa), _yaa(std::move(yaa)) {}

  rt::Ref<IYieldableAndAwaitable> GetResult() const { return _yaa; }
  // Throws InvalidCastException when the operation is no T.
  template <class T>
  rt::Ref<T> GetResultT() const {
    return rt::Box(_yaa).Get<rt::Ref<T>>();
  }
  rt::Ref<IYieldableAndAwaitable> await_resume() {
    ::ZQV::GeneralAwaiter::await_resume();
    return _yaa;
  }

 private:
  rt::Ref<IYieldableAndAwaitable> _yaa;
};

inline GeneralAwaiter GetAwaiter(const rt::Ref<IYieldableAndAwaitable>& yaa) { return GeneralAwaiter(yaa); }
inline rt::Ref<GeneralYielder> Yield(const rt::Ref<IYieldableAndAwaitable>& yaa) {
  return rt::New<GeneralYielder>(yaa);
}

}  // namespace Kestrum::App::Util
