#pragma once
#include "foundation/plainkit/BasicSafeDelegate.h"
#include "foundation/plainkit/SimpleEvent.h"

namespace Plainkit {

// A callback into an object that may be gone by the time it is called: then nothing happens, and the result is R's
// default. What the callable throws reaches the caller.
//
//   auto onDone = rt::New<SafeAction<int>>(owner, rt::Action<int>{this, &Panel::ShowScore});
//   onDone->Invoke(5);
template <class Signature>
class SafeDelegate;

template <class R, class... A>
class SafeDelegate<R(A...)> : public BasicSafeDelegate<IDestroyable, R(A...)> {
 public:
  RT_LOCAL_OBJECT(SafeDelegate)
  SafeDelegate(const rt::Ref<IDestroyable>& thisObj, rt::Delegate<R(A...)> del)
      : BasicSafeDelegate<IDestroyable, R(A...)>(thisObj, std::move(del)) {}

  R Invoke(A... args) {
    auto callable = this->GetCallable();
    return callable ? callable(std::forward<A>(args)...) : R();
  }
  // With arguments that are known only at run time; a result is dropped.
  void DynamicInvoke(std::span<rt::Box> args) {
    if (auto callable = this->GetCallable()) rt::DynamicInvoke(callable, args);
  }
};

template <class... A>
using SafeAction = SafeDelegate<void(A...)>;
// SafeFunc<int(std::string)>
template <class Signature>
using SafeFunc = SafeDelegate<Signature>;

}  // namespace Plainkit
