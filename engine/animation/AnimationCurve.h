#pragma once
#include <vector>

#include "engine/core/Type.h"

namespace rt {

struct Keyframe {
  RT_RECORD(Keyframe)
  float time = 0, value = 0;
  // Slopes in value per time, of the arriving and the leaving side. An infinite one holds the left value:
  // content writes a key that leaps to the next one as {time: 1 value: 3 outTangent: Infinity}.
  float inTangent = 0, outTangent = 0;
  // The slopes follow from the neighbours, and change with them.
  bool isSmooth = false;
  bool operator==(const Keyframe&) const = default;
};

// A value over time, drawn through keys with slopes. Before the first and after the last key it holds their values;
// without keys it is 0.
struct AnimationCurve {
  RT_RECORD(AnimationCurve)
  std::vector<Keyframe> keys;  // by rising time
  bool operator==(const AnimationCurve&) const = default;

  static AnimationCurve Constant(float timeStart, float timeEnd, float value);
  static AnimationCurve Linear(float timeStart, float valueStart, float timeEnd, float valueEnd);
  // Flat at both ends.
  static AnimationCurve EaseInOut(float timeStart, float valueStart, float timeEnd, float valueEnd);

  // The place of the new key, or -1 when there is one at that time already or the time is not finite.
  int AddKey(float time, float value);  // smooth
  int AddKey(const Keyframe& key);
  void Clear() { keys.clear(); }
  float Evaluate(float time) const;
};

}  // namespace rt
