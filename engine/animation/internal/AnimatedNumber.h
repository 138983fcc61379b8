#pragma once
#include "engine/animation/TrackTarget.h"

namespace rt {

// One number that clips move, with all that is mixed for a pose: clips add their values, each with its weight, and what
// they cover is what was laid down before them, else the number's rest.
class AnimatedNumber {
 public:
  AnimatedNumber(const SceneObject& root, const AnimationClip& clip, const AnimationTrack& track);

  const std::string path, component, property;  // of its track
  const TrackTarget target;
  std::optional<float> rest;   // what it was before a clip moved it
  std::optional<float> value;  // in the pose at hand
  float written = NAN;         // what the object made of the last one
  bool isMoved = false;        // had a value in the last pose

  bool HasAdded() const { return _weight > 0; }
  void Add(const AnimationCurve& curve, float time, float weight);
  // Lays down what was added.
  void Cover();
  void Cover(float above, float weight);

 private:
  bool _isAngle;
  float _sum = 0, _weight = 0;
};

}  // namespace rt
