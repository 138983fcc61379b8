#pragma once
#include "engine/math/Vector.h"

namespace Kestrum::GamePlay {

struct MathUtils {
  // These bring an angle into one turn around 0. Both ends of that turn stay as they are.
  static float NormalizeRad(float rad) { return NormalizeDeg(rad, 2 * rt::kPi); }
  static float NormalizeDeg(float deg, float range = 360);
};

// Spherical coordinates: x is the radius, y the azimuth from +x towards +z, and z the elevation, both in radians.
struct SPolar {
  static rt::Vector3 FromDecare(rt::Vector3 decare);
  static rt::Vector3 ToDecare(rt::Vector3 spolar);
  // Makes the radius 1, and brings the angles into their ranges. A negative radius turns the elevation round.
  static void Normalize(rt::Vector3& spolar);
};

}  // namespace Kestrum::GamePlay
