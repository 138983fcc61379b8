/*
 * Makes the playable that plays an animation clip in a graph: the asset of a timeline clip creates
 * one for its clip and adds it to the graph.
 */
#include "engine/animation/AnimationPlayables.h"

#include "engine/core/Describe.h"

namespace rt {

RT_CLASS(AnimationClipPlayable, RT_BASES(Playable), RT_GETTER(Clip));
RT_CLASS(AnimationPlayableAsset, RT_BASES(PlayableAsset), RT_FIELD(clip));
RT_CLASS(AnimatorTrack, RT_BASES(TimelineTrack));

AnimationClipPlayable::AnimationClipPlayable(Ref<AnimationClip> clip) : _clip(std::move(clip)) {
  // Without a clip the duration stays as Playable set it.
  if (_clip) duration = _clip->length;
}

Ref<Playable> AnimationPlayableAsset::CreatePlayable(const Ref<PlayableGraph>& graph, const Ref<SceneObject>&) {
  return graph->Add(New<AnimationClipPlayable>(clip));
}

}  // namespace rt
