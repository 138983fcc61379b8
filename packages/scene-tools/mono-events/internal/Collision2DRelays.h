#pragma once
#include "scene-tools/mono-events/relays/ContactRelays.h"

// The relays of collisions in two dimensions.
namespace Tovu::E3D::Events::Mono {

MONO_CONTACT_RELAYS(Mono_PhysicsCollision2D, Mono_PhysicsCollisionEnterExit2D, Mono_PhysicsCollisionStay2D,
                    rt::CollisionReceiver2D, OnCollision, rt::Collision2D, Collision2D, "CollisionStayEvent");

}  // namespace Tovu::E3D::Events::Mono
