#include "engine/animation/internal/AnimatedNumber.h"

namespace rt {
namespace {

// Angles are mixed along the shorter way: half-way between 350 and 10 degrees lies 0. This is the same direction in the
// turn in which it is nearest to the other one.
float GetNearestTurn(float degrees, float other) { return degrees + 360 * std::round((other - degrees) / 360); }

}  // namespace

AnimatedNumber::AnimatedNumber(const SceneObject& root, const AnimationClip& clip, const AnimationTrack& track)
    : path(track.path),
      component(track.component),
      property(track.property),
      target(root, clip, track),
      _isAngle(track.property.starts_with("localEulerAngles.") || track.property.starts_with("eulerAngles.")) {}

void AnimatedNumber::Add(const AnimationCurve& curve, float time, float weight) {
  float added = target.Evaluate(curve, time);
  if (_isAngle && _weight > 0) added = GetNearestTurn(added, _sum / _weight);
  _sum += added * weight;
  _weight += weight;
}

void AnimatedNumber::Cover() {
  if (HasAdded()) Cover(_sum / _weight, _weight);
  _sum = _weight = 0;
}

void AnimatedNumber::Cover(float above, float weight) {
  const float below = value ? *value : *rest;
  value = weight >= 1 ? above : Lerp(_isAngle ? GetNearestTurn(below, above) : below, above, weight);
}

}  // namespace rt
