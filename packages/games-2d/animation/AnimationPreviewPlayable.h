#pragma once
#include "games-2d/animation/ClipSwitcher.h"

namespace Kestrum::AnimationPreview {

// Plays one of a few clips by name, for previews and for characters without a state machine.
//
//   using Util = AnimationPreviewPlayableUtil;
//   auto graph = Util::CreateGraph("Hero", rt::GraphTimeMode::GameTime);
//   auto player = Util::CreatePlayAnimationPlayable(graph, {idle, walk});
//   Util::CreatePlayableOutput(graph, player, animator, "Animation");
//   Util::PlayGraph(graph);
//   Util::PlayAnimation(player, "walk");
class AnimationPreviewPlayable : public ClipSwitcher {
  RT_OBJECT(AnimationPreviewPlayable)
  void Initialize(const std::vector<Clip>& clipsToPlay, const rt::Ref<rt::Playable>& owner, const Graph& graph);
  // Returns none for an unknown name.
  Clip GetClip(const std::string& name) const;
  // Begins the clip at the next evaluation, whatever the transition's time. An unknown name changes nothing of what
  // plays.
  void PlayAnimation(const std::string& clipName, float transitionTime = 0);
  const rt::Ref<rt::Playable>& GetMixPlayable() const { return GetMixer(); }
};

struct AnimationPreviewPlayableUtil : ClipSwitcherUtil<AnimationPreviewPlayable> {
  static Player CreatePlayAnimationPlayable(const Graph& playableGraph, const std::vector<ClipSwitcher::Clip>& clips);
};

}  // namespace Kestrum::AnimationPreview
