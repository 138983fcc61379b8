#pragma once
#include "engine/core/Disposable.h"

namespace Plainkit {

template <class... A>
class SimpleEventOf;
using SimpleEvent = SimpleEventOf<>;

// An object that can be destroyed once and tells so: the owner to which listeners and safe delegates are bound.
class IDestroyable : public virtual rt::IDisposable {
 public:
  RT_INTERFACE(IDestroyable)
  // Triggered once, when the object is destroyed; absent from then on.
  virtual rt::Ref<SimpleEvent> GetOnDestroy() const = 0;
  virtual bool GetDestroyed() const = 0;
};

// Present and not destroyed.
bool IsValid(const rt::Ref<IDestroyable>& obj);

}  // namespace Plainkit
