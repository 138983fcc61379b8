/*
 * Makes rotations from angles, axes and directions, joins and applies them, and blends between
 * two. Input without a usable direction falls back to Identity, or to a simpler method.
 * LookRotation goes by way of a matrix and its GetRotation. The blends share Mix and first bring
 * both quaternions to the same side, because q and -q are the same rotation.
 */
#include "engine/math/Quaternion.h"

#include "engine/core/Describe.h"
#include "engine/math/Matrix.h"
#include "engine/math/Unclamped.h"

namespace rt {

// A quaternion holds the sine and cosine of half the angle, so 90 degrees about x gives about
// (0.707, 0, 0, 0.707).
Quaternion Quaternion::Euler(Vector3 degrees) {
  Vector3 half = degrees * (kDegToRad / 2);
  Quaternion x{std::sin(half.x), 0, 0, std::cos(half.x)};
  Quaternion y{0, std::sin(half.y), 0, std::cos(half.y)};
  Quaternion z{0, 0, std::sin(half.z), std::cos(half.z)};
  return y * x * z;
}

Quaternion Quaternion::AngleAxis(float degrees, Vector3 axis) {
  axis = axis.Normalized();
  if (axis == Vector3()) return Identity();
  float half = degrees * kDegToRad / 2, s = std::sin(half);
  return {axis.x * s, axis.y * s, axis.z * s, std::cos(half)};
}

Quaternion Quaternion::FromTo(Vector3 from, Vector3 to) {
  from = from.Normalized();
  to = to.Normalized();
  float dot = Dot(from, to);
  if (from == Vector3() || to == Vector3()) return Identity();
  // Near a half turn both the cross product and 1 + dot used below approach zero, which leaves no
  // axis to normalise.
  if (dot < -0.999999f) {
    // Opposite directions: any axis across will do.
    Vector3 axis = Cross(Vector3::Right(), from);
    // `from` lies along Right itself, so Up is surely across it.
    if (axis.SqrMagnitude() < 1e-6f) axis = Cross(Vector3::Up(), from);
    return AngleAxis(180, axis);
  }
  Vector3 axis = Cross(from, to);
  // For unit vectors both parts carry the same factor, twice the cosine of half the angle, and
  // Normalized removes it. This gives the half angle without trigonometry.
  return Quaternion{axis.x, axis.y, axis.z, 1 + dot}.Normalized();
}

Quaternion Quaternion::LookRotation(Vector3 forward, Vector3 up) {
  forward = forward.Normalized();
  if (forward == Vector3()) return Identity();
  Vector3 right = Cross(up, forward).Normalized();
  // `up` is parallel to `forward` or zero and cannot settle the roll, so the shortest turn is
  // taken.
  if (right == Vector3()) return FromTo(Vector3::Forward(), forward);
  // Computed anew, because the given `up` need not be at a right angle to `forward`.
  up = Cross(forward, right);
  Matrix4x4 matrix = Matrix4x4::Identity();
  matrix.m = {right.x, right.y, right.z, 0, up.x, up.y, up.z, 0, forward.x, forward.y, forward.z, 0, 0, 0, 0, 1};
  return matrix.GetRotation();
}

Vector3 Quaternion::GetEulerAngles() const {
  Quaternion q = Normalized();
  // Rounding can lead slightly past 1, where asin would give NaN.
  float sinX = std::clamp(2 * (q.w * q.x - q.y * q.z), -1.0f, 1.0f);
  Vector3 radians;
  if (std::abs(sinX) > 0.999999f) {
    // Looking straight up or down: the turn about z goes into y.
    radians = {std::copysign(kPi / 2, sinX), std::atan2(2 * (q.w * q.y - q.x * q.z), 1 - 2 * (q.y * q.y + q.z * q.z)), 0};
  } else {
    radians = {std::asin(sinX), std::atan2(2 * (q.w * q.y + q.x * q.z), 1 - 2 * (q.x * q.x + q.y * q.y)),
               std::atan2(2 * (q.w * q.z + q.x * q.y), 1 - 2 * (q.x * q.x + q.z * q.z))};
  }
  auto positive = [](float degrees) {
    // Rounding next to zero must not read as 359.99999.
    if (std::abs(degrees) < 1e-4f) return 0.0f;
    return degrees < 0 ? degrees + 360 : degrees;
  };
  Vector3 degrees = radians * kRadToDeg;
  return {positive(degrees.x), positive(degrees.y), positive(degrees.z)};
}

// `length` is the squared length, which makes this the inverse of quaternions that are not of unit
// length, too. An all-zero one stays all zero.
Quaternion Quaternion::Inverse() const {
  float length = x * x + y * y + z * z + w * w;
  return length == 0 ? Quaternion() : Quaternion{-x / length, -y / length, -z / length, w / length};
}

Quaternion Quaternion::Normalized() const {
  float length = std::sqrt(x * x + y * y + z * z + w * w);
  return length < 1e-6f ? Identity() : Quaternion{x / length, y / length, z / length, w / length};
}

Quaternion Quaternion::operator*(Quaternion b) const {
  return {w * b.x + x * b.w + y * b.z - z * b.y, w * b.y + y * b.w + z * b.x - x * b.z,
          w * b.z + z * b.w + x * b.y - y * b.x, w * b.w - x * b.x - y * b.y - z * b.z};
}

// The product q * p * inverse(q) written out for a unit quaternion; other lengths would distort
// the point. The all-zero default returns p unchanged.
Vector3 Quaternion::operator*(Vector3 p) const {
  Vector3 u{x, y, z};
  Vector3 t = Cross(u, p) * 2;
  return p + t * w + Cross(u, t);
}

float Dot(Quaternion a, Quaternion b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }
// The absolute value treats q and -q as equal. Angles below about 0.16 degrees read as exactly 0.
float Angle(Quaternion a, Quaternion b) {
  float dot = std::min(std::abs(Dot(a, b)), 1.0f);
  return dot > 0.999999f ? 0 : std::acos(dot) * 2 * kRadToDeg;
}

static Quaternion Mix(Quaternion a, Quaternion b, float wa, float wb) {
  return {a.x * wa + b.x * wb, a.y * wa + b.y * wb, a.z * wa + b.z * wb, a.w * wa + b.w * wb};
}
Quaternion SlerpUnclamped(Quaternion a, Quaternion b, float t) {
  float dot = Dot(a, b);
  if (dot < 0) {
    b = {-b.x, -b.y, -b.z, -b.w};
    dot = -dot;
  }
  // For nearly equal rotations the sine below comes close to zero, so a straight blend stands in
  // for the arc.
  if (dot > 0.9995f) return Mix(a, b, 1 - t, t).Normalized();
  float angle = std::acos(dot), s = std::sin(angle);
  return Mix(a, b, std::sin((1 - t) * angle) / s, std::sin(t * angle) / s);
}
Quaternion Slerp(Quaternion a, Quaternion b, float t) { return SlerpUnclamped(a, b, Clamp01(t)); }
Quaternion Lerp(Quaternion a, Quaternion b, float t) { return LerpUnclamped(a, b, Clamp01(t)); }
// Negating the weight of b has the effect of negating b. Unlike Slerp, the turn does not run at an
// even speed.
Quaternion LerpUnclamped(Quaternion a, Quaternion b, float t) {
  return Mix(a, b, 1 - t, Dot(a, b) < 0 ? -t : t).Normalized();
}

RT_CLASS(Quaternion, RT_FIELD(x), RT_FIELD(y), RT_FIELD(z), RT_FIELD(w));

}  // namespace rt
