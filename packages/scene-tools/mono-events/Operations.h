#pragma once
#include "engine/tasks/CancelToken.h"
#include "engine/ui/events/EventData.h"

// The forms of the operations of Mono_Extensions and UI_Extensions. A row of their tables is
//
//   ROW(form, name, the relay that it uses, the type of its listeners, the relay's lists)
//
// ON      Name(self, action, token = {}) adds the listener, and the relay too where the object has none. Without a
//         listener, or with a cancelled token, nothing at all happens.
// ON2..4  The same with one listener for each list, in the row's order. Any of them may be missing.
// ATTACH  As ON, but the relay and its list are added whatever the listener and the token are.
// REMOVE  Name(self, action) takes the listener out of the list.
// CANCEL  Name(self) takes all listeners from the relay, which stays on the object.
//
// All of them ignore a missing or destroyed object, and none fails.
namespace Tovu::E3D::Events {

using PointerAction = rt::Action<const rt::Ref<rt::PointerEventData>&>;

#define MONO_DECLARE(Form, Name, Relay, ...) \
  static void Name(const rt::Ref<rt::SceneObject>& self MONO_TAKES_##Form(= {}, __VA_ARGS__));

// The parameters after `self`. Each listener is named after its list, and INIT is the token's default.
#define MONO_TAKES_ON(INIT, A, La) , const A &La, const rt::CancelToken &token INIT
#define MONO_TAKES_ON2(INIT, A, La, Lb) , const A& La MONO_TAKES_ON(INIT, A, Lb)
#define MONO_TAKES_ON3(INIT, A, La, Lb, Lc) , const A& La MONO_TAKES_ON2(INIT, A, Lb, Lc)
#define MONO_TAKES_ON4(INIT, A, La, Lb, Lc, Ld) , const A& La MONO_TAKES_ON3(INIT, A, Lb, Lc, Ld)
#define MONO_TAKES_ATTACH MONO_TAKES_ON
#define MONO_TAKES_REMOVE(INIT, A, La) , const A& La
#define MONO_TAKES_CANCEL(...)

}  // namespace Tovu::E3D::Events
