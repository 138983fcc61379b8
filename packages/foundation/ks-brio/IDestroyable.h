#pragma once
#include "engine/core/Disposable.h"

namespace Kestrum::Brio {

template <class... A>
class SimpleEventOf;
using SimpleEvent = SimpleEventOf<>;

// The owner of this library's listeners and safe delegates. It is not Plainkit's: neither stands in for the other.
class IDestroyable : public virtual rt::IDisposable {
 public:
  RT_INTERFACE(IDestroyable)
  // Triggered once, when the object is disposed; absent from then on.
  virtual rt::Ref<SimpleEvent> GetOnDestroy() const = 0;
  virtual bool GetDestroyed() const = 0;
};

// Present and not destroyed.
bool IsValid(const rt::Ref<IDestroyable>& obj);

}  // namespace Kestrum::Brio
