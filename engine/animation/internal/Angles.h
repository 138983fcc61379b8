#pragma once
#include <cmath>

#include "engine/animation/AnimationClip.h"

// Angles are mixed along the shorter way: half-way between 350 and 10 degrees lies 0.
namespace rt {

inline bool IsAngle(const AnimationTrack& track) {
  return track.property.starts_with("localEulerAngles.") || track.property.starts_with("eulerAngles.");
}

// Returns the same direction in the turn in which it is nearest to the other one.
inline float GetNearestTurn(float degrees, float other) { return degrees + 360 * std::round((other - degrees) / 360); }

}  // namespace rt
