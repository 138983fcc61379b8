#pragma once
#include "engine/physics/Collision.h"
#include "engine/physics/Collision2D.h"
#include "scene-tools/mono-events/EventOwner.h"

// Components that hand the contacts of their object on to lists. For each kind of contact there is one for all three
// moments, one for its beginning and end, and one for each step that it lasts; they know nothing of each other.
// Collisions in two dimensions are reached through Mono_Extensions alone.
namespace Tovu::E3D::Events::Mono {

class Mono_PhysicsCollision : public EventOwner<rt::Behaviour>, public rt::CollisionReceiver {
  RT_OBJECT(Mono_PhysicsCollision)
  MONO_RELAY(OnCollisionEnter, CollisionEnterEvent, rt::Collision)
  MONO_RELAY(OnCollisionStay, CollisionStayEvent, rt::Collision)
  MONO_RELAY(OnCollisionExit, CollisionExitEvent, rt::Collision)
};

class Mono_PhysicsCollisionEnterExit : public EventOwner<rt::Behaviour>, public rt::CollisionReceiver {
  RT_OBJECT(Mono_PhysicsCollisionEnterExit)
  MONO_RELAY(OnCollisionEnter, CollisionEnterEvent, rt::Collision)
  MONO_RELAY(OnCollisionExit, CollisionExitEvent, rt::Collision)
};

class Mono_PhysicsCollisionStay : public EventOwner<rt::Behaviour>, public rt::CollisionReceiver {
  RT_OBJECT(Mono_PhysicsCollisionStay)
  MONO_RELAY(OnCollisionStay, CollisionStayEvent, rt::Collision)
};

class Mono_PhysicsTrigger : public EventOwner<rt::Behaviour>, public rt::TriggerReceiver {
  RT_OBJECT(Mono_PhysicsTrigger)
  MONO_RELAY(OnTriggerEnter, ColliderEnterEvent, rt::Collider)
  MONO_RELAY(OnTriggerStay, ColliderStayEvent, rt::Collider)
  MONO_RELAY(OnTriggerExit, ColliderExitEvent, rt::Collider)
};

class Mono_PhysicsTriggerEnterExit : public EventOwner<rt::Behaviour>, public rt::TriggerReceiver {
  RT_OBJECT(Mono_PhysicsTriggerEnterExit)
  MONO_RELAY(OnTriggerEnter, ColliderEnterEvent, rt::Collider)
  MONO_RELAY(OnTriggerExit, ColliderExitEvent, rt::Collider)
};

class Mono_PhysicsTriggerStay : public EventOwner<rt::Behaviour>, public rt::TriggerReceiver {
  RT_OBJECT(Mono_PhysicsTriggerStay)
  MONO_RELAY(OnTriggerStay, ColliderStayEvent, rt::Collider)
};

class Mono_PhysicsTrigger2D : public EventOwner<rt::Behaviour>, public rt::TriggerReceiver2D {
  RT_OBJECT(Mono_PhysicsTrigger2D)
  MONO_RELAY(OnTriggerEnter, Collider2DEnterEvent, rt::Collider2D)
  MONO_RELAY(OnTriggerStay, Collider2DStayEvent, rt::Collider2D)
  MONO_RELAY(OnTriggerExit, Collider2DExitEvent, rt::Collider2D)
};

class Mono_PhysicsTriggerEnterExit2D : public EventOwner<rt::Behaviour>, public rt::TriggerReceiver2D {
  RT_OBJECT(Mono_PhysicsTriggerEnterExit2D)
  MONO_RELAY(OnTriggerEnter, Collider2DEnterEvent, rt::Collider2D)
  MONO_RELAY(OnTriggerExit, Collider2DExitEvent, rt::Collider2D)
};

class Mono_PhysicsTriggerStay2D : public EventOwner<rt::Behaviour>, public rt::TriggerReceiver2D {
  RT_OBJECT(Mono_PhysicsTriggerStay2D)
  MONO_RELAY(OnTriggerStay, Collider2DStayEvent, rt::Collider2D)
};

}  // namespace Tovu::E3D::Events::Mono
