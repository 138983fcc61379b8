/*
 * Works out the vector and number helpers whose edge cases need care: lengths near zero, opposite
 * directions and values no int can hold. Slerp, Angle and the conversions each hand over to one
 * shared routine, so their variants agree. The records at the end list the fields of each vector
 * type.
 */
#include "engine/math/Vector.h"

#include "engine/core/Describe.h"
#include "engine/math/Unclamped.h"

namespace rt {

bool Approximately(float a, float b) {
  return std::abs(b - a) < std::max(1e-6f * std::max(std::abs(a), std::abs(b)), 8 * std::numeric_limits<float>::denorm_min());
}
// Both bounds lie just outside the int range and are exact as doubles, so -2147483648.5 still
// truncates to the smallest int. Not-a-number fails both comparisons.
int ToInt(double value) { return value > -2147483649.0 && value < 2147483648.0 ? static_cast<int>(value) : INT32_MIN; }
int ToInt(float value) { return ToInt(static_cast<double>(value)); }
int RoundToInt(float value) { return ToInt(std::nearbyint(static_cast<double>(value))); }
float Repeat(float value, float length) {
  float rest = value - std::floor(value / length) * length;
  return rest < 0 ? 0 : rest > length ? length : rest;
}

template <class V>
static V Normalize(V v) {
  float length = v.Magnitude();
  return length > 1e-5f ? v / length : V();
}
Vector2 Vector2::Normalized() const { return Normalize(*this); }
Vector3 Vector3::Normalized() const { return Normalize(*this); }

template <class V>
static float AngleBetween(V from, V to) {
  double lengths = std::sqrt(static_cast<double>(from.SqrMagnitude()) * to.SqrMagnitude());
  if (lengths < 1e-15) return 0;
  return static_cast<float>(std::acos(std::clamp(Dot(from, to) / lengths, -1.0, 1.0))) * kRadToDeg;
}
float Angle(Vector2 from, Vector2 to) { return AngleBetween(from, to); }
float Angle(Vector3 from, Vector3 to) { return AngleBetween(from, to); }
Vector3 Slerp(Vector3 a, Vector3 b, float t) { return SlerpUnclamped(a, b, Clamp01(t)); }
Vector3 SlerpUnclamped(Vector3 a, Vector3 b, float t) {
  Vector3 from = a.Normalized(), to = b.Normalized();
  Vector3 axis = Cross(from, to);
  // Sine and cosine together keep the angle accurate near 0 and 180 degrees, where an arc cosine
  // loses digits.
  float angle = std::atan2(axis.Magnitude(), Dot(from, to));
  Vector3 aside = Cross(axis, from).Normalized();
  if (aside == Vector3()) {
    if (Dot(from, to) >= 0) return LerpUnclamped(a, b, t);
    // Opposite directions: any way round will do.
    aside = Cross(std::abs(from.y) < 0.9f ? Vector3::Up() : Vector3::Right(), from).Normalized();
  }
  // From (1, 0, 0) to (0, 4, 0) at 1/3, the angle is 30 degrees and the length 2, giving (1.732,
  // 1, 0).
  return (from * std::cos(angle * t) + aside * std::sin(angle * t)) * LerpUnclamped(a.Magnitude(), b.Magnitude(), t);
}
Vector3 MoveTowards(Vector3 current, Vector3 target, float step) {
  Vector3 way = target - current;
  float distance = way.Magnitude();
  return distance <= step || distance == 0 ? target : current + way / distance * step;
}

RT_CLASS(Vector2, RT_FIELD(x), RT_FIELD(y));
RT_CLASS(Vector3, RT_FIELD(x), RT_FIELD(y), RT_FIELD(z));
RT_CLASS(Vector4, RT_FIELD(x), RT_FIELD(y), RT_FIELD(z), RT_FIELD(w));
RT_CLASS(Vector2Int, RT_FIELD(x), RT_FIELD(y));
RT_CLASS(Vector3Int, RT_FIELD(x), RT_FIELD(y), RT_FIELD(z));

}  // namespace rt
