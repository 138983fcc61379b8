#pragma once
#include <algorithm>
#include <memory>

#include "engine/math/Shapes.h"
#include "engine/scene/Component.h"

namespace rt {

class CollisionMesh;
class RigidBody;

// In the space of the collider's object.
struct ColliderShape {
  enum class Kind { Box, Sphere, Capsule, Triangles, Hull };
  Kind kind = Kind::Box;
  Vector3 center;
  Vector3 size;                               // of a sphere: its diameter three times; a capsule is long along its axis
  std::shared_ptr<const CollisionMesh> mesh;  // Triangles and hulls have one, or are nothing.
  bool operator==(const ColliderShape&) const = default;
};

// A capsule's half size, taken apart.
struct CapsuleParts {
  explicit CapsuleParts(Vector3 half)
      : radius(std::max(std::min(half.x, half.y), std::min(std::max(half.x, half.y), half.z))),
        rod{std::max(half.x - radius, 0.0f), std::max(half.y - radius, 0.0f), std::max(half.z - radius, 0.0f)} {}
  float radius;
  Vector3 rod;  // from the middle to the centre of one end
};

// The form in which an object can be touched and hit by rays. It belongs to the nearest body on its object or above;
// without one it stands still in the physics, but follows its object. Changes count from the next step or ray on.
class Collider : public Component {
  RT_OBJECT(Collider)
  // Lets everything through, and reports who is inside.
  bool isTrigger = false;

  virtual ColliderShape GetShape() const = 0;
  // Around it in the world.
  Bounds GetBounds() const;
  // Returns the point of the collider that is nearest to `point`; for one inside it, that point itself.
  Vector3 ClosestPoint(Vector3 point) const;
  Ref<RigidBody> GetAttachedBody() const;

 protected:
  void Enter() override;
  void Leave() override;
  void OnParentChanged() override;
};

class BoxCollider : public Collider {
  RT_OBJECT(BoxCollider)
  Vector3 center;
  Vector3 size = Vector3::One();
  ColliderShape GetShape() const override { return {ColliderShape::Kind::Box, center, size}; }
};

class SphereCollider : public Collider {
  RT_OBJECT(SphereCollider)
  Vector3 center;
  float radius = 0.5f;
  ColliderShape GetShape() const override {
    return {ColliderShape::Kind::Sphere, center, Vector3::One() * (radius * 2)};
  }
};

// A rod with round ends. With a height of twice the radius or less it is a sphere.
class CapsuleCollider : public Collider {
  RT_OBJECT(CapsuleCollider)
  Vector3 center;
  float radius = 0.5f;
  float height = 2;   // with both ends
  int direction = 1;  // the axis: 0 x, 1 y, 2 z
  ColliderShape GetShape() const override;
};

}  // namespace rt
