#include "engine/animation/AnimationClip.h"

#include <algorithm>

#include "engine/core/Describe.h"

RT_CLASS(rt::AnimationEvent, RT_FIELD(time), RT_FIELD(functionName), RT_FIELD(stringParameter), RT_FIELD(intParameter),
         RT_FIELD(floatParameter));
RT_CLASS(rt::AnimationTrack, RT_FIELD(path), RT_FIELD(component), RT_FIELD(property), RT_FIELD(curve));
RT_CLASS(rt::AnimationClip, RT_BASES(rt::DataAsset), RT_FIELD(length), RT_FIELD(isLooping), RT_FIELD(tracks),
         RT_FIELD(events));

namespace rt {

void AnimationClip::AddEvent(AnimationEvent event) {
  auto isEarlier = [](const AnimationEvent& a, const AnimationEvent& b) { return a.time < b.time; };
  events.insert(std::upper_bound(events.begin(), events.end(), event, isEarlier), std::move(event));
}

}  // namespace rt
