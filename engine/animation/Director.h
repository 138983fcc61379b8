#pragma once
#include "engine/animation/Timeline.h"
#include "engine/scene/Behaviour.h"

namespace rt {

class TimelinePlay;

// Gives an object of the scene to the track, or the exposed reference, of that name.
struct DirectorBinding {
  RT_RECORD(DirectorBinding)
  std::string name;
  Ref<EngineObject> target;
  WeakRef<TimelineTrack> track;  // set by code; the binding then holds for that track alone, whatever its name
};

// Plays a timeline. Between all OnFrame and all OnLateFrame it moves the root's time, evaluates the graph there, and
// sends the notifications that it has passed. The graph is built by Play, and destroyed at the end, by Stop, and with
// the director. While the director is disabled its clips are paused.
//
//   Director
//     timeline: @"opening.asset"
//     bindings: [{name: Hero target: &heroAnimator}]
//     references: [{name: door target: &door}]
class Director : public Behaviour, public ReferenceResolver {
  RT_OBJECT(Director)
  Director();
  ~Director() override;

  // Another one counts from the next Play on, which starts it from its beginning.
  Ref<TimelineAsset> timeline;
  bool playOnStart = true;  // plays whenever it is enabled
  bool isLooping = false;
  std::vector<DirectorBinding> bindings;
  std::vector<DirectorBinding> references;

  // The root outlives the graphs, and with it its time and its speed.
  const Ref<Playable>& GetRoot() const { return _root; }
  // Returns none while nothing is played or paused.
  const Ref<PlayableGraph>& GetGraph() const { return _graph; }
  bool IsPlaying() const { return _isPlaying; }
  void Play();  // from the beginning when it stands at the end
  void Pause();
  void Stop();  // back to the beginning

  // Returns what the track is bound to, else what its parent is, else none.
  Ref<EngineObject> GetBinding(const Ref<TimelineTrack>& track) const;
  void SetBinding(const Ref<TimelineTrack>& track, Ref<EngineObject> target);
  Ref<EngineObject> GetReference(std::string_view name) const override;

  // Tells all receivers among the enabled components of the object.
  void Notify(const Ref<PlayableNotification>& notification, const Box& context = {});

 protected:
  void OnStarted() override;
  void OnEnabled() override;
  void OnLateFrame() override;
  void OnDisabled() override { _root->Pause(); }
  void OnDestroyed() override { End(); }

 private:
  void Build();
  void BindOutputs();
  void End();
  // Sends the notifications from `from` on and before `to`. Returns false when a receiver has taken over by moving the
  // time or ending the play.
  bool SendNotifications(double from, double to);
  void Deliver(const Ref<EngineObject>& target, const Ref<PlayableNotification>& notification, const Box& context);

  Ref<Playable> _root = New<Playable>();
  Ref<PlayableGraph> _graph;
  Ref<TimelinePlay> _play;
  Ref<TimelineAsset> _builtFrom;
  std::vector<Ref<PlayableNotification>> _sentOnce;
  bool _isPlaying = false;
  bool _isFirstFrame = false;
};

}  // namespace rt
