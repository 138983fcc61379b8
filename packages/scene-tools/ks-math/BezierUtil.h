#pragma once
#include <span>

#include "engine/scene/Transform.h"

namespace Kestrum::Nimbo::Math {

// Bezier curves of any degree. `tempPoints` is scratch, at most one shorter than the points; too few of either throw
// IndexOutOfRangeException.
struct BezierUtil {
  using Points = std::span<const rt::Vector3>;
  using Scratch = std::span<rt::Vector3>;
  using Transforms = std::span<const rt::Ref<rt::Transform>>;

  // Returns zero for no points.
  static rt::Vector3 GetPoint(float t, Points points, Scratch tempPoints);
  // Takes the first `length` points only.
  static rt::Vector3 GetPoint(float t, Points points, Scratch tempPoints, int length);
  // Returns a third of the derivative of the cubic curve from a1 over the handles c1 and c2 to a2.
  static rt::Vector3 EvaluateCubicCurveDerivative(rt::Vector3 a1, rt::Vector3 c1, rt::Vector3 c2, rt::Vector3 a2,
                                                  float t);
  static rt::Vector3 EvaluateCubicCurveDerivative(Points points, float t);
  // Spreads the outputs evenly from the curve's start to one step before its end.
  static void DrawCurve(Points inPoints, std::span<rt::Vector3> outPoints, Scratch tempPoints);
  static void DrawCurve(Points inPoints, Transforms outPoints, Scratch tempPoints);
  // Turns each about z towards the next, and the last as the line from the first to it runs, tilted by rotX and rotY.
  static void CheckLineRotation(Transforms points, rt::Vector3 axis, float rotX, float rotY);
};

}  // namespace Kestrum::Nimbo::Math
