#pragma once
#include "engine/core/Enum.h"
#include "engine/math/Vector.h"
#include "engine/scene/Component.h"

namespace rt {

enum class BodyKind2D {
  Dynamic,    // moved by forces and contacts
  Kinematic,  // moved by its velocity and its transform; it pushes others and is not pushed
  Static,
};
RT_ENUM(BodyKind2D, Dynamic, Kinematic, Static)

// As RigidBody, in the world of 2D physics.
class RigidBody2D : public Component {
  RT_OBJECT(RigidBody2D)
  BodyKind2D kind = BodyKind2D::Dynamic;
  float gravityScale = 1;
  Vector2 velocity;           // units a second
  float angularVelocity = 0;  // degrees a second

 protected:
  void Enter() override;
  void Leave() override;
};

}  // namespace rt
