#pragma once
#include "engine/animation/AnimationPlayables.h"
#include "engine/animation/Director.h"

// How a game's code reaches into a timeline: it looks clips up, and gives them their behaviour by callbacks.
//
//   auto asset = PlayableDirectorExtensions::GetPlayableAsset<CustomPlayableAsset>(director, "Sparkle");
//   asset->SetCreatorAction([=](auto mediator) { mediator->SetPlayableBehaviour(sparkle); });
//   director->Play();
namespace Kestrum::Nimbo::Timeline {

// These go through the tracks and their clips in order, and return none or nothing where no clip fits. A type means
// exactly that class, not one derived from it.
struct PlayableDirectorExtensions {
  using Director = const rt::Ref<rt::Director>&;
  static rt::Ref<rt::TimelineClip> GetTimelineClip(Director playableDirector, const rt::Ref<rt::PlayableAsset>& target);
  static std::vector<rt::Ref<rt::TimelineClip>> GetTimeLineClips(Director playableDirector, const rt::Type& type);
  // `name` is the clip's display name.
  static rt::Ref<rt::PlayableAsset> GetPlayableAsset(Director playableDirector, const rt::Type& type,
                                                     std::string_view name);

  template <class T>
  static std::vector<rt::Ref<rt::TimelineClip>> GetTimeLineClips(Director playableDirector) {
    return GetTimeLineClips(playableDirector, T::StaticType());
  }
  template <class T>
  static rt::Ref<T> GetPlayableAsset(Director playableDirector, std::string_view name) {
    return rt::Cast<T>(GetPlayableAsset(playableDirector, T::StaticType(), name));
  }
};

// Passes each call of the graph on to its callback, where there is one.
class PlayableBehaviourMediator : public rt::PlayableBehaviour {
  RT_OBJECT(PlayableBehaviourMediator)
  using PlayableRef = const rt::Ref<rt::Playable>&;
  using PlayerData = const rt::Ref<rt::EngineObject>&;
  using GraphCall = rt::Action<PlayableRef>;
  using FrameCall = rt::Action<PlayableRef, const rt::FrameData&>;
  using ProcessCall = rt::Action<PlayableRef, const rt::FrameData&, PlayerData>;

  void SetPlayableBehaviour(GraphCall onGraphStart, GraphCall onGraphStop, FrameCall onBehaviourPlay,
                            FrameCall onBehaviourPause, FrameCall prepareFrame, ProcessCall processFrame);
  // Takes the six calls of that behaviour.
  void SetPlayableBehaviour(const rt::Ref<rt::PlayableBehaviour>& playableBehaviour);

  void OnGraphStart(PlayableRef playable) override { Call(_onGraphStart, playable); }
  void OnGraphStop(PlayableRef playable) override { Call(_onGraphStop, playable); }
  void OnBehaviourPlay(PlayableRef playable, const rt::FrameData& frame) override {
    Call(_onBehaviourPlay, playable, frame);
  }
  void OnBehaviourPause(PlayableRef playable, const rt::FrameData& frame) override {
    Call(_onBehaviourPause, playable, frame);
  }
  void PrepareFrame(PlayableRef playable, const rt::FrameData& frame) override { Call(_prepareFrame, playable, frame); }
  void ProcessFrame(PlayableRef playable, const rt::FrameData& frame, PlayerData playerData) override {
    Call(_processFrame, playable, frame, playerData);
  }

 private:
  static void Call(const auto& callback, const auto&... arguments) {
    if (callback) callback(arguments...);
  }

  GraphCall _onGraphStart, _onGraphStop;
  FrameCall _onBehaviourPlay, _onBehaviourPause, _prepareFrame;
  ProcessCall _processFrame;
};

// Called with the new mediator of a clip whenever a director builds its graph.
using CreatorAction = rt::Action<const rt::Ref<PlayableBehaviourMediator>&>;

// The creator action of an asset, which outlives the scene objects that play it. The action goes with the last director
// that has used it, because the next one may belong to a panel that is opened anew and has not set its own yet.
class CreatorSlot {
 public:
  void Set(CreatorAction action);
  bool IsSet() const { return bool(_action); }
  // Returns the action for the director that builds the graph; there may be none.
  CreatorAction Use(const rt::Ref<rt::PlayableGraph>& graph);

 private:
  CreatorAction _action;
  std::vector<rt::WeakRef<rt::Director>> _users;
};

class CustomPlayableAsset : public rt::PlayableAsset {
  RT_OBJECT(CustomPlayableAsset)
  void SetCreatorAction(CreatorAction action) { _creatorAction.Set(std::move(action)); }
  rt::Ref<rt::Playable> CreatePlayable(const rt::Ref<rt::PlayableGraph>& graph,
                                       const rt::Ref<rt::SceneObject>&) override;

 private:
  CreatorSlot _creatorAction;
};

// A plain animation clip, until it is given a creator action: the track then plays a mediator in its place, whose
// callbacks drive the animation.
class AnimationOverridePlayableAsset : public rt::AnimationPlayableAsset {
  RT_OBJECT(AnimationOverridePlayableAsset)
  void SetCreatorAction(CreatorAction action) { _creatorAction.Set(std::move(action)); }
  bool GetIsCustom() const { return _creatorAction.IsSet(); }
  // These three belong to the graph that was built last.
  const rt::Ref<rt::Playable>& GetAnimationClipPlayable() const { return _animationClipPlayable; }
  rt::Ref<rt::TimelineClip> GetTimelineClip() const { return _timelineClip.Lock(); }
  rt::Ref<rt::Director> GetPlayableDirector() const { return _playableDirector.Lock(); }

  rt::Ref<rt::Playable> CreatePlayable(const rt::Ref<rt::PlayableGraph>& graph,
                                       const rt::Ref<rt::SceneObject>& owner) override;

 private:
  rt::Ref<rt::Playable> _animationClipPlayable;
  rt::WeakRef<rt::TimelineClip> _timelineClip;
  rt::WeakRef<rt::Director> _playableDirector;
  CreatorSlot _creatorAction;
};

// For the mediator of such an asset: plays its animation through an output of its own, with the clip's weight.
class AnimationOverridePlayableBehaviour : public rt::PlayableBehaviour {
  RT_OBJECT(AnimationOverridePlayableBehaviour)
  explicit AnimationOverridePlayableBehaviour(const rt::Ref<AnimationOverridePlayableAsset>& asset)
      : _playableAssetMediator(asset) {}

  // Makes the output, once for each graph.
  void OnGraphStart(const rt::Ref<rt::Playable>& playable) override;
  void OnBehaviourPlay(const rt::Ref<rt::Playable>&, const rt::FrameData&) override { _playableOutput->source->Play(); }
  void OnBehaviourPause(const rt::Ref<rt::Playable>&, const rt::FrameData&) override;
  void PrepareFrame(const rt::Ref<rt::Playable>& playable, const rt::FrameData& frame) override;

 private:
  rt::WeakRef<AnimationOverridePlayableAsset> _playableAssetMediator;
  rt::Ref<rt::PlayableOutput> _playableOutput;
};

}  // namespace Kestrum::Nimbo::Timeline
