#pragma once
#include "engine/physics/Collision.h"
#include "engine/physics/Collision2D.h"
#include "scene-tools/mono-events/EventOwner.h"

// Components that hand the contacts of their object on to lists. For each kind of contact there is one for all three
// moments, one for its beginning and end, and one for each step that it lasts; they know nothing of each other.
// Collisions in two dimensions are reached through Mono_Extensions alone.
namespace Tovu::E3D::Events::Mono {

// Declares those three for the calls of a receiver that begin with `On`. The names of their lists begin with `List`;
// the error after destruction calls the last one's `stayWord`.
#define MONO_CONTACT_RELAYS(Full, Ends, Lasting, Receiver, On, Contact, List, stayWord) \
  class Full : public EventOwner<rt::Behaviour>, public Receiver {                      \
    RT_OBJECT(Full)                                                                     \
    MONO_RELAY(On##Enter, List##EnterEvent, Contact)                                    \
    MONO_RELAY(On##Stay, List##StayEvent, Contact)                                      \
    MONO_RELAY(On##Exit, List##ExitEvent, Contact)                                      \
  };                                                                                    \
  class Ends : public EventOwner<rt::Behaviour>, public Receiver {                      \
    RT_OBJECT(Ends)                                                                     \
    MONO_RELAY(On##Enter, List##EnterEvent, Contact)                                    \
    MONO_RELAY(On##Exit, List##ExitEvent, Contact)                                      \
  };                                                                                    \
  class Lasting : public EventOwner<rt::Behaviour>, public Receiver {                   \
    RT_OBJECT(Lasting)                                                                  \
    MONO_RELAY_CALLED(On##Stay, List##StayEvent, stayWord, Contact)                     \
  }

MONO_CONTACT_RELAYS(Mono_PhysicsCollision, Mono_PhysicsCollisionEnterExit, Mono_PhysicsCollisionStay,
                    rt::CollisionReceiver, OnCollision, rt::Collision, Collision, "CollisionStayEvent");
MONO_CONTACT_RELAYS(Mono_PhysicsTrigger, Mono_PhysicsTriggerEnterExit, Mono_PhysicsTriggerStay, rt::TriggerReceiver,
                    OnTrigger, rt::Collider, Collider, "ColliderStayEvent");
MONO_CONTACT_RELAYS(Mono_PhysicsTrigger2D, Mono_PhysicsTriggerEnterExit2D, Mono_PhysicsTriggerStay2D,
                    rt::TriggerReceiver2D, OnTrigger, rt::Collider2D, Collider2D, "Collider2DStayEvent");

}  // namespace Tovu::E3D::Events::Mono
