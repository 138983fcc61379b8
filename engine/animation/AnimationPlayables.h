#pragma once
#include "engine/animation/AnimationClip.h"
#include "engine/animation/Timeline.h"

// Animation clips in playable graphs and on timelines.
namespace rt {

// Gives its clip's values at its time to the animator that it leads to, and sends the clip's events while it has
// weight.
class AnimationClipPlayable : public Playable {
  RT_OBJECT(AnimationClipPlayable)
  explicit AnimationClipPlayable(Ref<AnimationClip> clip);
  const Ref<AnimationClip>& GetClip() const { return _clip; }

 private:
  friend class AnimatedPose;
  friend class TimelinePlay;
  Ref<AnimationClip> _clip;
  double _sampledTime = 0;
  int64_t _sampledIn = -1;  // the number of the evaluation in which it last had weight
  // The play has just run past its end, where it had this weight. The object has still to be brought there.
  std::optional<float> _endWeight;
};

// The asset of a timeline clip that plays an animation clip.
class AnimationPlayableAsset : public PlayableAsset {
  RT_OBJECT(AnimationPlayableAsset)
  Ref<AnimationClip> clip;

  Ref<Playable> CreatePlayable(const Ref<PlayableGraph>& graph, const Ref<SceneObject>& owner) override;
  double GetDuration() const override { return clip ? clip->length : kDefaultDuration; }
};

// A track of animation clips, bound to an animator.
class AnimatorTrack : public TimelineTrack {
  RT_OBJECT(AnimatorTrack)
};

}  // namespace rt
