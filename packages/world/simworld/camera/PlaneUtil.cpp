/*
 * Divides the origin's offset from the plane by the direction's approach to it: from height 6 with
 * direction (0, -2, 0), a floor at 0 gives -6 / -2 = 3.
 */
#include "world/simworld/camera/PlaneUtil.h"

#include <limits>

namespace Kestrum::Nimbo::SimWorld {

float PlaneUtil::GetDistanceToPlane(rt::Vector3 rayOrigin, rt::Vector3 rayDirection, rt::Vector3 planeOrigin,
                                    rt::Vector3 planeNormal) {
  const float towards = rt::Dot(rayDirection, planeNormal);
  if (towards == 0) return std::numeric_limits<float>::infinity();
  return rt::Dot(planeOrigin - rayOrigin, planeNormal) / towards;
}

}  // namespace Kestrum::Nimbo::SimWorld
