#pragma once
#include "engine/core/Describe.h"

namespace Ferrowick {

// A callback of whatever signature, for those who tell them apart when they call. Equal ones call the same function on
// the same object.
//
//   AnyDelegate a(this, &Hud::OnClick), b([](int count) { ... });
class AnyDelegate {
 public:
  AnyDelegate() = default;
  AnyDelegate(std::nullptr_t) {}
  template <class R, class... A>
  AnyDelegate(rt::Delegate<R(A...)> delegate) {
    if (!delegate.IsNull()) _held = rt::New<Held<R(A...)>>(std::move(delegate));
  }

  template <class T, class C, class R, class... A>
  AnyDelegate(const T& target, R (C::*method)(A...)) : AnyDelegate(rt::Delegate<R(A...)>(target, method)) {}
  template <class F>
    requires(!std::is_base_of_v<rt::detail::DelegateBase, F> && requires { &F::operator(); })
  AnyDelegate(F function) : AnyDelegate(Wrap(std::move(function), &F::operator())) {}

  bool IsNull() const { return _held.IsNull(); }
  // The callback itself; null when it has another signature.
  template <class Signature>
  const rt::Delegate<Signature>* As() const {
    auto held = rt::Cast<Held<Signature>>(_held);
    return held.IsNull() ? nullptr : &held->delegate;
  }
  // Calls the delegate with the arguments converted to what it takes. Throws InvalidCastException when they cannot be.
  void DynamicInvoke(std::span<rt::Box> arguments) const { rt::Ref(_held)->Invoke(arguments); }

  bool operator==(const AnyDelegate& other) const {
    if (IsNull() || other.IsNull()) return IsNull() == other.IsNull();
    return _held->Get() == other._held->Get();
  }

 private:
  template <class F, class R, class... A>
  static rt::Delegate<R(A...)> Wrap(F function, R (F::*)(A...) const) {
    return function;
  }
  template <class F, class R, class... A>
  static rt::Delegate<R(A...)> Wrap(F function, R (F::*)(A...)) {
    return function;
  }
  class HeldBase : public rt::Object {
    RT_LOCAL_OBJECT(HeldBase)
   public:
    virtual const rt::detail::DelegateBase& Get() const = 0;
    virtual void Invoke(std::span<rt::Box> arguments) = 0;
  };
  template <class Signature>
  class Held : public HeldBase {
    RT_LOCAL_OBJECT(Held, HeldBase)
   public:
    explicit Held(rt::Delegate<Signature> d) : delegate(std::move(d)) {}
    const rt::detail::DelegateBase& Get() const override { return delegate; }
    void Invoke(std::span<rt::Box> arguments) override { rt::DynamicInvoke(delegate, arguments); }
    const rt::Delegate<Signature> delegate;
  };

  rt::Ref<HeldBase> _held;
};

}  // namespace Ferrowick
