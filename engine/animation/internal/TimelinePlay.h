#pragma once
#include "engine/animation/Timeline.h"

namespace rt {

// The behaviour of a director's root: it builds the timeline's playables below the root, and in each frame gives the
// clips the times and weights that belong to the root's time.
class TimelinePlay : public PlayableBehaviour {
  RT_LOCAL_OBJECT(TimelinePlay, PlayableBehaviour)
  struct Clip {
    Ref<Playable> playable;
    double start, duration, easeIn, easeOut;
    bool canBlend;
    bool wasActive = false;
    double GetEnd() const { return start + duration; }
  };
  struct Track {
    Ref<TimelineTrack> source;
    Ref<PlayableOutput> output;
    Ref<Playable> mixer;
    std::vector<Clip> clips;
  };
  struct Cue {
    double time;
    Ref<PlayableNotification> notification;
    Ref<PlayableOutput> output;  // whose target hears it; none for the director's own object
  };

  double speedBefore = 1;  // the root's, which it gets back when this play ends
  bool wraps = false;      // this frame runs through the end, and on from the beginning

  // Sets the root's duration too. What is damaged is logged and left out.
  void Build(const TimelineAsset& timeline, const Ref<Playable>& root, const Ref<SceneObject>& owner);
  const std::vector<Track>& GetTracks() const { return _tracks; }
  // By rising time.
  const std::vector<Cue>& GetCues() const { return _cues; }

  void PrepareFrame(const Ref<Playable>& root, const FrameData& frame) override;

 private:
  static void Place(Track& track, const Playable& root, bool wraps);
  void AddTrack(const Ref<TimelineTrack>& source, const Ref<Playable>& root, const Ref<SceneObject>& owner);
  void AddCues(const std::vector<Ref<TimelineMarker>>& markers, const Ref<PlayableOutput>& output);
  bool IsTime(double seconds, std::string_view of) const;

  std::string _name;
  std::vector<Track> _tracks;
  std::vector<Cue> _cues;
  double _end = 0;
};

}  // namespace rt
