#include "engine/render/ColorGrading.h"

#include "engine/math/Color.h"

namespace rt::ColorGrading {
namespace {

// The cone signals of a light of brightness 1 at this place of the chromaticity diagram.
Vector3 ConesOf(float x, float y) {
  const Vector3 xyz{x / y, 1, (1 - x - y) / y};
  return {Dot(xyz, {0.7328f, 0.4296f, -0.1624f}), Dot(xyz, {-0.7036f, 1.6975f, 0.0061f}),
          Dot(xyz, {0.0030f, 0.0136f, 0.9834f})};
}

// The daylight that is so far from that of noon towards blue, moved towards green by the tint.
Vector3 ConesOfDaylight(float towardsBlue, float towardsGreen) {
  const float x = 0.3127f - towardsBlue;
  return ConesOf(x, -3 * x * x + 2.87f * x - 0.275f + towardsGreen);
}

Vector4 Departure(Vector4 setting, float weight, float neutral) {
  const Vector3 linear = Vector3{GammaToLinear(setting.x), GammaToLinear(setting.y), GammaToLinear(setting.z)} * weight;
  const float shift = neutral + setting.w - Dot(linear, {0.2126f, 0.7152f, 0.0722f});
  return {linear.x + shift, linear.y + shift, linear.z + shift, 0};
}

}  // namespace

Vector3 GetWhiteBalance(float temperature, float tint) {
  // Taking a bluer light for white makes everything warmer. The eye tells bluer lights apart more finely.
  const Vector3 white = ConesOfDaylight(0, 0);
  const Vector3 taken = ConesOfDaylight(temperature * (temperature > 0 ? 0.0007f : 0.0014f), tint * 0.0007f);
  return {white.x / taken.x, white.y / taken.y, white.z / taken.z};
}

LiftGammaGain PrepareLiftGammaGain(Vector4 lift, Vector4 gamma, Vector4 gain) {
  const Vector4 curve = Departure(gamma, 0.75f, 1);
  auto exponent = [](float value) { return 1 / std::max(value, 0.01f); };
  return {Departure(lift, 0.2f, 0),
          {exponent(curve.x), exponent(curve.y), exponent(curve.z), 0},
          Departure(gain, 0.75f, 1)};
}

}  // namespace rt::ColorGrading
