#pragma once
#include <array>

#include "engine/math/Shapes.h"

namespace rt {
class Camera;
}

// Boxes, spheres, frusta and the planes around them: the plain values with which visibility is decided. A plane is four
// floats, its normal and w; a point p is on its inner side when Dot(normal, p) + w >= 0.
namespace Corvane::Math {

inline rt::Vector3 Min(rt::Vector3 a, rt::Vector3 b) {
  return {b.x < a.x ? b.x : a.x, b.y < a.y ? b.y : a.y, b.z < a.z ? b.z : a.z};
}
inline rt::Vector3 Max(rt::Vector3 a, rt::Vector3 b) {
  return {b.x > a.x ? b.x : a.x, b.y > a.y ? b.y : a.y, b.z > a.z ? b.z : a.z};
}

struct Box2D {
  rt::Vector2 center, extents;

  rt::Vector2 GetMin() const { return center - extents; }
  rt::Vector2 GetMax() const { return center + extents; }
  // The outline belongs to the box.
  bool Contains(rt::Vector2 position) const;
  // Returns the nearest point of the outline, also from inside; ties go to left, right, bottom and top in this order.
  rt::Vector2 GetClosestInSurface(rt::Vector2 position) const;
};

// A box along the axes by two corners. Compute kernels read the same six floats.
struct Box3D {
  rt::Vector3 minimum, maximum;

  Box3D() = default;
  Box3D(rt::Vector3 minimum, rt::Vector3 maximum) : minimum(minimum), maximum(maximum) {}
  explicit Box3D(const rt::Bounds& bounds) : minimum(bounds.Min()), maximum(bounds.Max()) {}
  operator rt::Bounds() const { return rt::Bounds::FromMinMax(minimum, maximum); }
  bool operator==(const Box3D&) const = default;

  rt::Vector3 GetCenter() const { return (minimum + maximum) * 0.5f; }
  rt::Vector3 GetSize() const { return maximum - minimum; }
  // Writes eight corners; bits 0, 1 and 2 of a corner's index choose the maximum of x, y and z.
  void GetCorners(rt::Vector3* corners) const;
  rt::Vector3 GetClosestPoint(rt::Vector3 point) const { return Min(Max(point, minimum), maximum); }
  // The sphere is its centre and radius.
  bool IsOverlapSphere(rt::Vector4 sphere) const;
  // Returns false when the box lies wholly behind one of the planes.
  bool IsOverlapVolume(const rt::Plane* planes, int plane_count) const;
  // The distance is 0 for a ray that starts inside, and for one that misses.
  bool RayTest(const rt::Ray& ray, float& distance) const;
  // Returns the part of the viewport that the corners span. Corners behind the camera count as any other.
  rt::Rect GetViewport(const rt::Camera& camera) const;

  void Merge(const Box3D& other) { *this = Merge(*this, other); }
  static Box3D Merge(const Box3D& lhs, const Box3D& rhs) {
    return {Min(lhs.minimum, rhs.minimum), Max(lhs.maximum, rhs.maximum)};
  }
  // Writes the union of at least one box, found by jobs, and waits for them.
  static void Merge(const Box3D* boxes, int box_count, Box3D* result);

  // These convert between the world and the box's own coordinates, which run from 0 to 1 across it. A local box is cut
  // to that range; on an axis along which this box is flat, it is 0.
  Box3D GetLocalBox(const Box3D& child) const;
  Box3D GetWorldBox(const Box3D& child) const;
  rt::Ray GetLocalRay(const rt::Ray& ray) const;
};
static_assert(sizeof(Box3D) == 24);

// A convex space between six planes that face inwards.
struct Volume {
  rt::Vector4 right, left, top, bottom, far, near;

  std::array<rt::Vector4, 6> GetPlanes() const { return {right, left, top, bottom, far, near}; }
  // Gives every normal the length 1, or 0 when it is next to nothing. No w changes.
  void Normalize();
  // Returns false when the box lies wholly behind one of the planes.
  bool IsOverlap(const Box3D& box) const;
};

// What a camera sees. Width and height are those of the near rectangle; a width of 0 or below marks an orthographic
// one.
struct Frustum {
  float width = 0, height = 0, near = 0, far = 0;

  Frustum() = default;
  // The field of view is vertical, in degrees.
  Frustum(float near, float far, float orthgraphicSize, float fieldOfView, float aspect, bool orthgraphic);
  explicit Frustum(const rt::Camera& camera);
  Frustum(rt::Vector4 v) : width(v.x), height(v.y), near(v.z), far(v.w) {}
  operator rt::Vector4() const { return {width, height, near, far}; }

  // Returns the planes in the camera's own space, with +z along the view.
  Volume GetVolume() const;
};

namespace Geometry {

enum class Relation { Contain = 0, Intersection = 1, Separation = 2 };

// Returns the plane through three points, with its normal along Cross(b - a, c - a), or all zero when they span no
// area.
rt::Plane PlaneThrough(rt::Vector3 a, rt::Vector3 b, rt::Vector3 c);

namespace Unsafe {
// Writes the six inward planes (left, right, bottom, top, near, far) of eight corners. The corners go round the near
// face from its lower left one to the lower right one and on, then round the far face in the same way.
void SetupPlane(const rt::Vector4* corners, rt::Plane* planes);
}  // namespace Unsafe

}  // namespace Geometry

struct Sphere {
  rt::Vector3 center;
  float radius = 0;

  Sphere() = default;
  Sphere(rt::Vector3 center, float radius) : center(center), radius(radius) {}
  Sphere(rt::Vector4 v) : center(v.XYZ()), radius(v.w) {}
  operator rt::Vector4() const { return {center.x, center.y, center.z, radius}; }

  // A point is on the surface when its squared distance differs from the squared radius by less than the threshold.
  Geometry::Relation RelationPoint(rt::Vector3 point, float threshold) const;
};

}  // namespace Corvane::Math
