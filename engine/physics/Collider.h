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
  // A trigger lets everything through, and reports who is inside.
  bool GetIsTrigger() const { return _isTrigger; }
  void SetIsTrigger(bool isTrigger) { Set(_isTrigger, isTrigger); }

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
  // Changes what GetShape() depends on, and tells the physics.
  template <class T>
  void Set(T& field, std::type_identity_t<T> value) {
    field = value;
    TellChange();
  }

 private:
  void TellChange();
  bool _isTrigger = false;
};

class BoxCollider : public Collider {
  RT_OBJECT(BoxCollider)
  Vector3 GetCenter() const { return _center; }
  void SetCenter(Vector3 center) { Set(_center, center); }
  Vector3 GetSize() const { return _size; }
  void SetSize(Vector3 size) { Set(_size, size); }
  ColliderShape GetShape() const override { return {ColliderShape::Kind::Box, _center, _size}; }

 private:
  Vector3 _center;
  Vector3 _size = Vector3::One();
};

class SphereCollider : public Collider {
  RT_OBJECT(SphereCollider)
  Vector3 GetCenter() const { return _center; }
  void SetCenter(Vector3 center) { Set(_center, center); }
  float GetRadius() const { return _radius; }
  void SetRadius(float radius) { Set(_radius, radius); }
  ColliderShape GetShape() const override {
    return {ColliderShape::Kind::Sphere, _center, Vector3::One() * (_radius * 2)};
  }

 private:
  Vector3 _center;
  float _radius = 0.5f;
};

// A rod with round ends. With a height of twice the radius or less it is a sphere.
class CapsuleCollider : public Collider {
  RT_OBJECT(CapsuleCollider)
  Vector3 GetCenter() const { return _center; }
  void SetCenter(Vector3 center) { Set(_center, center); }
  float GetRadius() const { return _radius; }
  void SetRadius(float radius) { Set(_radius, radius); }
  // With both ends.
  float GetHeight() const { return _height; }
  void SetHeight(float height) { Set(_height, height); }
  // The axis along which it is long: 0 x, 1 y, 2 z.
  int GetDirection() const { return _direction; }
  void SetDirection(int direction) { Set(_direction, direction); }
  ColliderShape GetShape() const override;

 private:
  Vector3 _center;
  float _radius = 0.5f;
  float _height = 2;
  int _direction = 1;
};

}  // namespace rt
