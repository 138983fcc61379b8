#pragma once
#include "foundation/ks-brio/SimpleEvent.h"
#include "foundation/plainkit/BasicDestroyable.h"

namespace Kestrum::Brio {

// The standard owner: it ends once, by Dispose(), and announces it.
class Destroyable : public ::Plainkit::BasicDestroyable<IDestroyable, SimpleEvent> {
  RT_OBJECT(Destroyable)
};

// A plain token of a lifetime.
class SimpleDestroyable : public Destroyable {
  RT_OBJECT(SimpleDestroyable)
 protected:
  void OnDispose() override {}
};

}  // namespace Kestrum::Brio
