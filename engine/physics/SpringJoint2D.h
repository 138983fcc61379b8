#pragma once
#include "engine/physics/RigidBody2D.h"

namespace rt {

// Pulls and pushes the body on its object towards a distance from another body, or without one from a place in the
// world.
class SpringJoint2D : public Component {
  RT_OBJECT(SpringJoint2D)
  Ref<RigidBody2D> connectedBody;
  Vector2 anchor;           // in the space of its own object
  Vector2 connectedAnchor;  // in the space of the connected body's object, else in the world
  float distance = 1;
  float frequency = 1;     // swings a second; 0 makes it a rod
  float dampingRatio = 0;  // At 1 it comes to rest without swinging.

 protected:
  void Enter() override;
  void Leave() override;
};

}  // namespace rt
