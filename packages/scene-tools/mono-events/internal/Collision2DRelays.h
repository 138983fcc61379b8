#pragma once
#include "scene-tools/mono-events/relays/ContactRelays.h"

// The relays of collisions in two dimensions.
namespace Tovu::E3D::Events::Mono {

class Mono_PhysicsCollision2D : public EventOwner<rt::Behaviour>, public rt::CollisionReceiver2D {
  RT_OBJECT(Mono_PhysicsCollision2D)
  MONO_RELAY(OnCollisionEnter, Collision2DEnterEvent, rt::Collision2D)
  MONO_RELAY(OnCollisionStay, Collision2DStayEvent, rt::Collision2D)
  MONO_RELAY(OnCollisionExit, Collision2DExitEvent, rt::Collision2D)
};

class Mono_PhysicsCollisionEnterExit2D : public EventOwner<rt::Behaviour>, public rt::CollisionReceiver2D {
  RT_OBJECT(Mono_PhysicsCollisionEnterExit2D)
  MONO_RELAY(OnCollisionEnter, Collision2DEnterEvent, rt::Collision2D)
  MONO_RELAY(OnCollisionExit, Collision2DExitEvent, rt::Collision2D)
};

class Mono_PhysicsCollisionStay2D : public EventOwner<rt::Behaviour>, public rt::CollisionReceiver2D {
  RT_OBJECT(Mono_PhysicsCollisionStay2D)
  MONO_RELAY_CALLED(OnCollisionStay, Collision2DStayEvent, "CollisionStayEvent", rt::Collision2D)
};

}  // namespace Tovu::E3D::Events::Mono
