#include "engine/animation/AnimationPlayables.h"

#include "engine/core/Describe.h"

RT_CLASS(rt::AnimationClipPlayable, RT_BASES(rt::Playable), RT_GETTER(Clip));
RT_CLASS(rt::AnimationPlayableAsset, RT_BASES(rt::PlayableAsset), RT_FIELD(clip));
RT_CLASS(rt::AnimatorTrack, RT_BASES(rt::TimelineTrack));

namespace rt {

AnimationClipPlayable::AnimationClipPlayable(Ref<AnimationClip> clip) : _clip(std::move(clip)) {
  if (_clip) duration = _clip->length;
}

Ref<Playable> AnimationPlayableAsset::CreatePlayable(const Ref<PlayableGraph>& graph, const Ref<SceneObject>&) {
  return graph->Add(New<AnimationClipPlayable>(clip));
}

}  // namespace rt
