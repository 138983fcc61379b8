#pragma once
#include "engine/core/Describe.h"

namespace Plainkit {

// A callable together with an owner that it does not keep alive: it is forgotten as soon as the owner is destroyed.
// Both families of safe delegates build on it.
template <class IDestroyable, class Signature>
class BasicSafeDelegate;

template <class IDestroyable, class R, class... A>
class BasicSafeDelegate<IDestroyable, R(A...)> : public rt::Object {
 public:
  // The owner, also a destroyed one, until a call has found it destroyed.
  rt::Ref<IDestroyable> GetRefObj() const { return _thisObj.Lock(); }

 protected:
  // Without an owner, or with one that is destroyed, nothing will ever be called.
  BasicSafeDelegate(const rt::Ref<IDestroyable>& thisObj, rt::Delegate<R(A...)> del)
      : _thisObj(thisObj), _del(std::move(del)) {
    auto onDestroy = thisObj.IsNull() ? nullptr : thisObj->GetOnDestroy();
    if (!onDestroy) return;
    _onOwnerDestroyed = {rt::WeakRef(this), &BasicSafeDelegate::OnThisObjDestroyed};
    onDestroy->AddListener(_onOwnerDestroyed);
  }
  ~BasicSafeDelegate() override {
    auto owner = _thisObj.Lock();
    if (owner.IsNull() || !_onOwnerDestroyed) return;
    if (auto onDestroy = owner->GetOnDestroy()) onDestroy->RemoveListener(_onOwnerDestroyed);
  }

  // The callable while its owner lives, else none.
  rt::Delegate<R(A...)> GetCallable() {
    if (!IsValid(_thisObj.Lock())) {
      _thisObj = nullptr;
      _del = nullptr;
    }
    return _del;
  }

 private:
  void OnThisObjDestroyed() { _del = nullptr; }

  rt::WeakRef<IDestroyable> _thisObj;
  rt::Delegate<R(A...)> _del;
  rt::Action<> _onOwnerDestroyed;
};

}  // namespace Plainkit
