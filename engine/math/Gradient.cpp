/*
 * Evaluates gradients by running the colour keys and the alpha keys separately through one blend,
 * and converts hue, saturation and value to a colour.
 */
#include "engine/math/Gradient.h"

#include "engine/core/Describe.h"

namespace rt {

RT_CLASS(GradientColorKey, RT_FIELD(color), RT_FIELD(time));
RT_CLASS(GradientAlphaKey, RT_FIELD(alpha), RT_FIELD(time));
RT_CLASS(Gradient, RT_BASES(Object), RT_FIELD(colorKeys), RT_FIELD(alphaKeys));

// Holds the end keys' values outside their times. Between keys, `last` lies before `time` and
// `next` does not, so the divisor is above zero even where two keys share a time.
template <class Key, class V>
static V Blend(const std::vector<Key>& keys, V Key::*value, float time, V missing) {
  if (keys.empty()) return missing;
  auto next = std::ranges::find_if(keys, [&](const Key& key) { return key.time >= time; });
  if (next == keys.begin()) return keys.front().*value;
  if (next == keys.end()) return keys.back().*value;
  const Key& last = next[-1];
  return Lerp(last.*value, (*next).*value, (time - last.time) / (next->time - last.time));
}

Color Gradient::Evaluate(float time) const {
  Color color = Blend(colorKeys, &GradientColorKey::color, time, Color::White());
  // Replaces whatever alpha the colour keys carried.
  color.a = Blend(alphaKeys, &GradientAlphaKey::alpha, time, 1.f);
  return color;
}

Color HsvToRgb(float hue, float saturation, float value) {
  auto channel = [&](float offset) {
    // Hue 0 puts red in sector 5, which keeps the full value, and green and blue in 3 and 1, which
    // lose the whole saturation share.
    float sector = Repeat(offset + hue * 6, 6);
    return value * (1 - saturation * Clamp01(std::min(sector, 4 - sector)));
  };
  return {channel(5), channel(3), channel(1), 1};
}

}  // namespace rt
