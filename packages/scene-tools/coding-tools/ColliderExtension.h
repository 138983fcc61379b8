#pragma once
#include "engine/physics/Collision.h"
#include "engine/physics/Collision2D.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::CodingTools {

// Passes the beginning, each step and the end of one family of contacts on to three callbacks.
template <class Contact>
class ContactForwarder : public rt::Behaviour {
 public:
  using Action = rt::Action<rt::Ref<Contact>>;

 protected:
  void Set(Action enter, Action stay, Action exit) {
    _enterAction = std::move(enter);
    _stayAction = std::move(stay);
    _exitAction = std::move(exit);
  }
  static void Forward(const Action& action, const rt::Ref<Contact>& contact) {
    if (action) action(contact);
  }
  void Rest(bool forGood) override {
    Behaviour::Rest(forGood);
    if (forGood) Set({}, {}, {});
  }

  Action _enterAction, _stayAction, _exitAction;
};

// Each family: its forwarder, its setter, the engine's receiver and calls, and what a callback is given.
#define CONTACT_FAMILIES(FAMILY)                                                          \
  FAMILY(MonoOnCollision, OnCollision, rt::CollisionReceiver, OnCollision, rt::Collision) \
  FAMILY(MonoOnTrigger, OnTrigger, rt::TriggerReceiver, OnTrigger, rt::Collider)          \
  FAMILY(MonoTrigger2D, OnTrigger2D, rt::TriggerReceiver2D, OnTrigger, rt::Collider2D)    \
  FAMILY(MonoCollision2D, OnCollision2D, rt::CollisionReceiver2D, OnCollision, rt::Collision2D)

#define FAMILY(Name, Setter, Receiver, On, Contact)                                              \
  class Name : public ContactForwarder<Contact>, public Receiver {                               \
    RT_OBJECT(Name)                                                                              \
    void Setter(Action enter, Action stay = {}, Action exit = {}) { Set(enter, stay, exit); }    \
    void On##Enter(const rt::Ref<Contact>& contact) override { Forward(_enterAction, contact); } \
    void On##Stay(const rt::Ref<Contact>& contact) override { Forward(_stayAction, contact); }   \
    void On##Exit(const rt::Ref<Contact>& contact) override { Forward(_exitAction, contact); }   \
  };
CONTACT_FAMILIES(FAMILY)
#undef FAMILY

// Lets code hear of an object's contacts without a component of its own. Each call replaces all three callbacks of its
// family, and returns the forwarder that holds them.
//
//   ColliderExtension::OnTrigger(basket, [](rt::Ref<rt::Collider> fruit) { ... });
class ColliderExtension {
 public:
#define FAMILY(Name, Setter, Receiver, On, Contact)                                                             \
  static rt::Ref<Name> Setter(const rt::Ref<rt::SceneObject>& self, Name::Action enter, Name::Action stay = {}, \
                              Name::Action exit = {}) {                                                         \
    rt::Ref<Name> forwarder = self->GetOrAddComponent<Name>();                                                  \
    forwarder->Setter(enter, stay, exit);                                                                       \
    return forwarder;                                                                                           \
  }                                                                                                             \
  static rt::Ref<Name> Setter(const rt::Ref<rt::Transform>& self, Name::Action enter, Name::Action stay = {},   \
                              Name::Action exit = {}) {                                                         \
    return Setter(self->GetSceneObject(), enter, stay, exit);                                                   \
  }
  CONTACT_FAMILIES(FAMILY)
#undef FAMILY
};

}  // namespace Kestrum::CodingTools
