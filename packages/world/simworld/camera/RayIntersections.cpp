/*
 * Computes where a ray enters and leaves a box or a sphere, from the colliders' geometry alone and
 * without a physics query. The box is cut as three pairs of parallel sides in its own space, the
 * sphere by the ray's distance from its centre. Both clear the result first and fill it only for a
 * hit.
 */
#include "world/simworld/camera/RayIntersections.h"

#include <algorithm>
#include <array>

#include "engine/core/Exception.h"

namespace Kestrum::Nimbo::SimWorld {

bool RaycastUtil::TryIntersectBox(const rt::Ray& ray, const rt::Ref<rt::BoxCollider>& box, IntersectInfo& info) {
  info = {};
  // In the box's own space it is upright, and distances along the ray are the same.
  const rt::Ref<rt::Transform>& frame = box->GetTransform();
  const rt::Vector3 origin = frame->InverseTransformPoint(ray.origin);
  // Not normalized, which keeps distances valid in both spaces: in a box scaled by 2, a side 4
  // units away is 2 away here, and a direction of length 1 has length 0.5, so 2 / 0.5 is 4 again.
  const rt::Vector3 direction = frame->InverseTransformVector(ray.direction);
  const rt::Vector3 min = box->GetCenter() - box->GetSize() / 2, max = box->GetCenter() + box->GetSize() / 2;
  constexpr float rt::Vector3::*kAxes[] = {&rt::Vector3::x, &rt::Vector3::y, &rt::Vector3::z};
  // Along an axis that the ray does not follow, the distances are infinite.
  float enter[3], leave[3];
  for (int i = 0; i < 3; ++i) {
    float rt::Vector3::*axis = kAxes[i];
    float a = min.*axis - origin.*axis, b = max.*axis - origin.*axis;
    // Handled apart, since an origin on a side would give 0 / 0 below.
    if (direction.*axis == 0) {
      // It may run along a side.
      if (a > 0 || b < 0) return false;
      enter[i] = -std::numeric_limits<float>::infinity();
      leave[i] = -enter[i];
      continue;
    }
    a /= direction.*axis;
    b /= direction.*axis;
    // A ray against the axis meets the upper side first: from 5 towards sides at 1 and 3, the
    // distances are 4 and 2.
    enter[i] = std::min(a, b);
    leave[i] = std::max(a, b);
  }
  // The ray is inside while it is between all three pairs: 2 to 6 and 3 to 9 leave 3 to 6. A
  // negative nearest means that it begins inside.
  const float nearest = *std::max_element(enter, enter + 3), farthest = *std::min_element(leave, leave + 3);
  if (nearest > farthest || farthest < 0) return false;

  auto againstRay = [&](const float* distances, float distance) {
    // Exact comparison works because the distance was copied from this array. At an edge, the
    // first axis wins.
    long i = std::find(distances, distances + 3, distance) - distances;
    if (i == 3) throw rt::InvalidOperationException();
    const rt::Vector3 normal = std::array{frame->GetRight(), frame->GetUp(), frame->GetForward()}[size_t(i)];
    return rt::Dot(ray.direction, normal) >= 0 ? -normal : normal;
  };
  info = {ray.GetPoint(nearest), againstRay(enter, nearest), ray.GetPoint(farthest), againstRay(leave, farthest)};
  return true;
}

bool RaycastUtil::TryIntersectSphere(const rt::Ray& ray, const rt::Ref<rt::SphereCollider>& sphere,
                                     IntersectInfo& info) {
  info = {};
  const rt::Vector3 center = sphere->GetBounds().center, way = center - ray.origin;
  // This is the distance to the point nearest the centre, which requires a direction of length 1.
  const float middle = rt::Dot(way, ray.direction);
  const float size = sphere->GetBounds().extents.x;
  // Here `radius` is the square of the radius, to compare with the squared distance from the axis.
  const float offAxis = way.SqrMagnitude() - middle * middle, radius = size * size;
  if (middle < 0 || offAxis > radius) return false;
  // With the centre 10 ahead and 3 aside and a radius of 5, half is the root of 25 - 9, so the ray
  // is inside from 6 to 14.
  const float half = std::sqrt(radius - offAxis), leave = middle + half;
  // For a ray that begins inside, the near point becomes the far one, unlike with a box.
  const float enter = middle - half < 0 ? leave : middle - half;
  if (enter < 0) return false;
  info.Near = ray.GetPoint(enter);
  info.Far = ray.GetPoint(leave);
  info.NearNormal = (info.Near - center).Normalized();
  info.FarNormal = (center - info.Far).Normalized();
  return true;
}

}  // namespace Kestrum::Nimbo::SimWorld
