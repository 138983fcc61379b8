/*
 * Converts between Cartesian and spherical coordinates with y as the up axis, and folds angles
 * into one range so that a direction has one form.
 */
#include "play/fennickgameplay/SPolar.h"

namespace Kestrum::GamePlay {

namespace {
constexpr float kQuarterTurn = rt::kPi / 2;
bool IsPole(float elevation) { return std::abs(std::abs(elevation) - kQuarterTurn) < 1e-6f; }
}  // namespace

float MathUtils::NormalizeDeg(float deg, float range) {
  // 270 with a range of 360 gives 270 - floor(1.25) * 360 = -90.
  return std::abs(deg) > range / 2 ? deg - std::floor((1 / range) * (range / 2 + deg)) * range : deg;
}

rt::Vector3 SPolar::FromDecare(rt::Vector3 decare) {
  const float radius = decare.Magnitude();
  if (!(radius > 0)) return {radius, 0, 0};
  // Rounding can push the quotient just past 1, where asin gives NaN.
  const float elevation = std::asin(std::clamp(decare.y / radius, -1.0f, 1.0f));
  return {radius, IsPole(elevation) ? 0 : std::atan2(decare.z, decare.x), elevation};
}

rt::Vector3 SPolar::ToDecare(rt::Vector3 spolar) {
  const float level = spolar.x * std::cos(spolar.z);
  return {level * std::cos(spolar.y), spolar.x * std::sin(spolar.z), level * std::sin(spolar.y)};
}

void SPolar::Normalize(rt::Vector3& spolar) {
  if (spolar.x == 0) spolar = {};
  float azimuth = spolar.y, elevation = MathUtils::NormalizeRad(spolar.x < 0 ? -spolar.z : spolar.z);
  if (std::abs(elevation) > kQuarterTurn) {
    // Past a pole the point lies on the other side: elevation 135° becomes 45° and the azimuth
    // gains 180°.
    elevation = std::copysign(rt::kPi, elevation) - elevation;
    azimuth += rt::kPi;
  }
  spolar = {1, IsPole(elevation) ? 0 : MathUtils::NormalizeRad(azimuth), elevation};
}

}  // namespace Kestrum::GamePlay
