/*
 * Finds clips in a director's timeline and builds the playables whose behaviour a creator action
 * supplies. On each graph build an asset asks its slot for the action, puts a new mediator into
 * the graph and lets the action fill in the mediator's callbacks. The animation asset first builds
 * its ordinary playable and records it with its director and clip, since the override behaviour
 * reads these back when the graph starts. That behaviour then feeds the animation playable through
 * a separate output, copying time and weight from the mediator's playable in each frame.
 */
#include "scene-tools/timeline-ext/CustomPlayables.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::Timeline {

RT_CLASS(PlayableBehaviourMediator, RT_BASES(rt::PlayableBehaviour));
RT_CLASS(CustomPlayableAsset, RT_BASES(rt::PlayableAsset));
RT_CLASS(AnimationOverridePlayableAsset, RT_BASES(rt::AnimationPlayableAsset));
RT_CLASS(AnimationOverridePlayableBehaviour, RT_BASES(rt::PlayableBehaviour));

namespace {

using rt::Ref;

// Clips without an asset are skipped, so the predicate can take its argument by reference.
template <class Fits>
std::vector<Ref<rt::TimelineClip>> FindClips(const Ref<rt::Director>& director, Fits fits) {
  std::vector<Ref<rt::TimelineClip>> found;
  if (!director || !director->timeline) return found;
  for (const rt::TimelineAsset::Output& output : director->timeline->GetOutputs())
    for (const Ref<rt::TimelineClip>& clip : output.source->clips)
      if (clip && clip->asset && fits(*clip->asset)) found.push_back(clip);
  return found;
}

// The action runs while the graph is still being built, so its callbacks are in place before the
// playable is returned. Without an action the mediator stays in the graph and ignores each call.
Ref<rt::Playable> CreateMediated(const Ref<rt::PlayableGraph>& graph, const CreatorAction& creatorAction) {
  auto mediator = rt::New<PlayableBehaviourMediator>();
  Ref<rt::Playable> playable = graph->CreateScript(mediator);
  if (creatorAction) creatorAction(mediator);
  return playable;
}

}  // namespace

// Compares by identity, so an equal asset that is another object doesn't match.
Ref<rt::TimelineClip> PlayableDirectorExtensions::GetTimelineClip(Director playableDirector,
                                                                  const Ref<rt::PlayableAsset>& target) {
  auto clips = FindClips(playableDirector, [&](const rt::PlayableAsset& asset) { return &asset == target.Get(); });
  return clips.empty() ? nullptr : clips[0];
}

std::vector<Ref<rt::TimelineClip>> PlayableDirectorExtensions::GetTimeLineClips(Director playableDirector,
                                                                                const rt::Type& type) {
  return FindClips(playableDirector, [&](const rt::PlayableAsset& asset) { return &asset.GetType() == &type; });
}

// If two clips of the type share the display name, the first one wins.
Ref<rt::PlayableAsset> PlayableDirectorExtensions::GetPlayableAsset(Director playableDirector, const rt::Type& type,
                                                                    std::string_view name) {
  for (const Ref<rt::TimelineClip>& clip : GetTimeLineClips(playableDirector, type))
    if (clip->displayName == name) return clip->asset;
  return nullptr;
}

// Replaces all six callbacks at once; an empty argument switches that call off.
void PlayableBehaviourMediator::SetPlayableBehaviour(GraphCall onGraphStart, GraphCall onGraphStop,
                                                     FrameCall onBehaviourPlay, FrameCall onBehaviourPause,
                                                     FrameCall prepareFrame, ProcessCall processFrame) {
  _onGraphStart = std::move(onGraphStart);
  _onGraphStop = std::move(onGraphStop);
  _onBehaviourPlay = std::move(onBehaviourPlay);
  _onBehaviourPause = std::move(onBehaviourPause);
  _prepareFrame = std::move(prepareFrame);
  _processFrame = std::move(processFrame);
}

