/*
 * Evaluates Bezier curves by repeated interpolation and lays points or transforms along them. Both
 * DrawCurve overloads sample through the same GetPoint, which works in the caller's scratch, so no
 * state is kept between calls. CheckLineRotation reads the positions it finds, so the transforms
 * have to be placed first.
 */
#include "scene-tools/ks-math/BezierUtil.h"

#include "scene-tools/ks-math/VectorMath.h"

namespace Kestrum::Nimbo::Math {
namespace {

using rt::Vector3;

void Require(bool isEnough) {
  if (!isEnough) throw rt::IndexOutOfRangeException("There are too few points.");
}

}  // namespace

Vector3 BezierUtil::GetPoint(float t, Points points, Scratch tempPoints) {
  if (points.empty()) return {};
  Require(tempPoints.size() + 1 >= points.size());
  // Each pass turns n points into n - 1 blends of neighbours. The first reads the input; later
  // ones work in place, as slot i is written only after slots i and i + 1 were read. For (0, 0),
  // (2, 4), (4, 0) and t = 0.75 they give (1.5, 3), (3.5, 1), then (3, 1.5).
  for (; points.size() > 1; points = tempPoints.first(points.size() - 1))
    for (size_t i = 0; i + 1 < points.size(); ++i) tempPoints[i] = points[i] * (1 - t) + points[i + 1] * t;
  return points[0];
}

Vector3 BezierUtil::GetPoint(float t, Points points, Scratch tempPoints, int length) {
  if (points.size() <= 1) return GetPoint(t, points, tempPoints);
  Require(length >= 0 && length <= std::ssize(points));
  return GetPoint(t, points.first(length), tempPoints);
}

Vector3 BezierUtil::EvaluateCubicCurveDerivative(Vector3 a1, Vector3 c1, Vector3 c2, Vector3 a2, float t) {
  return (c1 - a1) * ((1 - t) * (1 - t)) + (c2 - c1) * (2 * (1 - t) * t) + (a2 - c2) * (t * t);
}

Vector3 BezierUtil::EvaluateCubicCurveDerivative(Points points, float t) {
  Require(points.size() >= 4);
  return EvaluateCubicCurveDerivative(points[0], points[1], points[2], points[3], t);
}

void BezierUtil::DrawCurve(Points inPoints, std::span<Vector3> outPoints, Scratch tempPoints) {
  for (size_t i = 0; i < outPoints.size(); ++i)
    outPoints[i] = GetPoint(float(i) / outPoints.size(), inPoints, tempPoints);
}

void BezierUtil::DrawCurve(Points inPoints, Transforms outPoints, Scratch tempPoints) {
  for (size_t i = 0; i < outPoints.size(); ++i)
    outPoints[i]->SetPosition(GetPoint(float(i) / outPoints.size(), inPoints, tempPoints));
}

void BezierUtil::CheckLineRotation(Transforms points, Vector3 axis, float rotX, float rotY) {
  Require(!points.empty());
  // With the axis (0, 0, -1) and a way to the right the angle is 90 and so is the roll, which
  // turns the local down side, not the up side, along the way. Equal positions give 180.
  auto roll = [&](const rt::Transform& from, const rt::Transform& to) {
    const Vector3 way = to.GetPosition() - from.GetPosition();
    return 180 - VectorMath::GetVectorAngle(Vector3::Up(), {way.x, way.y, 0}, axis);
  };
  for (size_t i = 1; i < points.size(); ++i) points[i - 1]->SetEulerAngles({0, 0, roll(*points[i - 1], *points[i])});
  points.back()->SetEulerAngles({rotX, rotY, roll(*points.front(), *points.back())});
}

}  // namespace Kestrum::Nimbo::Math
