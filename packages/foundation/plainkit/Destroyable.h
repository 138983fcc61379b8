#pragma once
#include "foundation/plainkit/BasicDestroyable.h"
#include "foundation/plainkit/SimpleEvent.h"

namespace Plainkit {

// The standard owner of listeners and safe delegates: it ends once, by Dispose(), and announces it.
class Destroyable : public BasicDestroyable<IDestroyable, SimpleEvent> {
  RT_OBJECT(Destroyable)
};

// An owner without any work of its own.
class SimpleDestroyable : public Destroyable {
  RT_OBJECT(SimpleDestroyable)
 protected:
  void OnDispose() override {}
};

}  // namespace Plainkit
