#pragma once
#include "engine/tasks/CancelToken.h"
#include "engine/ui/events/EventData.h"

// The forms of the operations of Mono_Extensions and UI_Extensions. A row of their tables declares two:
//
//   ROW(form, On, Cancel, the relay that they use, the type of its listeners, the relay's lists)
//   LIST(Add, Remove, the relay, the type of its listeners, one of its lists)
//
// Cancel(self) takes all listeners from the relay, which stays on the object. Add is an On of the form ON, and
// Remove(self, action) takes the listener out of the list. The forms of On are
//
// ON      On(self, action, token = {}) adds the listener, and the relay too where the object has none. Without a
//         listener, or with a cancelled token, nothing at all happens.
// ON2..4  The same with one listener for each list, in the row's order. Any of them may be missing.
// ATTACH  As ON, but the relay and its list are added whatever the listener and the token are.
//
// All of them ignore a missing or destroyed object, and none fails.
namespace Tovu::E3D::Events {

using PointerAction = rt::Action<const rt::Ref<rt::PointerEventData>&>;

#define MONO_DECLARE(Form, On, Cancel, Relay, ...)                                           \
  static void On(const rt::Ref<rt::SceneObject>& self MONO_TAKES_##Form(= {}, __VA_ARGS__)); \
  static void Cancel(const rt::Ref<rt::SceneObject>& self);
#define MONO_DECLARE_LIST(Add, Remove, Relay, A, List)                                \
  static void Add(const rt::Ref<rt::SceneObject>& self MONO_TAKES_ON(= {}, A, List)); \
  static void Remove(const rt::Ref<rt::SceneObject>& self, const A& List);

// The parameters after `self`. Each listener is named after its list, and INIT is the token's default.
#define MONO_TAKES_ON(INIT, A, La) , const A &La, const rt::CancelToken &token INIT
#define MONO_TAKES_ON2(INIT, A, La, Lb) , const A& La MONO_TAKES_ON(INIT, A, Lb)
#define MONO_TAKES_ON3(INIT, A, La, Lb, Lc) , const A& La MONO_TAKES_ON2(INIT, A, Lb, Lc)
#define MONO_TAKES_ON4(INIT, A, La, Lb, Lc, Ld) , const A& La MONO_TAKES_ON3(INIT, A, Lb, Lc, Ld)
#define MONO_TAKES_ATTACH MONO_TAKES_ON

}  // namespace Tovu::E3D::Events
