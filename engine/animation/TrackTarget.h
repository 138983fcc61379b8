#pragma once
#include "engine/animation/AnimationClip.h"
#include "engine/scene/SceneObject.h"

namespace rt {

// The number that a track moves, found once by its names.
class TrackTarget {
 public:
  // An error in the log, and no effect, when the object has nothing of those names.
  TrackTarget(const SceneObject& root, const AnimationClip& clip, const AnimationTrack& track);
  bool Exists() const { return bool(_object); }
  // Returns what the track says at that time: a flag has the value of the last key that was reached.
  float Evaluate(const AnimationCurve& curve, float time) const;
  // Returns 0 where there is no such number.
  float Get() const;
  void Set(float value) const;
  bool operator==(const TrackTarget&) const = default;

 private:
  bool Find(const SceneObject& root, const AnimationTrack& track);

  Ref<Object> _object;
  const Type* _owner = nullptr;
  std::vector<const Member*> _members;  // from the object down to the number; none for the active flag
  bool _isFlag = false;
};

}  // namespace rt
