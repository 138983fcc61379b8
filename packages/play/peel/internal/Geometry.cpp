/*
 * Finds how a sphere meets a triangle. CrossSphere gathers three signs, as each misses some cases:
 * the surface may cross an edge, a corner may lie inside, or the sphere may reach the middle
 * without coming to an edge. Each edge goes through Segment, which first crosses the endless line
 * and then drops points beyond the ends.
 */
#include "play/peel/internal/Geometry.h"

namespace App::Main::TinyModule::Peel::Internal {

using rt::Vector3;

bool Segment::GetLineCrossSphere(Vector3 center, float radius, Vector3& crossPoint0, Vector3& crossPoint1) const {
  const Vector3 nearest = GetLinePoint(center);
  const float squaredHalf = radius * radius - (nearest - center).SqrMagnitude();
  const Vector3 half = GetDirection() * std::sqrt(std::max(squaredHalf, 0.0f));
  crossPoint0 = nearest - half;
  crossPoint1 = nearest + half;
  return squaredHalf >= 0;
}

bool Segment::IsInLine(Vector3 point) const {
  return Cross(Point0 - point, GetVector()).Magnitude() < 0.001f * GetVector().Magnitude();
}

bool Segment::IsInSegment(Vector3 point) const {
  const float along = Dot(point - Point0, GetVector());
  return along > 0 && along < GetVector().SqrMagnitude() && IsInLine(point);
}

int32_t Segment::GetSegmentCrossSphere(Vector3 center, float radius, Vector3& crossPoint0, Vector3& crossPoint1) const {
  if (!GetLineCrossSphere(center, radius, crossPoint0, crossPoint1)) return 0;
  if (IsInSegment(crossPoint0)) return 1 + (crossPoint1 != crossPoint0 && IsInSegment(crossPoint1));
  // A single hit moves to the front, so crossPoint0 is the valid one whenever the count is 1.
  crossPoint0 = crossPoint1;
  return IsInSegment(crossPoint0);
}

bool Triangle::Contains(Vector3 point) const {
  const Vector3 a = Point0 - point, b = Point1 - point, c = Point2 - point, u = Cross(a, b), v = Cross(b, c),
                w = Cross(c, a);
  // Inside, the three products point the same way. On an edge one of them is zero, so the rim does
  // not count. The point has to lie in the triangle's plane already.
  return Dot(u, v) > 0 && Dot(v, w) > 0 && Dot(u, w) > 0;
}

Triangle::CrossSphereInfo Triangle::CrossSphere(Vector3 center, float radius) const {
  CrossSphereInfo info;
  const Vector3 corners[] = {Point0, Point1, Point2, Point0};
  for (int k = 0; k < 3; ++k) {
    info.ValidCrossCount[k] = Segment{corners[k], corners[k + 1]}.GetSegmentCrossSphere(
        center, radius, info.CrossPoint[2 * k], info.CrossPoint[2 * k + 1]);
    info.ContainPoint[k] = (corners[k] - center).SqrMagnitude() < radius * radius;
  }
  // Normalized() would take the normal of a tiny triangle for none, and the centre for a point of its plane.
  const Vector3 normal = GetNormal();
  if (normal.SqrMagnitude() == 0) return info;
  info.Point = center - normal * (Dot(normal, center - Point0) / normal.SqrMagnitude());
  info.IsIncludePoint = radius * radius > (center - info.Point).SqrMagnitude() && Contains(info.Point);
  return info;
}

}  // namespace App::Main::TinyModule::Peel::Internal
