#pragma once
#include "engine/animation/AnimationCurve.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/DataAsset.h"

namespace rt {

// At its time the function of that name is called on the components beside the animator. It may take nothing, the int,
// the float, the text, or this record.
struct AnimationEvent {
  RT_RECORD(AnimationEvent)
  float time = 0;  // seconds
  std::string functionName;
  std::string stringParameter;
  int intParameter = 0;
  float floatParameter = 0;
  bool isForSome = false;  // Figures share the clip, and those without a component that takes the event are no error.
  bool operator==(const AnimationEvent&) const = default;
};

// Moves one number of an object: "localPosition.x" of the component "Transform" on the child "arm/hand". Without a
// component the property is "active", the scene object's own flag.
struct AnimationTrack {
  RT_RECORD(AnimationTrack)
  std::string path;  // from the animator's object; "" is that one
  std::string component;
  std::string property;
  AnimationCurve curve;
};

class AnimationClip : public DataAsset, public ISaveCallbacks {
  RT_OBJECT(AnimationClip)
  float length = 0;  // seconds; content that gives none ends with its last key or event
  bool isLooping = false;
  std::vector<AnimationTrack> tracks;
  // By rising time. Whoever plays the clip hears all of them.
  std::vector<AnimationEvent> events;

  void AddEvent(AnimationEvent event);
  // A looping clip of less than a millisecond is played once.
  bool CanLoop() const { return isLooping && length >= 0.001f; }

  void BeforeSave() override {}
  // Leaves out what cannot be played, and says so.
  void AfterLoad() override;
};

}  // namespace rt
