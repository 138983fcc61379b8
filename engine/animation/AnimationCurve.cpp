/*
 * Builds curves from keys and reads them at a time. AddKey keeps the keys sorted by time, one to a
 * time, and works out the slopes of smooth keys around the new one. Evaluate finds the two keys
 * about the time, settles their slopes again and hands them to Hermite for the cubic between them.
 */
#include "engine/animation/AnimationCurve.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Describe.h"

namespace rt {

RT_CLASS(Keyframe, RT_FIELD(time), RT_FIELD(value), RT_FIELD(inTangent), RT_FIELD(outTangent), RT_FIELD(isSmooth));
RT_CLASS(AnimationCurve, RT_FIELD(keys));

namespace {

// The two times must differ. AddKey sees to that by refusing a second key at the same time.
float Slope(const Keyframe& a, const Keyframe& b) { return (b.value - a.value) / (b.time - a.time); }

// The key with the slopes that count.
Keyframe Smoothed(const std::vector<Keyframe>& keys, size_t index) {
  Keyframe key = keys[index];
  if (!key.isSmooth) return key;
  bool hasLeft = index > 0, hasRight = index + 1 < keys.size();
  float left = hasLeft ? Slope(keys[index - 1], key) : 0;
  float right = hasRight ? Slope(key, keys[index + 1]) : 0;
  // With one neighbour the missing slope is 0, so the sum is the other slope. For values 0, 2, 2
  // at times 0, 1, 2 the middle key gets (2 + 0) / 2 = 1.
  key.inTangent = key.outTangent = hasLeft && hasRight ? (left + right) / 2 : left + right;
  return key;
}

// The cubic with the given values and slopes at both keys.
float Hermite(const Keyframe& a, const Keyframe& b, float time) {
  // Tested first, since an infinite slope times a zero factor would give NaN.
  if (std::isinf(a.outTangent) || std::isinf(b.inTangent)) return a.value;
  float length = b.time - a.time;
  float t = (time - a.time) / length, t2 = t * t, t3 = t2 * t;
  // Slopes are per unit of time while t runs from 0 to 1, hence the factor length.
  return (2 * t3 - 3 * t2 + 1) * a.value + (t3 - 2 * t2 + t) * length * a.outTangent + (3 * t2 - 2 * t3) * b.value +
         (t3 - t2) * length * b.inTangent;
}

}  // namespace

AnimationCurve AnimationCurve::Constant(float timeStart, float timeEnd, float value) {
  return EaseInOut(timeStart, value, timeEnd, value);
}

AnimationCurve AnimationCurve::Linear(float timeStart, float valueStart, float timeEnd, float valueEnd) {
  AnimationCurve curve;
  curve.AddKey(timeStart, valueStart);
  curve.AddKey(timeEnd, valueEnd);
  return curve;
}

AnimationCurve AnimationCurve::EaseInOut(float timeStart, float valueStart, float timeEnd, float valueEnd) {
  AnimationCurve curve;
  curve.AddKey(Keyframe{timeStart, valueStart});
  curve.AddKey(Keyframe{timeEnd, valueEnd});
  return curve;
}

int AnimationCurve::AddKey(float time, float value) { return AddKey(Keyframe{time, value, 0, 0, true}); }

int AnimationCurve::AddKey(const Keyframe& key) {
  if (!std::isfinite(key.time)) return -1;
  auto place =
      std::lower_bound(keys.begin(), keys.end(), key.time, [](const Keyframe& k, float t) { return k.time < t; });
  if (place != keys.end() && place->time == key.time) return -1;
  size_t index = keys.insert(place, key) - keys.begin();
  // The new key changes the neighbours' slopes too, so up to three keys are worked out anew.
  for (size_t i = index ? index - 1 : 0; i < std::min(index + 2, keys.size()); ++i) keys[i] = Smoothed(keys, i);
  return int(index);
}

float AnimationCurve::Evaluate(float time) const {
  if (keys.empty()) return 0;
  // A time exactly on a key makes that key the left one, so a held value leaps right at the next
  // key.
  auto next = std::upper_bound(keys.begin(), keys.end(), time, [](float t, const Keyframe& k) { return t < k.time; });
  if (next == keys.begin()) return keys.front().value;
  if (next == keys.end()) return keys.back().value;
  // Smooth keys of content have not been through AddKey.
  size_t index = next - keys.begin();
  return Hermite(Smoothed(keys, index - 1), Smoothed(keys, index), time);
}

}  // namespace rt
