#pragma once
#include "engine/core/Enum.h"
#include "engine/math/Vector.h"
#include "engine/physics/PhysicsMaterial2D.h"
#include "engine/scene/Component.h"

namespace rt {

enum class BodyKind2D {
  Dynamic,    // moved by forces and contacts
  Kinematic,  // moved by its velocity and its transform; it pushes others and is not pushed
  Static,
};
RT_ENUM(BodyKind2D, Dynamic, Kinematic, Static)

// The motions that a dynamic body does not make; they can be combined.
enum class Constraints2D {
  None = 0,
  FreezePositionX = 1,
  FreezePositionY = 2,
  FreezePosition = 3,
  FreezeRotation = 4,
  FreezeAll = 7
};
RT_ENUM(Constraints2D, None, FreezePositionX, FreezePositionY, FreezePosition, FreezeRotation, FreezeAll)
inline Constraints2D operator|(Constraints2D a, Constraints2D b) { return Constraints2D(int(a) | int(b)); }

// As RigidBody, in the world of 2D physics.
class RigidBody2D : public Component {
  RT_OBJECT(RigidBody2D)
  BodyKind2D kind = BodyKind2D::Dynamic;
  float gravityScale = 1;
  float linearDrag = 0, angularDrag = 0;  // about the share of the velocity that is lost in a second
  Constraints2D constraints = Constraints2D::None;
  Ref<PhysicsMaterial2D> material;  // for those of its colliders that have none
  Vector2 velocity;                 // units a second
  float angularVelocity = 0;        // degrees a second

  bool IsFrozen(Constraints2D motions) const { return (int(constraints) & int(motions)) == int(motions); }
  bool GetFixedRotation() const { return IsFrozen(Constraints2D::FreezeRotation); }
  void SetFixedRotation(bool fixed);
  // Destroys its whole object, at once.
  void Delete() { GetSceneObject()->DestroyImmediate(); }

 protected:
  void Enter() override;
  void Leave() override;
};

}  // namespace rt
