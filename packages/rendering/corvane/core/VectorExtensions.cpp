/*
 * Turns, blends, averages and packs vectors and quaternions. Both SMoveTowards functions prepare a
 * unit direction and leave the limits and the length to TurnTowards, and both averages let
 * SumWeights check the count before they index. The octahedral and Morton functions must agree on
 * signs and bit places with their counterparts. Only AtomicMin and AtomicMax write to memory that
 * threads share.
 */
#include "rendering/corvane/core/VectorExtensions.h"

#include "engine/jobs/NativeArray.h"

namespace Corvane {
namespace {

// Zero counts as positive, never as 0. Otherwise PackOctQuadEncode would fold straight down, (0,
// 0, -1), to (0, 0), which unpacks as straight up.
rt::Vector2 Signs(rt::Vector2 v) { return {v.x >= 0 ? 1.f : -1.f, v.y >= 0 ? 1.f : -1.f}; }

float SumWeights(size_t valueCount, std::span<const float> weights, int count) {
  rt::CheckRange(0, count, std::min(valueCount, weights.size()));
  return std::accumulate(weights.begin(), weights.begin() + count, 0.f);
}

// `turned` gives the unit direction of a partial step.
template <class V>
V TurnTowards(V current, V target, float maxDegrees, V turned) {
  if (maxDegrees <= 0) return current;
  float angle = Angle(current, target);
  // A zero vector has no direction to turn from or to. This line also catches an angle of 0 before
  // the division below.
  if (NearlyEqual(current, V{}) || NearlyEqual(target, V{}) || maxDegrees >= angle) return target;
  // The length changes in step with the angle: 30 of 90 degrees takes length 1 a third of the way
  // to 3, to about 1.67.
  return turned * rt::Lerp(current.Magnitude(), target.Magnitude(), maxDegrees / angle);
}

}  // namespace

rt::Vector2 Vector2Extension::Rotate(rt::Vector2 v, float radians) {
  float sine = std::sin(radians), cosine = std::cos(radians);
  return {v.x * cosine - v.y * sine, v.x * sine + v.y * cosine};
}

rt::Vector2 Vector2Extension::SLerp(rt::Vector2 current, rt::Vector2 target, float t) {
  t = rt::Clamp01(t);
  float lengths = std::sqrt(current.SqrMagnitude() * target.SqrMagnitude());
  // Rounding can push the cosine just past 1, where acos gives not-a-number.
  float angle = lengths < 1e-15f ? 0 : std::acos(std::clamp(Dot(current, target) / lengths, -1.f, 1.f));
  if (angle == 0) return Lerp(current, target, t);
  // Opposite directions would be divided by a sine of nothing.
  if (angle >= rt::kPi) return Rotate(current, angle * t) * rt::Lerp(1.f, target.Magnitude() / current.Magnitude(), t);
  // The sine weights blend direction and length together. For a right angle and t = 0.5 both are
  // 0.707, so unit vectors give a unit vector.
  return (current * std::sin((1 - t) * angle) + target * std::sin(t * angle)) / std::sin(angle);
}

rt::Vector2 Vector2Extension::SMoveTowards(rt::Vector2 current, rt::Vector2 target, float maxDegrees) {
  // The sign of the cross product picks the shorter way round. Exactly opposite vectors turn
  // counterclockwise.
  float turn = current.x * target.y - current.y * target.x >= 0 ? maxDegrees : -maxDegrees;
  return TurnTowards(current, target, maxDegrees, Rotate(current.Normalized(), turn * rt::kDegToRad));
}

// Moves the low 16 bits to the even places by halving the groups at each step: 101 becomes 10001
// in binary.
uint32_t Vector2Extension::ExpandBits16(uint32_t v) {
  v &= 0xFFFF;
  v = (v | v << 8) & 0x00FF00FF;
  v = (v | v << 4) & 0x0F0F0F0F;
  v = (v | v << 2) & 0x33333333;
  return (v | v << 1) & 0x55555555;
}

uint32_t Vector2Extension::GetMorton(rt::Vector2 value, float range) {
  // Shares are held to 0 to 1, and not-a-number becomes 0 because the comparison fails.
  auto spread = [](float share) { return share > 0 ? ExpandBits16(uint32_t(std::min(share, 1.f) * 65535)) : 0; };
  return spread(value.x / range) << 1 | spread(value.y / range);
}

rt::Vector3 Vector2Extension::UnpackOctQuadEncode(rt::Vector2 e) {
  float z = 1 - std::abs(e.x) - std::abs(e.y);
  // A negative z marks the folded lower half: (0.8, 0.6) has z = -0.4 and unfolds to (0.4, 0.2).
  e -= Signs(e) * std::max(-z, 0.f);
  return rt::Vector3{e.x, e.y, z}.Normalized();
}

rt::Vector2 Vector3Extension::PackOctQuadEncode(rt::Vector3 direction) {
  // Scales the absolute parts to a sum of 1. The floor keeps a zero vector from dividing by zero.
  rt::Vector3 n = direction / std::max(Dot(Abs(direction), rt::Vector3::One()), 1e-6f);
  return n.XY() + Signs(n.XY()) * rt::Clamp01(-n.z);
}

// Leaves two empty places after each of the low 10 bits, so 11 becomes 1001 in binary. Higher bits
// are cut off, as they would run into others.
uint32_t Vector3Extension::ExpandBits(uint32_t v) {
  v = ((v & 0x3FF) * 0x00010001) & 0xFF0000FF;
  v = (v * 0x101) & 0x0F00F00F;
  v = (v * 0x11) & 0xC30C30C3;
  return (v * 5) & 0x49249249;
}

uint32_t Vector3Extension::ToMorton(rt::Vector3 v) {
  // Expects shares from 0 to 1. The cap puts 1, which would be step 1024, into the last step,
  // 1023.
  auto spread = [](float share) { return ExpandBits(std::min<uint32_t>(rt::ToInt(share * 1024), 1023)); };
  return spread(v.x) * 4 + spread(v.y) * 2 + spread(v.z);
}

rt::Vector3 Vector3Extension::Average(std::span<const rt::Vector3> positions, std::span<const float> weights,
                                      int count) {
  float total = SumWeights(positions.size(), weights, count);
  rt::Vector3 mean;
  // Weights need not add up to 1, but a total near zero cannot be divided by.
  if (total < 1e-11f) return mean;
  for (int i = 0; i < count; ++i) mean += positions[i] * (weights[i] / total);
  return mean;
}

// Each axis is atomic by itself, not the vector: (1, 5, 2) and (3, 0, 4) leave (1, 0, 2), and a
// reader in between can see a mixture.
void Vector3Extension::AtomicMin(rt::Vector3* pointer, rt::Vector3 value) {
  for (auto axis : {&rt::Vector3::x, &rt::Vector3::y, &rt::Vector3::z})
    FloatExtension::AtomicMin(&(pointer->*axis), value.*axis);
}
void Vector3Extension::AtomicMax(rt::Vector3* pointer, rt::Vector3 value) {
  for (auto axis : {&rt::Vector3::x, &rt::Vector3::y, &rt::Vector3::z})
    FloatExtension::AtomicMax(&(pointer->*axis), value.*axis);
}

rt::Vector3 Vector3Extension::SMoveTowards(rt::Vector3 current, rt::Vector3 target, float maxDegrees) {
  // This is computed before TurnTowards checks anything, so the angle needs its own floor against
  // division by zero.
  return TurnTowards(current, target, maxDegrees,
                     Slerp(current, target, maxDegrees / std::max(Angle(current, target), 1e-6f)).Normalized());
}

rt::Quaternion QuaternionExtension::Pow(rt::Quaternion q, float p) {
  // Scales the half angle of a unit quaternion, so p = 0.5 makes a turn of 90 degrees one of 45.
  // For the identity both sines are 0, and Div returns 1 instead of not-a-number.
  float angle = std::acos(std::clamp(q.w, -1.0f, 1.0f)), k = FloatExtension::Div(std::sin(p * angle), std::sin(angle));
  return {q.x * k, q.y * k, q.z * k, std::cos(p * angle)};
}

// Gives radians for a turn about z first, then x, then y.
rt::Vector3 QuaternionExtension::ToEuler(rt::Quaternion q) {
  auto [x, y, z, w] = q;
  return {std::asin(std::clamp(2 * (x * w - y * z), -1.f, 1.f)),
          std::atan2(2 * (y * w + z * x), 1 - 2 * (x * x + y * y)),
          std::atan2(2 * (z * w + x * y), 1 - 2 * (z * z + x * x))};
}

rt::Quaternion QuaternionExtension::Average(std::span<const rt::Quaternion> quaternions, std::span<const float> weights,
                                            int count) {
  rt::CheckRange(0, 1, count);
  float total = SumWeights(quaternions.size(), weights, count), blended = weights[0] / total;
  rt::Quaternion mean = quaternions[0];
  for (int i = 1; i < count; ++i) {
    blended += weights[i] / total;
    // Each step weighs the newcomer against what is blended so far: weights 1, 1, 2 give steps of
    // 0.5 and 0.5, hence shares of 1/4, 1/4 and 1/2. If all weights are zero the comparison fails
    // and the first quaternion is returned.
    if (blended > 0) mean = Lerp(mean, quaternions[i], weights[i] / total / blended);
  }
  return mean;
}

}  // namespace Corvane
