#pragma once
// The body of a variable's typed event. It stands apart from Definitions.h because it takes as long to compile as all
// the rest, so that the two can be compiled side by side.
#include "scripting/quilox/variables/VariableReferenceBase.h"

namespace Quillfox {

// Not inline: made by a game's code, the event would keep that game in memory for as long as the variable lives.
template <class T>
rt::Ref<Plainkit::SimpleEventOf<T>> VariableReferenceBaseOf<T>::GetOnValueChanged() {
  using Event = Plainkit::SimpleEventOf<T>;
  if (!_typedEvent) {
    _typedEvent = rt::New<Event>();
    _raiseTypedEvent = [](VariableReferenceBase& variable) {
      auto& self = static_cast<VariableReferenceBaseOf&>(variable);
      static_cast<Event&>(*self._typedEvent).Trigger(self.GetValue());
    };
    FollowSource();
  }
  return static_cast<Event*>(_typedEvent.Get());
}

}  // namespace Quillfox
