#pragma once
#include "engine/math/Shapes.h"
#include "engine/physics/Collider.h"

// Where rays pass through colliders, also when the ray begins inside.
namespace Kestrum::Nimbo::SimWorld::RaycastUtil {

struct IntersectInfo {
  rt::Vector3 Near;        // where the ray enters; behind its origin when that lies inside a box
  rt::Vector3 NearNormal;  // outwards
  rt::Vector3 Far;         // where it leaves
  rt::Vector3 FarNormal;   // inwards
};

// These return false, and a zero `info`, for a ray that misses.
bool TryIntersectBox(const rt::Ray& ray, const rt::Ref<rt::BoxCollider>& box, IntersectInfo& info);
bool TryIntersectSphere(const rt::Ray& ray, const rt::Ref<rt::SphereCollider>& sphere, IntersectInfo& info);

}  // namespace Kestrum::Nimbo::SimWorld::RaycastUtil
