/*
 * Projects points onto segments, tests sides and contacts, and pulls the ends towards a wanted
 * length. Project gives a position along the segment, 0 at the first end and 1 at the second, and
 * the nearest-point functions interpolate with it, clamped or not. The disc tests build on the
 * nearest point. Both ToLength methods change the ends in place through Pull and differ in the
 * lengths they leave alone.
 */
#include "rendering/corvane/math/Segment.h"

#include <limits>

namespace Corvane::Math {
namespace {

template <class V>
float Project(V a, V b, V point) {
  return Dot(point - a, b - a) / (b - a).SqrMagnitude();
}

// Lengths and sums of weights up to `tiny` are too small to divide by.
template <class V>
void Pull(V& a, V& b, float length, float weight0, float weight1, float compliance, float tiny) {
  // The ends share the error by weight: at 0 and 10, with length 6, weights 1 and 3 and no
  // compliance, they move to 1 and 7. Compliance enlarges only the divisor, so part of the error
  // stays.
  V along = b - a;
  float current = along.Magnitude(), sum = weight0 + weight1 + compliance;
  if (!(current > tiny) || sum <= tiny) return;
  V move = along * ((current - length) / sum / current);
  a += move * weight0;
  b -= move * weight1;
}

}  // namespace

rt::Vector3 Segment::GetPointOnLine(rt::Vector3 point) const { return rt::LerpUnclamped(A, B, Project(A, B, point)); }
rt::Vector3 Segment::GetPointOnSegment(rt::Vector3 point) const { return rt::Lerp(A, B, Project(A, B, point)); }

// The cross product is the area spanned with the segment, so dividing by the length leaves the
// distance. Without length this is 0 / 0, which compares as false.
bool Segment::InLine(rt::Vector3 point) const { return Cross(A - point, B - A).Magnitude() / GetLength() < 0.001f; }

bool Segment::InSegment(rt::Vector3 point) const {
  // Comparing with the squared length tests for a projection between 0 and 1 without dividing.
  float along = Dot(point - A, B - A);
  return InLine(point) && along > 0 && along < (B - A).SqrMagnitude();
}

bool Segment::SameSide(rt::Vector3 point0, rt::Vector3 point1) const {
  // In space, the same side means at most a right angle apart around the line; a point on the line
  // agrees with both sides.
  return Dot(Cross(point0 - A, B - A), Cross(point1 - A, B - A)) >= 0;
}

void Segment::ToLength(float length, float weight0, float weight1, float alpha, float deltaTime) {
  // With alpha 0.01 and a step of 0.1 the compliance is 1, as much as one unit of weight, so
  // weights 1 and 0 correct half the error.
  Pull(A, B, length, weight0, weight1, alpha / (deltaTime * deltaTime), std::numeric_limits<float>::denorm_min());
}

rt::Vector2 Segment2D::GetPointOnSegment(rt::Vector2 point) const { return rt::Lerp(A, B, Project(A, B, point)); }
float Segment2D::GetNormalizedProjectedLength(rt::Vector2 position) const { return Project(A, B, position); }

bool Segment2D::IsSameSide(rt::Vector2 point0, rt::Vector2 point1) const {
  // Opposite signs mean opposite sides; a point on the line gives 0 and so counts as the same
  // side.
  return Cross2(B - A, point0 - A) * Cross2(B - A, point1 - A) >= 0;
}

bool Segment2D::Intersection(rt::Vector2 center, float radius) const {
  return Distance(GetPointOnSegment(center), center) <= radius;
}

rt::Vector2 Segment2D::Collide(std::span<const rt::Vector2> points, std::span<const rt::Vector3> circles) {
  rt::Vector2 sum;
  int count = 0;
  for (size_t i = 1; i < points.size(); ++i) {
    for (rt::Vector3 circle : circles) {
      rt::Vector2 away = Segment2D{points[i - 1], points[i]}.GetPointOnSegment(circle.XY()) - circle.XY();
      float distance = away.Magnitude();
      // A piece through the centre gives no direction to push in and is passed over.
      if (!(distance > 1e-6f && circle.z > distance)) continue;
      // A circle of radius 2 whose centre is 1.5 from the piece adds a move of 0.5, pointing from
      // the centre to the piece.
      sum += away * (circle.z - distance) / distance;
      ++count;
    }
  }
  // With no contact the sum is returned undivided, as the count would be 0.
  return count ? sum / float(count) : sum;
}

void Segment2D::ToLength(float length, float weight0, float weight1, float alpha, float deltaTime) {
  if (std::abs(GetLength() - length) <= 1e-6f) return;
  // The larger limit also leaves a segment of at most 1e-6 in place, since its direction would be
  // mostly rounding.
  Pull(A, B, length, weight0, weight1, alpha / (deltaTime * deltaTime), 1e-6f);
}

}  // namespace Corvane::Math
