#pragma once
#include "engine/math/Vector.h"

namespace rt {

// A rotation. Euler angles are in degrees and turn about fixed axes: z first, then x, then y. The default value is all
// zero and no rotation; Identity() is the one that turns nothing.
struct Quaternion {
  RT_RECORD(Quaternion)
  float x = 0, y = 0, z = 0, w = 0;
  bool operator==(const Quaternion&) const = default;

  static Quaternion Identity() { return {0, 0, 0, 1}; }
  static Quaternion Euler(Vector3 degrees);
  static Quaternion Euler(float x, float y, float z) { return Euler({x, y, z}); }
  static Quaternion AngleAxis(float degrees, Vector3 axis);
  static Quaternion FromTo(Vector3 from, Vector3 to);
  // Turns +z towards `forward` and +y as near to `up` as that allows. Identity for no direction.
  static Quaternion LookRotation(Vector3 forward, Vector3 up = Vector3::Up());

  // Each angle from 0 to below 360.
  Vector3 GetEulerAngles() const;
  Quaternion Inverse() const;
  Quaternion Normalized() const;  // identity for a length that is next to nothing
  Quaternion operator*(Quaternion b) const;  // b first, then this
  Vector3 operator*(Vector3 point) const;
};

float Dot(Quaternion a, Quaternion b);
float Angle(Quaternion a, Quaternion b);  // degrees
// Along the shorter arc.
Quaternion Slerp(Quaternion a, Quaternion b, float t);
Quaternion SlerpUnclamped(Quaternion a, Quaternion b, float t);
Quaternion Lerp(Quaternion a, Quaternion b, float t);  // normalised

}  // namespace rt
