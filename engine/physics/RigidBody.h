#pragma once
#include "engine/core/Enum.h"
#include "engine/math/Vector.h"
#include "engine/scene/Component.h"

namespace rt {

// A force and an acceleration act throughout the next physics step, the other two at once. An acceleration and a
// velocity change do not depend on the mass.
enum class ForceMode { Force = 0, Impulse = 1, VelocityChange = 2, Acceleration = 5 };
RT_ENUM(ForceMode, Force, Impulse, VelocityChange, Acceleration)

// Lets the physics move its object, with all colliders on it and below it.
class RigidBody : public Component {
  RT_OBJECT(RigidBody)
  float mass = 1;
  bool useGravity = true;
  // Moved by its transform alone; it pushes others and is not pushed.
  bool isKinematic = false;
  Vector3 velocity;         // units a second
  Vector3 angularVelocity;  // radians a second

  // Pushes the body at its centre of mass, unless it is kinematic or inactive. A push that no velocity within the
  // PhysicsLimits could follow, and an unknown mode, throw ArgumentOutOfRangeException.
  void AddForce(Vector3 force, ForceMode mode = ForceMode::Force);

  // A body that has come to rest sleeps until something touches or moves it, and has no velocity then. Kinematic ones
  // never do.
  bool IsSleeping() const { return _isSleeping; }
  void WakeUp();

 protected:
  void Enter() override;
  void Leave() override;

 private:
  friend class PhysicsWorld;
  Vector3 _acceleration;  // for the next step
  bool _isSleeping = false;
  bool _isToWake = false;
};

}  // namespace rt
