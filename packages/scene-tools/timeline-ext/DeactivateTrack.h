#pragma once
#include "engine/animation/Director.h"

// The track that hides its scene object while one of its clips plays, and shows it at all other times.
namespace Kestrum::Nimbo::Timeline {

class DeactivateMixerPlayable;

class DeactivateTrack : public rt::TimelineTrack {
  RT_OBJECT(DeactivateTrack)
  // What becomes of the object when the graph is destroyed. Revert gives it the state that it had in the first frame.
  enum class PostPlaybackState { Active, Inactive, Revert, LeaveAsIs };
  RT_NESTED_ENUM(PostPlaybackState, Active, Inactive, Revert, LeaveAsIs)

  PostPlaybackState GetPostPlaybackState() const { return m_PostPlaybackState; }
  // Counts for the graph that was built last as well.
  void SetPostPlaybackState(PostPlaybackState state);
  // Returns the object that authoring tools preview: the bound one, or that of a bound component. The track itself acts
  // on a bound scene object only.
  rt::Ref<rt::SceneObject> GetSceneObjectBinding(const rt::Ref<rt::Director>& director);

  rt::Ref<rt::Playable> CreateTrackMixer(const rt::Ref<rt::PlayableGraph>& graph, const rt::Ref<rt::SceneObject>&,
                                         int inputCount) override;

 protected:
  void OnCreateClip(const rt::Ref<rt::TimelineClip>& clip) override { clip->displayName = "Deactive"; }

 private:
  void UpdateTrackMode();

  PostPlaybackState m_PostPlaybackState = PostPlaybackState::LeaveAsIs;
  rt::WeakRef<DeactivateMixerPlayable> m_ActivationMixer;
};

class DeactivateMixerPlayable : public rt::PlayableBehaviour {
  RT_OBJECT(DeactivateMixerPlayable)
  DeactivateTrack::PostPlaybackState postPlaybackState = DeactivateTrack::PostPlaybackState::Active;

  static rt::Ref<rt::Playable> Create(const rt::Ref<rt::PlayableGraph>& graph, int inputCount);
  void ProcessFrame(const rt::Ref<rt::Playable>& playable, const rt::FrameData&,
                    const rt::Ref<rt::EngineObject>& playerData) override;
  void OnPlayableDestroy(const rt::Ref<rt::Playable>&) override;

 private:
  // Only one that Create has made acts. A clip's would show the object in each frame, just before the mixer hides it.
  bool _isMixer = false;
  bool m_BoundSceneObjectInitialStateIsActive = false;
  rt::Ref<rt::SceneObject> m_BoundSceneObject;
};

class DeactivePlayableAsset : public rt::PlayableAsset {
  RT_OBJECT(DeactivePlayableAsset)
  rt::Ref<DeactivateMixerPlayable> template_ = rt::New<DeactivateMixerPlayable>();

  rt::Ref<rt::Playable> CreatePlayable(const rt::Ref<rt::PlayableGraph>& graph,
                                       const rt::Ref<rt::SceneObject>&) override {
    return graph->CreateScript(template_->Clone());
  }
  rt::ClipCaps GetClipCaps() const override { return rt::ClipCaps::None; }
};

}  // namespace Kestrum::Nimbo::Timeline
