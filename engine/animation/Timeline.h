#pragma once
#include "engine/animation/PlayableGraph.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/DataAsset.h"

// What a director plays: tracks of clips and markers. The asset knows no scene; the director binds each track to an
// object, by the track's name.
//
//   TimelineAsset Opening
//     tracks:
//       - !rt.AnimatorTrack
//         name: Hero
//         clips:
//           - {displayName: Wave start: 1 asset: !rt.AnimationPlayableAsset {clip: @"wave.asset"}}
//           - {start: 2.5 duration: 2 easeOut: 0.5 asset: !rt.AnimationPlayableAsset {clip: @"walk.asset"}}
namespace rt {

class TimelineTrack;

// What a timeline may do with a clip.
enum class ClipCaps { None, Blending };

// What a clip plays. All directors of the timeline share it; each gets a playable of its own.
class PlayableAsset : public Object {
  RT_OBJECT(PlayableAsset)
  static constexpr double kDefaultDuration = 1;

  // `owner` is the director's object.
  virtual Ref<Playable> CreatePlayable(const Ref<PlayableGraph>& graph, const Ref<SceneObject>& owner) = 0;
  // Returns the length of a clip that states none. It is asked for after CreatePlayable.
  virtual double GetDuration() const { return kDefaultDuration; }
  virtual ClipCaps GetClipCaps() const { return ClipCaps::Blending; }
};

// A clip is active from its start until just before its end; one that ends the timeline, at its end as well. Its
// playable is paused at other times, with weight 0; once the play head has passed it, its time is exactly its duration.
// Clips of one track that overlap fade into each other evenly, if their assets can blend.
class TimelineClip : public Object {
  RT_OBJECT(TimelineClip)
  std::string displayName;
  double start = 0;                // seconds
  std::optional<double> duration;  // none: that of the asset
  double easeIn = 0, easeOut = 0;  // seconds in which its weight rises from 0, and falls to 0
  Ref<PlayableAsset> asset;

  double GetDuration() const { return duration ? *duration : asset->GetDuration(); }
  Ref<TimelineTrack> GetParentTrack() const;

 private:
  friend class TimelineTrack;
  WeakRef<TimelineTrack> _track;
};

// A point in time. One that is a PlayableNotification as well is sent when the play head passes it.
class TimelineMarker : public Object {
  RT_OBJECT(TimelineMarker)
  double time = 0;  // seconds
};

// Its clips are the inputs of one mixer, by rising start; the mixer is processed in every frame with the track's
// binding. Its markers go to the receivers on the bound object.
class TimelineTrack : public Object, public ISaveCallbacks {
  RT_OBJECT(TimelineTrack)
  std::string name;
  std::vector<Ref<TimelineClip>> clips;
  std::vector<Ref<TimelineMarker>> markers;
  // They are played after this track, and with its binding where they have none.
  std::vector<Ref<TimelineTrack>> children;

  Ref<TimelineTrack> GetParent() const { return _parent.Lock(); }
  Ref<TimelineClip> CreateClip(Ref<PlayableAsset> asset, double start = 0, std::optional<double> duration = {});
  void AddChild(Ref<TimelineTrack> child);

  // Called before the playables of the clips are made. `owner` is the director's object.
  virtual Ref<Playable> CreateTrackMixer(const Ref<PlayableGraph>& graph, const Ref<SceneObject>& owner,
                                         int inputCount);

  void BeforeSave() override {}
  // Makes it the parent of its clips and children.
  void AfterLoad() override;

 protected:
  virtual void OnCreateClip(const Ref<TimelineClip>&) {}

 private:
  WeakRef<TimelineTrack> _parent;
};

// A track for markers alone.
class MarkerTrack : public TimelineTrack {
  RT_OBJECT(MarkerTrack)
};

class TimelineAsset : public DataAsset {
  RT_OBJECT(TimelineAsset)
  std::vector<Ref<TimelineTrack>> tracks;
  // These go to the receivers on the director's own object.
  std::vector<Ref<TimelineMarker>> markers;
  // Without one, the timeline ends with its last clip or marker.
  std::optional<double> duration;

  template <class T>
  Ref<T> CreateTrack(std::string name) {
    Ref<T> track = New<T>();
    track->name = std::move(name);
    tracks.push_back(track);
    return track;
  }

  struct Output {
    std::string streamName;
    Ref<TimelineTrack> source;
  };
  // Returns one for each track, every parent before its children.
  std::vector<Output> GetOutputs() const;
};

}  // namespace rt
