#pragma once
#include "foundation/ks-brio/SimpleEvent.h"
#include "foundation/plainkit/BasicSafeDelegate.h"

namespace Kestrum::Brio {

// A callback that goes dead with its owner. Unlike Plainkit's, it writes what the callable throws to the log.
template <class... A>
class SafeAction : public ::Plainkit::BasicSafeDelegate<IDestroyable, void(A...)> {
 public:
  RT_LOCAL_OBJECT(SafeAction)
  SafeAction(const rt::Ref<IDestroyable>& obj, rt::Action<A...> action)
      : ::Plainkit::BasicSafeDelegate<IDestroyable, void(A...)>(obj, std::move(action)) {}

  void Invoke(A... args) {
    CallIfAlive([&](auto& callable) { callable(std::forward<A>(args)...); });
  }
  // With arguments that are known only at run time.
  void DynamicInvoke(std::span<rt::Box> args) {
    CallIfAlive([&](auto& callable) { rt::DynamicInvoke(callable, args); });
  }

 private:
  template <class F>
  void CallIfAlive(F call) {
    rt::Guarded([&] {
      if (auto callable = this->GetCallable()) call(callable);
    });
  }
};

// For callables of any signature; their result is dropped.
template <class... A>
using SafeDelegate = SafeAction<A...>;

}  // namespace Kestrum::Brio
