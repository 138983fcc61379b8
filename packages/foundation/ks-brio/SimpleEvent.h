#pragma once
#include "engine/core/Box.h"
#include "foundation/ks-brio/IDestroyable.h"
#include "foundation/plainkit/BasicSimpleEvent.h"

namespace Kestrum::Brio {

// A listener list that may be changed while it is called. Listeners without owner come first, then owner by owner; a
// failing one is logged and the rest run. Unlike Plainkit's events, these may be triggered inside their own trigger;
// changes then wait for the outermost one.
template <class... A>
class SimpleEventOf : public ::Plainkit::BasicSimpleEvent<IDestroyable, A...> {
 public:
  RT_LOCAL_OBJECT(SimpleEventOf)
  void Trigger(A... args) {
    if (this->GetDepth() == kMaxDepth) throw rt::StackOverflowException("an event triggers itself without end");
    this->CallListeners(args...);
  }

 private:
  static constexpr int kMaxDepth = 255;
};

using SimpleEvent1 = SimpleEventOf<rt::Box>;
using SimpleEvent2 = SimpleEventOf<rt::Box, rt::Box>;
using SimpleEvent3 = SimpleEventOf<rt::Box, rt::Box, rt::Box>;

}  // namespace Kestrum::Brio
