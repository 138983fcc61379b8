#pragma once
#include "scene-tools/mono-events/EventOwner.h"

namespace Tovu::E3D::Events {

// A listener that a caller has passed, with the getter of the list that it is meant for.
template <class Owner, class List>
struct Wish {
  Wish(rt::Ref<List> (Owner::*getter)(), const typename List::Action& listener) : getList(getter), action(listener) {}

  // A missing listener does not even make the list.
  void Grant(Owner& owner, const rt::CancelToken& token) const {
    if (!action.IsNull() && !token.IsCancelled()) Listen((owner.*getList)(), action, token);
  }

  rt::Ref<List> (Owner::*getList)();
  const typename List::Action& action;
};

}  // namespace Tovu::E3D::Events
