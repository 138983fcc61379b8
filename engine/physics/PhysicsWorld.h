#pragma once
#include "engine/physics/Physics.h"

namespace rt {

// What stands behind Physics: keeps the bodies and colliders of the scenes in step with the simulation. Colliders and
// bodies enter and leave by themselves.
class PhysicsWorld {
 public:
  static PhysicsWorld& Get();

  void Add(Collider& collider);
  void Remove(Collider& collider);
  void Move(Collider& collider);
  // Its form has changed.
  void Touch(Collider& collider);
  void Add(RigidBody& body);
  void Remove(RigidBody& body);

  void Step(float seconds);
  void Raycast(std::vector<RayHit>& found, size_t limit, const Ray& ray, float maxDistance, uint32_t layers);
  void Sweep(std::vector<RayHit>& found, size_t limit, const SweptShape& shape, const Ray& ray, float maxDistance,
             uint32_t layers);
  void Overlap(std::vector<Ref<Collider>>& found, size_t limit, Vector3 center, float radius, uint32_t layers);
  void Overlap(std::vector<Ref<Collider>>& found, size_t limit, const Collider& region, float gap, uint32_t layers);
  static Vector3 FindClosest(const Collider& collider, Vector3 point);

  // To set these makes no world, which takes megabytes.
  static inline Vector3 gravity{0, -9.81f, 0};
  static inline LayerPairs layers;
  static inline bool raysHitTriggers = true;

 private:
  PhysicsWorld();
  struct Inside;
  Inside* _inside;  // kept for good: components may leave it very late
};

}  // namespace rt
