#pragma once
#include "engine/math/Color.h"

namespace rt {

struct GradientColorKey {
  RT_RECORD(GradientColorKey)
  Color color;
  float time = 0;
  bool operator==(const GradientColorKey&) const = default;
};
struct GradientAlphaKey {
  RT_RECORD(GradientAlphaKey)
  float alpha = 0, time = 0;
  bool operator==(const GradientAlphaKey&) const = default;
};

// A colour that changes evenly from key to key. Keys stand in the order of their times; without any it is opaque white.
class Gradient : public Object {
  RT_OBJECT(Gradient)
  std::vector<GradientColorKey> colorKeys;
  std::vector<GradientAlphaKey> alphaKeys;
  Color Evaluate(float time) const;
};

// Returns an opaque colour. The hue goes once round from 0 to 1.
Color HsvToRgb(float hue, float saturation, float value);

}  // namespace rt
