#pragma once
#include "engine/math/Vector.h"
#include "engine/scene/Component.h"

namespace rt {

// Lets the physics move its object, with all colliders on it and below it.
class RigidBody : public Component {
  RT_OBJECT(RigidBody)
  float mass = 1;
  bool useGravity = true;
  // Moved by its transform alone; it pushes others and is not pushed.
  bool isKinematic = false;
  Vector3 velocity;         // units a second
  Vector3 angularVelocity;  // radians a second

 protected:
  void Enter() override;
  void Leave() override;
};

}  // namespace rt