void PlayableBehaviourMediator::SetPlayableBehaviour(const Ref<rt::PlayableBehaviour>& playableBehaviour) {
  using Other = rt::PlayableBehaviour;
  SetPlayableBehaviour({playableBehaviour, &Other::OnGraphStart}, {playableBehaviour, &Other::OnGraphStop},
                       {playableBehaviour, &Other::OnBehaviourPlay}, {playableBehaviour, &Other::OnBehaviourPause},
                       {playableBehaviour, &Other::PrepareFrame}, {playableBehaviour, &Other::ProcessFrame});
}

// Forgetting the earlier users keeps the new action from being dropped on their account.
void CreatorSlot::Set(CreatorAction action) {
  _users.clear();
  // The old action is destroyed only after the new one is stored, so whatever its destruction sets
  // off already finds the new state.
  std::exchange(_action, std::move(action));
}

CreatorAction CreatorSlot::Use(const Ref<rt::PlayableGraph>& graph) {
  const size_t before = _users.size();
  std::erase_if(_users, [](const rt::WeakRef<rt::Director>& user) { return !user.Lock(); });
  // With one user that has since died, the count goes from 1 to 0 and the action is cleared before
  // the new director gets it. A count of 0 from the start means that the action is fresh, and it
  // stays.
  if (before > 0 && _users.empty()) Set(nullptr);
  // A director that builds twice is listed twice; both entries expire together, so the test above
  // still holds.
  if (const auto user = rt::Cast<rt::Director>(graph->GetResolver())) _users.push_back(user);
  return _action;
}

Ref<rt::Playable> CustomPlayableAsset::CreatePlayable(const Ref<rt::PlayableGraph>& graph,
                                                      const Ref<rt::SceneObject>&) {
  return CreateMediated(graph, _creatorAction.Use(graph));
}

Ref<rt::Playable> AnimationOverridePlayableAsset::CreatePlayable(const Ref<rt::PlayableGraph>& graph,
                                                                 const Ref<rt::SceneObject>& owner) {
  _animationClipPlayable = AnimationPlayableAsset::CreatePlayable(graph, owner);
  _playableDirector = rt::Cast<rt::Director>(graph->GetResolver());
  // Needs the director that was stored just before. The action below may already ask for all three
  // records.
  _timelineClip = PlayableDirectorExtensions::GetTimelineClip(GetPlayableDirector(), this);
  const CreatorAction creatorAction = _creatorAction.Use(graph);
  return creatorAction ? CreateMediated(graph, creatorAction) : _animationClipPlayable;
}

void AnimationOverridePlayableBehaviour::OnGraphStart(const Ref<rt::Playable>& playable) {
  const Ref<rt::PlayableGraph> graph = playable->GetGraph();
  // A restart of the same graph keeps its output; a rebuilt graph needs a new one.
  if (_playableOutput && _playableOutput->source->GetGraph() == graph) return;
  const Ref<AnimationOverridePlayableAsset> asset = _playableAssetMediator.Lock();
  const Ref<rt::TimelineClip> clip = asset->GetTimelineClip();
  _playableOutput = graph->CreateOutput(
      clip->displayName, rt::Cast<rt::Director>(graph->GetResolver())->GetBinding(clip->GetParentTrack()));
  _playableOutput->source = asset->GetAnimationClipPlayable();
  // Silent until PrepareFrame supplies the clip's weight.
  _playableOutput->weight = 0;
}

void AnimationOverridePlayableBehaviour::OnBehaviourPause(const Ref<rt::Playable>&, const rt::FrameData&) {
  _playableOutput->source->Pause();
  // Without this the output would keep the weight of the last prepared frame.
  _playableOutput->weight = 0;
}

void AnimationOverridePlayableBehaviour::PrepareFrame(const Ref<rt::Playable>& playable, const rt::FrameData& frame) {
  // The animation playable isn't an input of the mediator, so its time has to be carried over by
  // hand.
  _playableOutput->source->time = playable->time;
  _playableOutput->weight = frame.effectiveWeight;
}

}  // namespace Kestrum::Nimbo::Timeline
