#pragma once
#include "engine/core/Describe.h"

namespace Ferrowick {

// A callback of whatever signature, for those who tell them apart when they call. Equal ones call the same function on
// the same object.
class AnyDelegate {
 public:
  AnyDelegate() = default;
  AnyDelegate(std::nullptr_t) {}
  template <class R, class... A>
  AnyDelegate(rt::Delegate<R(A...)> delegate) {
    if (!delegate.IsNull()) _held = rt::New<Held<R(A...)>>(std::move(delegate));
  }

  bool IsNull() const { return _held.IsNull(); }
  // The callback itself; null when it has another signature.
  template <class Signature>
  const rt::Delegate<Signature>* As() const {
    auto held = rt::Cast<Held<Signature>>(_held);
    return held.IsNull() ? nullptr : &held->delegate;
  }
  // With arguments that are converted to what it takes; an InvalidCastException where they cannot be.
  void DynamicInvoke(std::span<rt::Box> arguments) const { rt::Ref(_held)->Invoke(arguments); }

  bool operator==(const AnyDelegate& other) const {
    if (IsNull() || other.IsNull()) return IsNull() == other.IsNull();
    return _held->Get() == other._held->Get();
  }

 private:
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
