/*
 * Tests boxes, spheres and frusta against points, rays and planes, and joins boxes or moves them
 * between world and local coordinates. A frustum is first turned into six inward planes with unit
 * normals. A box is then rejected only when the corner that reaches farthest inwards is still
 * behind one of the planes, so a box outside near an edge of the volume may be kept. Joining many
 * boxes is the one operation that uses jobs, and it waits for them before it returns.
 */
#include "rendering/corvane/core/Volumes.h"

#include <algorithm>
#include <limits>

#include "engine/core/Exception.h"
#include "engine/render/Camera.h"
#include "rendering/corvane/core/Core.h"

namespace Corvane::Math {
namespace {

// Pointers to members let one loop body serve x, y and z.
constexpr float rt::Vector3::*kAxes[] = {&rt::Vector3::x, &rt::Vector3::y, &rt::Vector3::z};
// A box thinner than this has no coordinates of its own along that axis.
constexpr float kFlat = 1e-11f;

// Halves the number of boxes. Index i writes what no other index reads, so both arrays may be the same.
struct MergeBoxesJob {
  const Box3D* boxes;
  Box3D* merged_boxes;
  int element_count;
  // With 5 boxes, indices 0 to 2 join 0 with 4, 1 with 3, and 2 with itself, so an odd count needs
  // no special case.
  void Execute(int i) const { merged_boxes[i] = Box3D::Merge(boxes[i], boxes[element_count - 1 - i]); }
};

}  // namespace

bool Box2D::Contains(rt::Vector2 position) const {
  rt::Vector2 min = GetMin(), max = GetMax();
  return position.x >= min.x && position.x <= max.x && position.y >= min.y && position.y <= max.y;
}

rt::Vector2 Box2D::GetClosestInSurface(rt::Vector2 position) const {
  rt::Vector2 min = GetMin(), max = GetMax();
  rt::Vector2 p{std::min(std::max(position.x, min.x), max.x), std::min(std::max(position.y, min.y), max.y)};
  // A point that clamping has moved was outside, and its clamped place is already on the outline.
  if (!rt::NearlyEqual(p, position)) return p;
  const rt::Vector2 sides[] = {{min.x, p.y}, {max.x, p.y}, {p.x, min.y}, {p.x, max.y}};
  // For a box from (-2, -1) to (2, 1) and the point (1.5, 0) these are 3.5, 0.5, 1 and 1, so the
  // answer is (2, 0).
  const float distances[] = {p.x - min.x, max.x - p.x, p.y - min.y, max.y - p.y};
  return sides[std::min_element(distances, distances + 4) - distances];
}

void Box3D::GetCorners(rt::Vector3* corners) const {
  for (int k = 0; k < 8; ++k)
    corners[k] = {(k & 1 ? maximum : minimum).x, (k & 2 ? maximum : minimum).y, (k & 4 ? maximum : minimum).z};
}

bool Box3D::IsOverlapSphere(rt::Vector4 sphere) const {
  return (GetClosestPoint(sphere.XYZ()) - sphere.XYZ()).SqrMagnitude() <= sphere.w * sphere.w;
}

bool Box3D::IsOverlapVolume(const rt::Plane* planes, int plane_count) const {
  rt::Vector3 center = GetCenter(), extents = GetSize() * 0.5f;
  for (int i = 0; i < plane_count; ++i) {
    rt::Vector3 normal = planes[i].normal;
    // The extents times the absolute normal tell how far the box reaches along it, so the sum is
    // the distance of the innermost corner.
    if (planes[i].DistanceTo(center) + Dot(extents, Max(normal, -normal)) < 0) return false;
  }
  return true;
}

bool Box3D::RayTest(const rt::Ray& ray, float& distance) const {
  distance = 0;
  // Starting at 0 leaves out what is behind the origin: for a box wholly behind, far turns
  // negative and near exceeds it.
  float near = 0, far = std::numeric_limits<float>::max();
  for (auto axis : kAxes) {
    float origin = ray.origin.*axis, direction = ray.direction.*axis;
    // A ray almost parallel to these two sides would divide by next to nothing, so its origin
    // alone decides.
    if (std::abs(direction) < 1e-6f) {
      if (origin < minimum.*axis || origin > maximum.*axis) return false;
      continue;
    }
    float t1 = (minimum.*axis - origin) / direction, t2 = (maximum.*axis - origin) / direction;
    near = std::max(near, std::min(t1, t2));
    far = std::min(far, std::max(t1, t2));
    if (near > far) return false;
  }
  distance = near;
  return true;
}

rt::Rect Box3D::GetViewport(const rt::Camera& camera) const {
  // These opposite starts give a box off the screen a size of 0 rather than a negative one:
  // corners with x from 1.2 to 1.5 leave both low.x and high.x at 1.
  rt::Vector3 corners[8], low = rt::Vector3::One(), high;
  GetCorners(corners);
  for (rt::Vector3 corner : corners) {
    rt::Vector3 point = camera.WorldToViewportPoint(corner);
    low = Min(low, point);
    high = Max(high, point);
  }
  low = Max(low, {});
  high = Min(high, rt::Vector3::One());
  return {low.x, low.y, high.x - low.x, high.y - low.y};
}

void Box3D::Merge(const Box3D* boxes, int box_count, Box3D* result) {
  if (box_count < 1) throw rt::ArgumentOutOfRangeException("box_count");
  rt::ScopedArray<Box3D> merged((box_count + 1) / 2, rt::NativeArrayOptions::UninitializedMemory);
  rt::JobHandle handle;
  // The handle makes each pass wait for the one before. The first reads the caller's boxes and the
  // later ones work in place: 5 boxes become 3, then 2. One or two boxes need no job.
  for (; box_count > 2; box_count = (box_count + 1) / 2, boxes = merged.data())
    handle = Core::ScheduleParallel(MergeBoxesJob{boxes, merged.data(), box_count}, (box_count + 1) / 2, handle);
  // The jobs write into an array that this method frees, and the last union reads their results,
  // so they must end here.
  handle.Complete();
  *result = Merge(boxes[0], boxes[box_count - 1]);
}

Box3D Box3D::GetLocalBox(const Box3D& child) const {
  Box3D local;
  for (auto axis : kAxes) {
    float size = GetSize().*axis;
    if (size < kFlat) continue;
    // In a box from 2 to 6, a child from 3 to 5 becomes 0.25 to 0.75.
    local.minimum.*axis = rt::Clamp01((child.minimum.*axis - minimum.*axis) / size);
    local.maximum.*axis = rt::Clamp01((child.maximum.*axis - minimum.*axis) / size);
  }
  return local;
}

Box3D Box3D::GetWorldBox(const Box3D& child) const {
  // Both corners start at the minimum, so a flat axis keeps that value and the others add their
  // share of the size.
  Box3D world(minimum, minimum);
  for (auto axis : kAxes) {
    float size = GetSize().*axis;
    if (size < kFlat) continue;
    world.minimum.*axis += size * child.minimum.*axis;
    world.maximum.*axis += size * child.maximum.*axis;
  }
  return world;
}

rt::Ray Box3D::GetLocalRay(const rt::Ray& ray) const {
  auto scaled = [size = GetSize()](rt::Vector3 v) { return rt::Vector3{v.x / size.x, v.y / size.y, v.z / size.z}; };
  // Only the origin is a place and gets shifted; the direction is just scaled.
  return rt::Ray::Towards(scaled(ray.origin - minimum), scaled(ray.direction));
}

void Volume::Normalize() {
  for (rt::Vector4* plane : {&right, &left, &top, &bottom, &far, &near}) {
    rt::Vector3 normal = plane->XYZ().Normalized();
    *plane = {normal.x, normal.y, normal.z, plane->w};
  }
}

bool Volume::IsOverlap(const Box3D& box) const {
  for (rt::Vector4 plane : GetPlanes()) {
    rt::Vector3 normal = plane.XYZ(), farthest;
    for (auto axis : kAxes) farthest.*axis = (normal.*axis >= 0 ? box.maximum : box.minimum).*axis;
    if (Dot(normal, farthest) + plane.w < 0) return false;
  }
  return true;
}

Frustum::Frustum(float near, float far, float orthgraphicSize, float fieldOfView, float aspect, bool orthgraphic)
    : near(near), far(far) {
  height = orthgraphic ? 2 * orthgraphicSize : 2 * near * std::tan(fieldOfView * rt::kDegToRad / 2);
  // The width needs the height first. An orthographic size of 5 with aspect 2 gives height 10 and
  // width -20, whose sign tells GetVolume which planes to build.
  width = (orthgraphic ? -height : height) * aspect;
}

Frustum::Frustum(const rt::Camera& camera)
    : Frustum(camera.GetNearClipPlane(), camera.GetFarClipPlane(), camera.GetOrthographicSize(),
              camera.GetFieldOfView(), camera.GetAspect(), camera.GetIsOrthographic()) {}

Volume Frustum::GetVolume() const {
  auto side = [&](float x, float y, float size) {
    // Perspective sides pass through the camera at the origin, so their w is 0, and the right one
    // also holds (width / 2, 0, near). Orthographic sides stand half the size away from the axis.
    return width > 0 ? rt::Vector4{x * near, y * near, size / 2, 0} : rt::Vector4{x, y, 0, size / 2};
  };
  Volume volume{.right = side(-1, 0, std::abs(width)),
                .left = side(1, 0, std::abs(width)),
                .top = side(0, -1, height),
                .bottom = side(0, 1, height),
                .far = {0, 0, -1, far},
                .near = {0, 0, 1, -near}};
  volume.Normalize();
  return volume;
}

rt::Plane Geometry::PlaneThrough(rt::Vector3 a, rt::Vector3 b, rt::Vector3 c) {
  rt::Vector3 normal = Cross(b - a, c - a).Normalized();
  // This w puts a itself at distance 0.
  return {normal, -Dot(normal, a)};
}

void Geometry::Unsafe::SetupPlane(const rt::Vector4* corners, rt::Plane* planes) {
  // The order within a row turns the normal inwards; swapping two of its corners would flip the
  // plane.
  constexpr int kFaces[6][3] = {{0, 3, 7}, {6, 2, 1}, {0, 4, 5}, {3, 2, 7}, {0, 1, 2}, {4, 7, 5}};
  for (auto& [a, b, c] : kFaces) *planes++ = PlaneThrough(corners[a].XYZ(), corners[b].XYZ(), corners[c].XYZ());
}

Geometry::Relation Sphere::RelationPoint(rt::Vector3 point, float threshold) const {
  // The threshold applies to squared lengths: with radius 2, a point 1.9 from the centre has a
  // depth of 0.39.
  float depth = radius * radius - (point - center).SqrMagnitude();
  if (std::abs(depth) < threshold) return Geometry::Relation::Intersection;
  return depth > 0 ? Geometry::Relation::Contain : Geometry::Relation::Separation;
}

}  // namespace Corvane::Math
