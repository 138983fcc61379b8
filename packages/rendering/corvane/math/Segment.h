#pragma once
#include <span>

#include "engine/math/Vector.h"

// Straight pieces between two points. Projections onto one without length are not finite.
//
// ToLength is one step of a constraint that pulls the ends to a distance. A weight is an inverse mass, so 0 pins its
// end; alpha is the compliance, and 0 is rigid.
namespace Corvane::Math {

// Positive when b lies counter-clockwise from a.
inline float Cross2(rt::Vector2 a, rt::Vector2 b) { return a.x * b.y - a.y * b.x; }

struct Segment {
  rt::Vector3 A, B;

  rt::Vector3 GetCenter() const { return (A + B) * 0.5f; }
  float GetLength() const { return Distance(A, B); }
  // Moves B.
  void SetLength(float value) { B = A + (B - A).Normalized() * value; }

  rt::Vector3 GetPointOnLine(rt::Vector3 point) const;
  rt::Vector3 GetPointOnSegment(rt::Vector3 point) const;
  float GetDistanceToLine(rt::Vector3 point) const { return Distance(point, GetPointOnLine(point)); }
  // Tells whether the point is nearer to the line than 0.001.
  bool InLine(rt::Vector3 point) const;
  // The ends themselves are not in the segment.
  bool InSegment(rt::Vector3 point) const;
  bool SameSide(rt::Vector3 point0, rt::Vector3 point1) const;

  void ToLength(float length, float weight0 = 1, float weight1 = 0, float alpha = 0, float deltaTime = 1);
};

struct Segment2D {
  rt::Vector2 A, B;

  rt::Vector2 GetCenter() const { return (A + B) * 0.5f; }
  rt::Vector2 GetVector() const { return B - A; }
  rt::Vector2 GetDirection() const { return GetVector().Normalized(); }
  float GetLength() const { return GetVector().Magnitude(); }
  float GetLength2() const { return GetVector().SqrMagnitude(); }
  // Moves B.
  void SetLength(float value) { B = A + GetDirection() * value; }

  rt::Vector2 GetPointOnSegment(rt::Vector2 point) const;
  // Returns 0 beside A and 1 beside B, and goes on beyond them.
  float GetNormalizedProjectedLength(rt::Vector2 position) const;
  // Compares `diff` with the distance to the line times the segment's length.
  bool InLine(rt::Vector2 position, float diff) const { return std::abs(Cross2(B - A, position - A)) < diff; }
  bool IsSameSide(rt::Vector2 point0, rt::Vector2 point1) const;

  // Tells whether the segment touches the disc.
  bool Intersection(rt::Vector2 center, float radius) const;
  static bool Intersection(rt::Vector2 p1, rt::Vector2 p2, rt::Vector2 center, float radius) {
    return Segment2D{p1, p2}.Intersection(center, radius);
  }
  // Returns the mean of the moves that take each piece of a polyline out of each circle (x, y, radius) that it cuts.
  static rt::Vector2 Collide(std::span<const rt::Vector2> points, std::span<const rt::Vector3> circles);

  // Does nothing within 1e-6 of the length.
  void ToLength(float length, float weight0 = 1, float weight1 = 0, float alpha = 0, float deltaTime = 1);
};

}  // namespace Corvane::Math
