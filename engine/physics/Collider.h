#pragma once
#include <memory>

#include "engine/math/Shapes.h"
#include "engine/scene/Component.h"

namespace rt {

class CollisionMesh;
class RigidBody;

// In the space of the collider's object.
struct ColliderShape {
  enum class Kind { Box, Sphere, Triangles, Hull };
  Kind kind = Kind::Box;
  Vector3 center;
  Vector3 size;                               // of a sphere: its diameter three times
  std::shared_ptr<const CollisionMesh> mesh;  // Triangles and hulls have one, or are nothing.
  bool operator==(const ColliderShape&) const = default;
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

}  // namespace rt
