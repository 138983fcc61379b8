#pragma once
#include <limits>

#include "engine/math/Shapes.h"
#include "engine/scene/Transform.h"

// Where a ray meets a plane. A plane behind the ray's origin has a negative distance, one along the ray an endless one.
// A transform stands for the plane through its position, which it looks up from.
namespace Kestrum::Nimbo::SimWorld::PlaneUtil {

// In units of the direction's length.
inline float GetDistanceToPlane(rt::Vector3 rayOrigin, rt::Vector3 rayDirection, rt::Vector3 planeOrigin,
                                rt::Vector3 planeNormal) {
  const float towards = rt::Dot(rayDirection, planeNormal);
  if (towards == 0) return std::numeric_limits<float>::infinity();
  return rt::Dot(planeOrigin - rayOrigin, planeNormal) / towards;
}
inline float GetDistanceToPlane(const rt::Ray& ray, rt::Vector3 planeOrigin, rt::Vector3 planeNormal) {
  return GetDistanceToPlane(ray.origin, ray.direction, planeOrigin, planeNormal);
}
inline float GetDistanceToPlane(const rt::Ray& ray, const rt::Ref<rt::Transform>& trans) {
  return GetDistanceToPlane(ray, trans->GetPosition(), trans->GetUp());
}
// Takes the plane's distance as that of the plane from the world's origin along its normal: the opposite of what
// rt::Plane means by it.
inline float GetDistanceToPlane(const rt::Ray& ray, const rt::Plane& plane) {
  return GetDistanceToPlane(ray, plane.normal * plane.distance, plane.normal);
}

inline rt::Vector3 GetPointToPlane(rt::Vector3 rayOrigin, rt::Vector3 rayDirection, rt::Vector3 planeOrigin,
                                   rt::Vector3 planeNormal) {
  return rayOrigin + rayDirection * GetDistanceToPlane(rayOrigin, rayDirection, planeOrigin, planeNormal);
}
inline rt::Vector3 GetPointToPlane(const rt::Ray& ray, rt::Vector3 planeOrigin, rt::Vector3 planeNormal) {
  return ray.GetPoint(GetDistanceToPlane(ray, planeOrigin, planeNormal));
}
inline rt::Vector3 GetPointToPlane(const rt::Ray& ray, const rt::Ref<rt::Transform>& trans) {
  return ray.GetPoint(GetDistanceToPlane(ray, trans));
}
inline rt::Vector3 GetPointToPlane(const rt::Ray& ray, const rt::Plane& plane) {
  return ray.GetPoint(GetDistanceToPlane(ray, plane));
}

}  // namespace Kestrum::Nimbo::SimWorld::PlaneUtil
