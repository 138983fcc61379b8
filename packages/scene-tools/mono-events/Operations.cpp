/*
 * Holds the bodies of all operations of Mono_Extensions and UI_Extensions, made from the same
 * tables that declare them. An On or Add wraps each listener in a Wish with the getter of its
 * list, and Subscribe finds or adds the relay and grants the wishes. Cancel and Remove only look
 * for a relay and never add one.
 */
#include "scene-tools/mono-events/Mono_Extensions.h"
#include "scene-tools/mono-events/UI_Extensions.h"
#include "scene-tools/mono-events/internal/Collision2DRelays.h"
#include "scene-tools/mono-events/relays/EngineRelays.h"
#include "scene-tools/mono-events/relays/PointerRelays.h"

namespace Tovu::E3D::Events {
namespace {

template <class Relay, class... Wishes>
void Subscribe(const rt::Ref<rt::SceneObject>& self, const rt::CancelToken& token, const Wishes&... wishes) {
  // This comes before the relay is added, so that a call with nothing to add leaves the object as
  // it was. The fold is true only if all listeners are missing: with (nullptr, f) it is false, and
  // the call goes on.
  if (!self || token.IsCancelled() || (wishes.action.IsNull() && ...)) return;
  // The wishes are granted from left to right, and Grant skips a missing one by itself.
  const rt::Ref<Relay> relay = self->GetOrAddComponent<Relay>();
  (wishes.Grant(*relay, token), ...);
}

template <class Relay>
rt::Ref<Relay> FindRelay(const rt::Ref<rt::SceneObject>& self) {
  return self ? self->GetComponent<Relay>() : nullptr;
}

template <class Relay, class List>
void Unsubscribe(const rt::Ref<Relay>& relay, rt::Ref<List> (Relay::*getList)(), const typename List::Action& action) {
  if (!relay || action.IsNull()) return;
  if (const rt::Ref<List> list = (*relay.*getList)()) list->Remove(action);
}

}  // namespace

// What each form does with the relay R and its lists La to Ld, after which the listeners are named.
#define WISH(R, List) Wish(&R::Get##List, List)
// A Wish only refers to the listener, which is enough because it lives no longer than this call.
#define DOES_ON(R, A, La) Subscribe<R>(self, token, WISH(R, La))
#define DOES_ON2(R, A, La, Lb) Subscribe<R>(self, token, WISH(R, La), WISH(R, Lb))
#define DOES_ON3(R, A, La, Lb, Lc) Subscribe<R>(self, token, WISH(R, La), WISH(R, Lb), WISH(R, Lc))
#define DOES_ON4(R, A, La, Lb, Lc, Ld) Subscribe<R>(self, token, WISH(R, La), WISH(R, Lb), WISH(R, Lc), WISH(R, Ld))
#define DOES_ATTACH(R, A, La) \
  if (self) Listen(self->GetOrAddComponent<R>()->Get##La(), La, token)

// Space serves twice: Mono gives both the class Mono_Extensions and the namespace of
// Mono::Mono_OnUpdate. The token's default is left empty, as C++ allows it only in the
// declaration.
#define DEFINE(Space, Form, On, Cancel, Relay, ...)                                                    \
  void Space##_Extensions::On(const rt::Ref<rt::SceneObject>& self MONO_TAKES_##Form(, __VA_ARGS__)) { \
    DOES_##Form(Space::Relay, __VA_ARGS__);                                                            \
  }                                                                                                    \
  void Space##_Extensions::Cancel(const rt::Ref<rt::SceneObject>& self) {                              \
    if (const auto relay = FindRelay<Space::Relay>(self)) relay->ClearEvents();                        \
  }
#define DEFINE_LIST(Space, Add, Remove, Relay, A, List)                                         \
  void Space##_Extensions::Add(const rt::Ref<rt::SceneObject>& self MONO_TAKES_ON(, A, List)) { \
    DOES_ON(Space::Relay, A, List);                                                             \
  }                                                                                             \
  void Space##_Extensions::Remove(const rt::Ref<rt::SceneObject>& self, const A& List) {        \
    Unsubscribe(FindRelay<Space::Relay>(self), &Space::Relay::Get##List, List);                 \
  }
#define DEFINE_MONO(...) DEFINE(Mono, __VA_ARGS__)
#define DEFINE_MONO_LIST(...) DEFINE_LIST(Mono, __VA_ARGS__)
#define DEFINE_UI(...) DEFINE(UI, __VA_ARGS__)
#define DEFINE_UI_LIST(...) DEFINE_LIST(UI, __VA_ARGS__)

MONO_ENGINE_OPERATIONS(DEFINE_MONO, DEFINE_MONO_LIST)
MONO_CONTACT_OPERATIONS(DEFINE_MONO, DEFINE_MONO_LIST)
MONO_UI_OPERATIONS(DEFINE_UI, DEFINE_UI_LIST)

void Mono_Extensions::OnUpdate(const rt::Ref<rt::SceneObject>& self, const rt::Action<>& action,
                               const rt::CancelToken& token, bool enableSampler) {
  // The checks of Subscribe are repeated because the next line would otherwise add a relay for a
  // call without a listener.
  if (!self || token.IsCancelled() || action.IsNull()) return;
  if (enableSampler) self->GetOrAddComponent<Mono::Mono_OnUpdate>()->SetEnableSampler(true);
  // Three arguments select the overload from the table, which finds the relay that the line above
  // may have added.
  OnUpdate(self, action, token);
}

}  // namespace Tovu::E3D::Events
