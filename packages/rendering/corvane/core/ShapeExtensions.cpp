/*
 * Takes projection matrices apart, carries boxes and planes through matrices, tests boxes against
 * other shapes, and works on rectangles and pictures. The functions share no state and answer
 * through return values, references or the caller's buffers. SetupCorners fixes the corner order
 * that the box transform builds on, and PlaneTest decides the volume test.
 */
#include "rendering/corvane/core/ShapeExtensions.h"

#include "rendering/corvane/core/VectorExtensions.h"

namespace Corvane {

using Vector3Extension::Abs;

// Solves the clip equations for the edges: m00 * x + m03 is -1 at the left and 1 at the right. The
// view looks along -z, so depths change sign: m22 = -1 and m23 = -2 give near = 1 and far = 3.
void Matrix4x4Extension::ResolveOrthoProperties(const rt::Matrix4x4& m, float& left, float& right, float& bottom,
                                                float& top, float& near, float& far) {
  left = (-1 - m.At(0, 3)) / m.At(0, 0);
  right = (1 - m.At(0, 3)) / m.At(0, 0);
  bottom = (-1 - m.At(1, 3)) / m.At(1, 1);
  top = (1 - m.At(1, 3)) / m.At(1, 1);
  near = (m.At(2, 3) + 1) / m.At(2, 2);
  far = (m.At(2, 3) - 1) / m.At(2, 2);
}

// Depth is divided by w = -z here: m22 = -2 and m23 = -3 give near = -3 / -3 = 1 and far = -3 / -1
// = 3. The factor 114.59 doubles the half angle and turns it into degrees, so m11 = 1 means 90.
void Matrix4x4Extension::ResolvePerspectivePropertices(const rt::Matrix4x4& m, float& near, float& far, float& fov,
                                                       float& aspect) {
  near = m.At(2, 3) / (m.At(2, 2) - 1);
  far = m.At(2, 3) / (m.At(2, 2) + 1);
  fov = std::atan(1 / m.At(1, 1)) * 114.59156f;
  aspect = m.At(1, 1) / m.At(0, 0);
}

rt::Matrix4x4 Matrix4x4Extension::FastInverse(const rt::Matrix4x4& m) {
  rt::Matrix4x4 inverse = rt::Matrix4x4::Identity();
  for (int i = 0; i < 3; ++i) {
    rt::Vector3 axis = m.GetColumn(i).XYZ();
    // The inverse of a rotation is its transpose, so columns become rows. The move is undone along
    // each turned axis. Any scale in the matrix would break this.
    inverse.SetRow(i, {axis.x, axis.y, axis.z, -Dot(axis, m.GetPosition())});
  }
  return inverse;
}

rt::Plane Matrix4x4Extension::MultiplyPlane(const rt::Matrix4x4& m, const rt::Plane& plane) {
  rt::Vector3 normal = m.MultiplyVector(plane.normal).Normalized();
  // Moves a point of the plane, which lies at normal * -distance if the normal has unit length,
  // and measures the new distance from it.
  return {normal, -Dot(normal, m.MultiplyPoint3x4(plane.normal * -plane.distance))};
}

rt::Bounds Matrix4x4Extension::Multiply(const rt::Matrix4x4& m, const rt::Bounds& box) {
  rt::Vector4 corners[8];
  BoundsExtension::SetupCorners(box, corners);
  // Starts inside out, so that the first corner merged sets both ends.
  Math::Box3D around(rt::Vector3::One() * INFINITY, rt::Vector3::One() * -INFINITY);
  for (rt::Vector4 corner : corners) {
    corner = m * corner;
    rt::Vector3 point = corner.XYZ() / (corner.w != 0 ? corner.w : 1);
    around.Merge({point, point});
  }
  return around;
}

Math::Volume Matrix4x4Extension::Multiply(const rt::Matrix4x4& m, const Math::Volume& v) {
  // Planes need the inverse transpose to keep their dot product with moved points, so the matrix
  // must be invertible.
  rt::Matrix4x4 n = m.Inverse().Transposed();
  return {n * v.right, n * v.left, n * v.top, n * v.bottom, n * v.far, n * v.near};
}

void BoundsExtension::SetupCorners(const rt::Bounds& box, rt::Vector3* corners) {
  rt::Vector3 min = box.Min(), max = box.Max();
  // Adding 1 before testing bit 2 makes x run min, max, max, min while y runs min, min, max, max,
  // which walks round the face instead of zigzagging.
  for (int i = 0; i < 8; ++i) corners[i] = {(i + 1) & 2 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z};
}
void BoundsExtension::SetupCorners(const rt::Bounds& box, rt::Vector4* corners) {
  rt::Vector3 points[8];
  SetupCorners(box, points);
  for (rt::Vector3 point : points) *corners++ = {point.x, point.y, point.z, 1};
}

rt::Bounds BoundsExtension::Transform(const rt::Bounds& box, const rt::Matrix4x4& m) {
  return Transform(box, m.GetColumn(0), m.GetColumn(1), m.GetColumn(2), m.GetColumn(3));
}
rt::Bounds BoundsExtension::Transform(const rt::Bounds& box, rt::Vector4 c0, rt::Vector4 c1, rt::Vector4 c2,
                                      rt::Vector4 c3) {
  // Absolute columns add up how far the turned box reaches along each axis. A quarter turn about z
  // makes extents (2, 1, 1) into (1, 2, 1).
  return {box.center + c3.XYZ(),
          Abs(c0.XYZ()) * box.extents.x + Abs(c1.XYZ()) * box.extents.y + Abs(c2.XYZ()) * box.extents.z};
}

int BoundsExtension::PlaneTest(const rt::Bounds& box, const rt::Plane& plane) {
  // The reach is the half-size of the box measured along the normal. A box that just touches the
  // plane gives 0.
  float distance = plane.DistanceTo(box.center), reach = Dot(Abs(plane.normal), box.extents);
  return distance > reach ? 1 : distance < -reach ? -1 : 0;
}
bool BoundsExtension::PlaneOutside(const rt::Bounds& box, const rt::Plane& plane) {
  // Looks at the corner farthest along the normal. Touching from the negative side is not enough.
  return plane.DistanceTo(box.center) + Dot(Abs(plane.normal), box.extents) > 0;
}
bool BoundsExtension::IsOverlapSphere(const rt::Bounds& box, rt::Vector4 sphere) {
  return (box.ClosestPoint(sphere.XYZ()) - sphere.XYZ()).SqrMagnitude() <= sphere.w * sphere.w;
}
bool BoundsExtension::IsOverlapVolume(const rt::Bounds& box, const Math::Volume& volume) {
  // Rejects a box only if it lies wholly behind a single plane. A true result therefore means that
  // no plane rules the box out, not that the two surely meet.
  return std::ranges::none_of(volume.GetPlanes(), [&](rt::Vector4 p) { return PlaneTest(box, {p.XYZ(), p.w}) < 0; });
}

rt::Vector3 BoundsExtension::GetClosestSurfacePoint(const rt::Bounds& box, rt::Vector3 point) {
  rt::Vector3 local = point - box.center, closest = Math::Min(Math::Max(local, -box.extents), box.extents);
  if (NearlyEqual(local, closest)) {
    // Clamping changed nothing, so the point is inside and goes to the nearest face. With extents
    // of 1, local (0.2, 0.9, 0) has gaps 0.8, 0.1 and 1, and y becomes 1. A coordinate of 0 goes
    // to the negative face.
    rt::Vector3 gap = Abs(Abs(local) - box.extents);
    auto axis = gap.x < gap.y && gap.x < gap.z ? &rt::Vector3::x : gap.y < gap.z ? &rt::Vector3::y : &rt::Vector3::z;
    closest.*axis = local.*axis > 0 ? box.extents.*axis : -(box.extents.*axis);
  }
  return box.center + closest;
}

RectCompareResult RectExtension::Compare(const rt::Rect& r0, const rt::Rect& r1) {
  rt::Vector2 low = r1.Min() - r0.Min(), high = r0.Max() - r1.Max();
  if (std::min({low.x, low.y, high.x, high.y}) > 0) return RectCompareResult::Contain;
  if (std::max({low.x, low.y, high.x, high.y}) < 0) return RectCompareResult::Becontained;
  // A gap on an axis makes one offset larger than the wider side: 0 to 2 against 3 to 4 has
  // offsets 3 and -2, and 3 > 2.
  bool apart = std::max(std::abs(low.x), std::abs(high.x)) > std::max(r0.width, r1.width) ||
               std::max(std::abs(low.y), std::abs(high.y)) > std::max(r0.height, r1.height);
  return apart ? RectCompareResult::Separation : RectCompareResult::Intersect;
}

rt::Rect RectExtension::Normalized(const rt::Rect& r, float width, float height) {
  float x = 1 / width, y = 1 / height;
  return {r.x * x, r.y * y, r.width * x, r.height * y};
}

void RectExtension::GetCorners(const rt::Rect& r, std::span<rt::Vector2> corners, int index) {
  rt::CheckRange(index, 4, corners.size());
  rt::Vector2 min, max;
  GetMinMax(r, min, max);
  for (rt::Vector2 corner : {min, {min.x, max.y}, max, {max.x, min.y}}) corners[index++] = corner;
}

void RectExtension::GetMinMax(const rt::Rect& r, rt::Vector2& min, rt::Vector2& max) {
  // Flips y: y = 0.1 with height 0.3 spans 0.6 to 0.9. SetMinMax reverses this.
  min = {r.x, 1 - r.y - r.height};
  max = {r.x + r.width, 1 - r.y};
}

rt::Rect RectExtension::Merge(const rt::Rect& a, const rt::Rect& b) {
  float x = std::min(a.x, b.x), y = std::max(a.y, b.y);
  // The height runs from the higher top to the lower bottom: tops 5 and 4 with heights 2 and 3
  // give 5 - 1 = 4.
  return {x, y, std::max(a.Max().x, b.Max().x) - x, y - std::min(a.y - a.height, b.y - b.height)};
}

rt::Color UnsafeColorUtility::Sample(const rt::Color* colors, rt::Vector2 uv, rt::Vector2Int size, bool linear) {
  auto texel = [](float place, int count) { return std::clamp(rt::ToInt(place - 0.5f / count), 0, count - 1); };
  // The linear lookup also asks for x + 1 and y + 1, so at the last column or row the edge texel
  // is blended with itself.
  auto at = [&](int x, int y) { return colors[std::min(x, size.x - 1) + std::min(y, size.y - 1) * size.x]; };
  rt::Vector2 place{uv.x * size.x, uv.y * size.y};
  int x = texel(place.x, size.x), y = texel(place.y, size.y);
  if (!linear) return at(x, y);
  auto row = [&](int y) { return Lerp(at(x, y), at(x + 1, y), place.x - x); };
  return Lerp(row(y), row(y + 1), place.y - y);
}

rt::Color ColorExtension::Sample(const rt::NativeArray<rt::Color>& colors, rt::Vector2 uv, rt::Vector2Int size,
                                 bool linear) {
  // Multiplies in 64 bits, since a large size could overflow an int and slip past the check. The
  // lookup below does no bounds check against the array.
  if (size.x < 1 || size.y < 1 || int64_t{size.x} * size.y > colors.GetLength()) throw rt::IndexOutOfRangeException();
  return UnsafeColorUtility::Sample(colors.data(), uv, size, linear);
}

}  // namespace Corvane
