#pragma once
#include "engine/math/Gradient.h"
#include "engine/math/Quaternion.h"
#include "engine/math/Random.h"

// Colours and rotations from the engine's source of chance.
namespace rt {

inline Color RandomColorHSV(float hueMin, float hueMax, float saturationMin, float saturationMax, float valueMin,
                            float valueMax, float alphaMin, float alphaMax) {
  Color color = HsvToRgb(Random::Range(hueMin, hueMax), Random::Range(saturationMin, saturationMax),
                         Random::Range(valueMin, valueMax));
  color.a = Random::Range(alphaMin, alphaMax);
  return color;
}

// Every rotation is as likely as any other.
inline Quaternion RandomRotation() {
  float share = Random::GetValue(), a = std::sqrt(1 - share), b = std::sqrt(share);
  float first = Random::Range(0.f, 2 * kPi), second = Random::Range(0.f, 2 * kPi);
  return {a * std::sin(first), a * std::cos(first), b * std::sin(second), b * std::cos(second)};
}

}  // namespace rt
