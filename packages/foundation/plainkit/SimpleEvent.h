#pragma once
#include "engine/core/Box.h"
#include "foundation/plainkit/BasicSimpleEvent.h"
#include "foundation/plainkit/IDestroyable.h"

namespace Plainkit {

// A list of listeners that are called by each trigger: first those without owner, then owner by owner. A failing one is
// logged and the rest run. A trigger of an event that is being triggered does nothing.
//
//   rt::Ref<SimpleEventOf<int>> OnScore = rt::New<SimpleEventOf<int>>();
//   OnScore->AddListener(owner, {this, &Panel::ShowScore});    until the owner is destroyed
//   OnScore->Trigger(5);
template <class... A>
class SimpleEventOf : public BasicSimpleEvent<IDestroyable, A...> {
 public:
  RT_LOCAL_OBJECT(SimpleEventOf)
  void Trigger(A... args) {
    if (this->GetDepth() == 0) this->CallListeners(args...);
  }
};

using SimpleEvent1 = SimpleEventOf<rt::Box>;
using SimpleEvent2 = SimpleEventOf<rt::Box, rt::Box>;
using SimpleEvent3 = SimpleEventOf<rt::Box, rt::Box, rt::Box>;

}  // namespace Plainkit
