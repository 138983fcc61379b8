#pragma once
#include <array>

#include "engine/scene/SceneObject.h"

namespace rt {
class Camera;
}

// Small geometry of vectors, spheres and elements of a user interface. Angles are in degrees.
namespace Kestrum::Nimbo::Math {

struct VectorMath {
  // Returns the angle from `origin` to `target`: positive where their cross product points along the axis, else
  // negative; 0 where one of them has no length.
  static float GetVectorAngle(rt::Vector3 origin, rt::Vector3 target, rt::Vector3 axis);
  // Returns the same for their parts across the axis.
  static float GetProjectionAngle(rt::Vector3 origin, rt::Vector3 target, rt::Vector3 axis);
  // Returns the part of `origin` along `target`, which must have a length.
  static rt::Vector3 VectorProjection(rt::Vector3 origin, rt::Vector3 target);
  static rt::Vector2 VectorProjection(rt::Vector2 origin, rt::Vector2 target);
  static rt::Vector3 VectorProjectionSurface(rt::Vector3 origin, rt::Vector3 normal);
  // A rotation that is next to none leaves the vector exactly as it is.
  static rt::Vector3 GetVector3Rotate(rt::Vector3 originVector, rt::Quaternion offset);
  // Turns by `offset1` first.
  static rt::Vector3 GetVector3Rotate(rt::Vector3 originVector, rt::Quaternion offset1, rt::Quaternion offset2);
  static rt::Vector3 GetPositionAfterRotate(rt::Vector3 originPos, rt::Vector3 centrePos, rt::Quaternion rotation);
  static rt::Quaternion GetOffsetByAngleAxis(rt::Vector3 axis, float angle);
};

struct SphereMath {
  // Returns 1 inside the sphere, -1 outside, and 0 on it.
  static int PositionTest(rt::Vector3 point, rt::Vector3 sphereCenter, float radius);
  // Returns where the segment crosses the sphere. Unless one end is inside and one outside: a warning, and zero.
  static rt::Vector3 GetIntersectionPoint(rt::Vector3 pointA, rt::Vector3 pointB, rt::Vector3 sphereCenter,
                                          float radius);
};

struct UIMath {
  // Returns the lower left, upper left, upper right and lower right corner on the screen. Overlays need no camera.
  static std::array<rt::Vector2, 4> GetUIPoints(const rt::Ref<rt::RectTransform>& UIRect,
                                                const rt::Ref<rt::Camera>& UICamera);
  // Says whether a corner lies inside the camera's pixels, or for an overlay the screen's; an element that covers them
  // all has none there.
  static bool IsUIInScreen(const rt::Ref<rt::RectTransform>& UIRect, const rt::Ref<rt::Camera>& UICamera);
  // Returns (0, 0) at the element's lower left corner and (1, 1) at its upper right; (0, 0) also where it has no size.
  static rt::Vector2 ScreenPositionToUV(rt::Vector2 screenPosition, const rt::Ref<rt::SceneObject>& targetUI,
                                        const rt::Ref<rt::Camera>& UICamera);
};

}  // namespace Kestrum::Nimbo::Math
