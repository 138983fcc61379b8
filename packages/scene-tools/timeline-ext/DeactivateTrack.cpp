/*
 * Hides a bound scene object while a clip has weight, and settles its state when the playable is
 * destroyed. The track creates one mixer for each graph and keeps a weak reference to it, through
 * which later changes of the setting reach a running graph. The mixer takes its object from the
 * first frame that supplies one and holds on to it until the end.
 */
#include "scene-tools/timeline-ext/DeactivateTrack.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::Timeline {

RT_CLASS(DeactivateTrack, RT_BASES(rt::TimelineTrack), RT_FIELD(m_PostPlaybackState));
RT_CLASS(DeactivateMixerPlayable, RT_BASES(rt::PlayableBehaviour));
RT_CLASS(DeactivePlayableAsset, RT_BASES(rt::PlayableAsset), RT_FIELD(template_).As("template"));

void DeactivateTrack::SetPostPlaybackState(PostPlaybackState state) {
  m_PostPlaybackState = state;
  UpdateTrackMode();
}

// Does nothing while no mixer is alive; CreateTrackMixer calls this again for the next one.
void DeactivateTrack::UpdateTrackMode() {
  if (auto mixer = m_ActivationMixer.Lock()) mixer->postPlaybackState = m_PostPlaybackState;
}

rt::Ref<rt::SceneObject> DeactivateTrack::GetSceneObjectBinding(const rt::Ref<rt::Director>& director) {
  const rt::Ref<rt::EngineObject> binding = director ? director->GetBinding(this) : nullptr;
  auto component = rt::Cast<rt::Component>(binding);
  return component ? component->GetSceneObject() : rt::Cast<rt::SceneObject>(binding);
}

rt::Ref<rt::Playable> DeactivateTrack::CreateTrackMixer(const rt::Ref<rt::PlayableGraph>& graph,
                                                        const rt::Ref<rt::SceneObject>&, int inputCount) {
  rt::Ref<rt::Playable> mixer = DeactivateMixerPlayable::Create(graph, inputCount);
  m_ActivationMixer = rt::Cast<DeactivateMixerPlayable>(mixer->GetBehaviour());
  // Replaces the mixer's own default, Active, with the track's setting, which would otherwise
  // count only after the next change.
  UpdateTrackMode();
  return mixer;
}

rt::Ref<rt::Playable> DeactivateMixerPlayable::Create(const rt::Ref<rt::PlayableGraph>& graph, int inputCount) {
  auto behaviour = rt::New<DeactivateMixerPlayable>();
  // Set here alone, so the behaviours that clips clone from their template stay idle in
  // ProcessFrame.
  behaviour->_isMixer = true;
  return graph->CreateScript(behaviour, inputCount);
}

void DeactivateMixerPlayable::ProcessFrame(const rt::Ref<rt::Playable>& playable, const rt::FrameData&,
                                           const rt::Ref<rt::EngineObject>& playerData) {
  if (!_isMixer) return;
  if (!m_BoundSceneObject) {
    m_BoundSceneObject = rt::Cast<rt::SceneObject>(playerData);
    if (!m_BoundSceneObject) return;
    // Must be read before the first SetActive below, or Revert would restore a state that the
    // mixer itself had set.
    m_BoundSceneObjectInitialStateIsActive = m_BoundSceneObject->GetActiveSelf();
  }
  bool isHidden = false;
  // One input above zero is enough: weights of 0 and 0.3 hide the object, and it stays hidden
  // through a blend until the last weight reaches 0.
  for (int i = 0; i < playable->GetInputCount() && !isHidden; ++i) isHidden = playable->GetInputWeight(i) > 0;
  m_BoundSceneObject->SetActive(!isHidden);
}

void DeactivateMixerPlayable::OnPlayableDestroy(const rt::Ref<rt::Playable>&) {
  using enum DeactivateTrack::PostPlaybackState;
  // Nothing was bound if no frame was processed, and a clip's behaviour never binds an object, so
  // neither changes a state here.
  if (!m_BoundSceneObject) return;
  if (postPlaybackState == Revert)
    m_BoundSceneObject->SetActive(m_BoundSceneObjectInitialStateIsActive);
  else if (postPlaybackState == Active || postPlaybackState == Inactive)
    m_BoundSceneObject->SetActive(postPlaybackState == Active);
}

}  // namespace Kestrum::Nimbo::Timeline
