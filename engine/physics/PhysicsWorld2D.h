#pragma once
#include "engine/physics/Physics2D.h"

namespace rt {

class SpringJoint2D;

// What stands behind Physics2D, as PhysicsWorld does behind Physics.
class PhysicsWorld2D {
 public:
  static PhysicsWorld2D& Get();

  void Add(Collider2D& collider);
  void Remove(Collider2D& collider);
  void Move(Collider2D& collider);
  void Add(RigidBody2D& body);
  void Remove(RigidBody2D& body);

  void Step(float seconds);

  static inline Vector2 gravity{0, -9.81f};
  static inline LayerPairs layers;
  std::vector<SpringJoint2D*> springs;
  std::vector<Collider2D*> colliders;  // those that are active, in the order of their coming

 private:
  PhysicsWorld2D();
  struct Inside;
  Inside* _inside;  // kept for good: components may leave it very late
};

}  // namespace rt
