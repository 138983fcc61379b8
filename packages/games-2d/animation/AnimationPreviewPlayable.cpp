#include "games-2d/animation/AnimationPreviewPlayable.h"

#include "engine/core/Describe.h"

namespace Kestrum::AnimationPreview {

RT_CLASS(AnimationPreviewPlayable, RT_BASES(ClipSwitcher));

void AnimationPreviewPlayable::Initialize(const std::vector<Clip>& clipsToPlay, const rt::Ref<rt::Playable>& owner,
                                          const Graph& graph) {
  SetUp(owner, graph, int(clipsToPlay.size()));
  for (const Clip& clip : clipsToPlay) {
    if (const int input = AddClipPlayable(clip); input >= 0) GetMixer()->ConnectInput(input, GetClipPlayables()[input]);
  }
}

AnimationPreviewPlayable::Clip AnimationPreviewPlayable::GetClip(const std::string& name) const {
  return GetClipDic().contains(name) ? GetClipDic().at(name) : nullptr;
}

void AnimationPreviewPlayable::PlayAnimation(const std::string& clipName, float) {
  Request(GetClipIndexDic().contains(clipName) ? GetClipIndexDic().at(clipName) : -1);
}

using Util = AnimationPreviewPlayableUtil;

Util::Player Util::CreatePlayAnimationPlayable(const Graph& playableGraph,
                                               const std::vector<ClipSwitcher::Clip>& clips) {
  const Player player = ClipSwitcher::Create<AnimationPreviewPlayable>(playableGraph);
  player->Initialize(clips, player->scriptPlayable.Lock(), playableGraph);
  return player;
}

}  // namespace Kestrum::AnimationPreview
