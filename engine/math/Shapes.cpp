/*
 * Answers questions about boxes, planes and rays: what contains, touches or is hit by what. A box
 * is kept as centre and extents, and the methods that need corners go through Min and Max.
 * Contains rests on ClosestPoint, and growing by a box rests on growing by a point.
 */
#include "engine/math/Shapes.h"

#include "engine/core/Describe.h"

namespace rt {

static Vector3 Min(Vector3 a, Vector3 b) { return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)}; }
static Vector3 Max(Vector3 a, Vector3 b) { return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)}; }

// Clamping leaves a point unchanged just when it is inside, so the border counts as inside.
bool Bounds::Contains(Vector3 p) const { return ClosestPoint(p) == p; }
bool Bounds::Intersects(const Bounds& o) const {
  Vector3 way = center - o.center, reach = extents + o.extents;
  return std::abs(way.x) <= reach.x && std::abs(way.y) <= reach.y && std::abs(way.z) <= reach.z;
}
// Within Bounds its own Min and Max hide the functions above, hence the `rt::`.
Vector3 Bounds::ClosestPoint(Vector3 p) const { return rt::Max(Min(), rt::Min(Max(), p)); }
void Bounds::Encapsulate(Vector3 p) { *this = FromMinMax(rt::Min(Min(), p), rt::Max(Max(), p)); }
void Bounds::Encapsulate(const Bounds& o) {
  Encapsulate(o.Min());
  Encapsulate(o.Max());
}

// The distance is the negated height of the plane along its normal: normal (0, 1, 0) through (0,
// 2, 0) gives -2.
Plane Plane::Through(Vector3 normal, Vector3 point) {
  normal = normal.Normalized();
  return {normal, -Dot(normal, point)};
}
bool Plane::Raycast(const Ray& ray, float& enter) const {
  float speed = Dot(ray.direction, normal);
  if (Approximately(speed, 0)) {
    enter = 0;
    return false;
  }
  // Counted in lengths of the ray's direction. For a plane behind the origin it is negative, and
  // the result is false although `enter` is set.
  enter = -DistanceTo(ray.origin) / speed;
  return enter > 0;
}

// Narrows the stretch of the ray that lies between the box's two faces on each axis; a hit needs
// some stretch left that is not wholly behind the origin. From inside the box `enter` is negative.
bool Raycast(const Bounds& bounds, const Ray& ray, float& enter) {
  float from = -std::numeric_limits<float>::infinity(), to = std::numeric_limits<float>::infinity();
  const float *origin = &ray.origin.x, *direction = &ray.direction.x;
  Vector3 min = bounds.Min(), max = bounds.Max();
  for (int axis = 0; axis < 3; ++axis) {
    float low = (&min.x)[axis], high = (&max.x)[axis];
    // A ray parallel to these faces never crosses them, so it only has to start between them.
    // Dividing could give 0 / 0 here.
    if (direction[axis] == 0) {
      if (origin[axis] < low || origin[axis] > high) return false;
      continue;
    }
    // A negative direction swaps near and far, which the min and max below sort out. Faces at 1
    // and 3 seen from 4 along -1 give 3 and 1.
    float a = (low - origin[axis]) / direction[axis], b = (high - origin[axis]) / direction[axis];
    from = std::max(from, std::min(a, b));
    to = std::min(to, std::max(a, b));
  }
  enter = from;
  return from <= to && to >= 0;
}

RT_CLASS(Rect, RT_FIELD(x), RT_FIELD(y), RT_FIELD(width), RT_FIELD(height));
RT_CLASS(RectInt, RT_FIELD(x), RT_FIELD(y), RT_FIELD(width), RT_FIELD(height));
RT_CLASS(Bounds, RT_FIELD(center), RT_FIELD(extents), RT_PROPERTY(Size).As("size"));
RT_CLASS(BoundsInt, RT_FIELD(position), RT_FIELD(size));
RT_CLASS(Ray, RT_FIELD(origin), RT_FIELD(direction));
RT_CLASS(Plane, RT_FIELD(normal), RT_FIELD(distance));

}  // namespace rt
