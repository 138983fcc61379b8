#pragma once
#include "engine/math/Shapes.h"
#include "engine/physics/PhysicsMaterial2D.h"
#include "engine/scene/Component.h"

namespace rt {

class Mesh;
class RigidBody2D;

// In the space of the collider's object.
struct ColliderShape2D {
  enum class Kind { Box, Circle, Edges, Polygon };
  Kind kind = Kind::Box;
  Vector2 offset;
  Vector2 size;                             // of a circle: its diameter twice
  std::vector<Vector2> points;              // Edges have these in place of a size; a polygon: its triangles' corners.
  std::vector<std::vector<Vector2>> paths;  // A polygon has these.
  // Half the size of a box or circle in the world, under the scale of its object. A circle stays round: the greater
  // scale counts.
  Vector2 GetExtents(Vector2 scale) const;
  bool operator==(const ColliderShape2D&) const = default;
};

// As Collider, in the world of 2D physics, which knows x, y and the rotation about z. The two worlds do not touch.
class Collider2D : public Component {
  RT_OBJECT(Collider2D)
  // Returns those that are active and enabled, in the order of their coming.
  static const std::vector<Collider2D*>& GetActive();

  bool isTrigger = false;
  Ref<PhysicsMaterial2D> material;  // Without one it has its body's.

  // Good until the next call.
  const ColliderShape2D& GetShape() const {
    FillShape(_shape);
    return _shape;
  }
  // Around it in the world, flat at the depth of its object.
  Bounds GetBounds() const;
  // Tells whether a point of the world, taken into the plane of its object, lies inside. Edges have no inside.
  bool Contains(Vector3 point) const;
  Ref<RigidBody2D> GetAttachedBody() const;

 protected:
  void Enter() override;
  void Leave() override;
  void OnParentChanged() override;
  // `shape` holds what the last call left there, so that points which are still the same need no new memory.
  virtual void FillShape(ColliderShape2D& shape) const = 0;

 private:
  mutable ColliderShape2D _shape;
};

class BoxCollider2D : public Collider2D {
  RT_OBJECT(BoxCollider2D)
  Vector2 offset;
  Vector2 size = Vector2::One();

 private:
  void FillShape(ColliderShape2D& shape) const override { shape = {ColliderShape2D::Kind::Box, offset, size}; }
};

class CircleCollider2D : public Collider2D {
  RT_OBJECT(CircleCollider2D)
  Vector2 offset;
  float radius = 0.5f;

 private:
  void FillShape(ColliderShape2D& shape) const override {
    shape = {ColliderShape2D::Kind::Circle, offset, Vector2::One() * (radius * 2)};
  }
};

// A line through the points, solid from both sides. It has no inside, and two of them pass through each other.
class EdgeCollider2D : public Collider2D {
  RT_OBJECT(EdgeCollider2D)
  Vector2 offset;
  std::vector<Vector2> points{{-0.5f, 0}, {0.5f, 0}};
  bool loop = false;  // joins the last point to the first

 private:
  void FillShape(ColliderShape2D& shape) const override;
};

// What lies inside an odd number of closed paths: a path within another one is a hole.
class PolygonCollider2D : public Collider2D {
  RT_OBJECT(PolygonCollider2D)
  Vector2 offset;
  std::vector<std::vector<Vector2>> paths;
  // Makes triangles that cover it, in the x and y of the world, with their fronts towards -z.
  Ref<Mesh> CreateMesh() const;

 private:
  void FillShape(ColliderShape2D& shape) const override;
};

}  // namespace rt
