/*
 * Computes signed angles, projections and rotations of vectors, the crossing of a segment with a
 * sphere, and where elements of a user interface lie on the screen. The functions keep no state
 * and build on each other: angles across an axis come from the projection onto its plane, and the
 * crossing from the side test of both ends.
 */
#include "scene-tools/ks-math/VectorMath.h"

#include <algorithm>

#include "engine/core/Log.h"
#include "engine/device/Screen.h"
#include "engine/render/Camera.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/ScreenPoint.h"

namespace Kestrum::Nimbo::Math {
namespace {

using rt::Quaternion, rt::Ref, rt::Vector2, rt::Vector3;

// For a unit quaternion w is the cosine of half the angle, so this holds below about 0.16 degrees.
bool TurnsNothing(Quaternion rotation) { return rotation.w > 0.999999f; }

}  // namespace

float VectorMath::GetVectorAngle(Vector3 origin, Vector3 target, Vector3 axis) {
  if (origin.Magnitude() == 0 || target.Magnitude() == 0) return 0;
  // Rounding can push the dot product of two unit vectors just past 1 or -1, where acos gives NaN;
  // hence the clamp. The factor turns radians into degrees.
  const float angle = std::acos(std::clamp(Dot(origin.Normalized(), target.Normalized()), -1.f, 1.f)) * 57.29578f;
  if (std::isnan(angle)) return 0;
  // Opposite vectors have no cross product and so give -180, not 180.
  return Dot(axis, Cross(origin, target)) > 0 ? angle : -angle;
}

float VectorMath::GetProjectionAngle(Vector3 origin, Vector3 target, Vector3 axis) {
  return GetVectorAngle(VectorProjectionSurface(origin, axis), VectorProjectionSurface(target, axis), axis);
}

Vector3 VectorMath::VectorProjection(Vector3 origin, Vector3 target) {
  // Dividing by the squared length spares the target from being normalized: (3, 4, 0) along (2, 0,
  // 0) is the target times 6 / 4, or (3, 0, 0).
  return target * Dot(origin, target) / target.SqrMagnitude();
}

Vector2 VectorMath::VectorProjection(Vector2 origin, Vector2 target) {
  return target * Dot(origin, target) / target.SqrMagnitude();
}

Vector3 VectorMath::VectorProjectionSurface(Vector3 origin, Vector3 normal) {
  return origin - VectorProjection(origin, normal);
}

Vector3 VectorMath::GetVector3Rotate(Vector3 originVector, Quaternion offset) {
  return TurnsNothing(offset) ? originVector : offset.Normalized() * originVector;
}

Vector3 VectorMath::GetVector3Rotate(Vector3 originVector, Quaternion offset1, Quaternion offset2) {
  // The right factor of the product acts first.
  return (offset2 * offset1).Normalized() * originVector;
}

Vector3 VectorMath::GetPositionAfterRotate(Vector3 originPos, Vector3 centrePos, Quaternion rotation) {
  // Returns early, because subtracting the centre and adding it again could round to a slightly
  // different position.
  return TurnsNothing(rotation) ? originPos : centrePos + GetVector3Rotate(originPos - centrePos, rotation);
}

Quaternion VectorMath::GetOffsetByAngleAxis(Vector3 axis, float angle) { return Quaternion::AngleAxis(angle, axis); }

int SphereMath::PositionTest(Vector3 point, Vector3 sphereCenter, float radius) {
  const float distance = Distance(point, sphereCenter);
  return (distance < radius) - (distance > radius);
}

Vector3 SphereMath::GetIntersectionPoint(Vector3 pointA, Vector3 pointB, Vector3 sphereCenter, float radius) {
  const int sideOfA = PositionTest(pointA, sphereCenter, radius);
  // The product is -1 only with one end inside and one outside. An end exactly on the sphere makes
  // it 0 and counts as no crossing.
  if (sideOfA * PositionTest(pointB, sphereCenter, radius) >= 0) {
    rt::LogWarning("线段两点均在球内或球外，无交点！");
    return {};
  }
  if (sideOfA < 0) std::swap(pointA, pointB);
  // From the inner end outwards, the crossing is the one that lies ahead.
  const Vector3 way = (pointB - pointA) / Distance(pointA, pointB), fromCenter = pointA - sphereCenter;
  const float along = Dot(fromCenter, way);
  // Solves |fromCenter + way * s| = radius for s. From (2, 4, 0) towards (-9, 4, 0), with centre
  // (1, 1, 0) and radius 5, `along` is -1 and `squared` 1 + 25 - 10 = 16, so s = 4 + 1 = 5 and the
  // crossing is (-3, 4, 0).
  const float squared = along * along + radius * radius - fromCenter.SqrMagnitude();
  return pointA + way * (std::sqrt(std::max(squared, 0.f)) - along);
}

std::array<Vector2, 4> UIMath::GetUIPoints(const Ref<rt::RectTransform>& UIRect, const Ref<rt::Camera>& UICamera) {
  std::array<Vector2, 4> points;
  std::ranges::transform(UIRect->GetWorldCorners(), points.begin(),
                         [&](Vector3 corner) { return rt::WorldToScreenPoint(UICamera, corner); });
  return points;
}

bool UIMath::IsUIInScreen(const Ref<rt::RectTransform>& UIRect, const Ref<rt::Camera>& UICamera) {
  const rt::Screen& screen = rt::Screen::Get();
  const int width = UICamera ? UICamera->GetPixelWidth() : screen.width;
  const int height = UICamera ? UICamera->GetPixelHeight() : screen.height;
  return std::ranges::any_of(GetUIPoints(UIRect, UICamera), [&](Vector2 point) {
    // A corner exactly on the border counts as outside.
    return point.x > 0 && point.x < width && point.y > 0 && point.y < height;
  });
}

Vector2 UIMath::ScreenPositionToUV(Vector2 screenPosition, const Ref<rt::SceneObject>& targetUI,
                                   const Ref<rt::Camera>& UICamera) {
  // The object must carry a RectTransform, as the component is dereferenced at once.
  return rt::ScreenPointToShare(*targetUI->GetComponent<rt::RectTransform>(), screenPosition, UICamera)
      .value_or(Vector2());
}

}  // namespace Kestrum::Nimbo::Math
