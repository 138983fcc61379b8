/*
 * Describes animation clips for loading and saving, and keeps their contents in order. AddEvent
 * holds the events sorted by time, and AfterLoad relies on it to sort what came from a file.
 * AfterLoad also drops damaged tracks and events, works out a length that is zero, and reports all
 * faults together at the end.
 */
#include "engine/animation/AnimationClip.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace rt {

RT_CLASS(AnimationEvent, RT_FIELD(time), RT_FIELD(functionName), RT_FIELD(stringParameter), RT_FIELD(intParameter),
         RT_FIELD(floatParameter), RT_FIELD(isForSome));
RT_CLASS(AnimationTrack, RT_FIELD(path), RT_FIELD(component), RT_FIELD(property), RT_FIELD(curve));
RT_CLASS(AnimationClip, RT_BASES(DataAsset, ISaveCallbacks), RT_FIELD(length), RT_FIELD(isLooping), RT_FIELD(tracks),
         RT_FIELD(events));

namespace {

bool IsEarlier(const AnimationEvent& a, const AnimationEvent& b) { return a.time < b.time; }

// Times must rise strictly, so two keys at the same time fail. Tangents may be infinite but not
// NaN, and a curve without keys passes.
bool IsSound(const AnimationCurve& curve) {
  float before = -INFINITY;
  for (const Keyframe& key : curve.keys) {
    if (!std::isfinite(key.time) || key.time <= before || !std::isfinite(key.value)) return false;
    if (std::isnan(key.inTangent) || std::isnan(key.outTangent)) return false;
    before = key.time;
  }
  return true;
}

}  // namespace

// Needs the list to be sorted already. An event goes behind those of the same time, so they keep
// the order in which they were added.
void AnimationClip::AddEvent(AnimationEvent event) {
  events.insert(std::upper_bound(events.begin(), events.end(), event, IsEarlier), std::move(event));
}

// Repairs everything before it throws, so the clip is left consistent even when the exception
// leaves here.
void AnimationClip::AfterLoad() {
  std::string faults;
  auto note = [&](const std::string& fault) { faults += (faults.empty() ? "" : "; ") + fault; };
  if (!std::isfinite(length) || length < 0) {
    note("its length is no time");
    length = 0;
  }
  std::erase_if(tracks, [&](const AnimationTrack& track) {
    if (IsSound(track.curve)) return false;
    note("the keys of the track " + track.property + " are not numbers at rising times");
    return true;
  });
  std::erase_if(events, [&](const AnimationEvent& event) {
    if (std::isfinite(event.time) && event.time >= 0) return false;
    note("the event " + event.functionName + " is at no time");
    return true;
  });
  // Takes the list out and adds the events one by one, which sorts them whatever their order in
  // the file.
  for (AnimationEvent& event : std::exchange(events, {})) AddEvent(std::move(event));
  // Covers a stored zero and a length rejected above. With the last event at 1.5 and the last key
  // at 2, the length becomes 2.
  if (length == 0) {
    if (!events.empty()) length = events.back().time;
    for (const AnimationTrack& track : tracks)
      if (!track.curve.keys.empty()) length = std::max(length, track.curve.keys.back().time);
  }
  if (!faults.empty()) throw InvalidDataException("The clip '" + GetName() + "' is damaged: " + faults);
}

}  // namespace rt
