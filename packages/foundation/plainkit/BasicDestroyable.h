#pragma once
#include "engine/core/Exception.h"
#include "engine/core/Object.h"

namespace Plainkit {

// How the destroyables of both families end; they differ in their types alone.
template <class IDestroyable, class SimpleEvent>
class BasicDestroyable : public rt::Object, public virtual IDestroyable {
 public:
  rt::Ref<SimpleEvent> GetOnDestroy() const override { return _onDestroy; }
  bool GetDestroyed() const override { return _destroyed; }

  // The object still counts as valid in OnDispose and in the listeners of OnDestroy.
  void Dispose() override {
    if (_diposing) return;
    _diposing = true;
    rt::Ref<BasicDestroyable> self(this);
    rt::Guarded([&] {
      OnDispose();
      _onDestroy->Trigger();
    });
    if (!_onDestroy.IsNull()) _onDestroy->RemoveAllListeners();
    _onDestroy = nullptr;
    SetDestroyed(true);
  }

 protected:
  BasicDestroyable() : _onDestroy(rt::New<SimpleEvent>()) {}
  void SetOnDestroy(rt::Ref<SimpleEvent> value) { _onDestroy = std::move(value); }
  virtual void SetDestroyed(bool value) { _destroyed = value; }
  // The class's own part of the destruction, run first and once. When it fails, OnDestroy is not triggered.
  virtual void OnDispose() = 0;

 private:
  rt::Ref<SimpleEvent> _onDestroy;
  bool _destroyed = false;
  bool _diposing = false;
};

}  // namespace Plainkit
