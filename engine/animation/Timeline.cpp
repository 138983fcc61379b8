/*
 * Builds the tree of tracks and clips, links it upwards, and flattens it into a list of outputs.
 * The links to the parents are weak and are not among the saved fields: CreateClip and AddChild
 * set them in code, and AfterLoad restores them for content.
 */
#include "engine/animation/Timeline.h"

#include "engine/core/Describe.h"

namespace rt {

RT_CLASS(PlayableAsset);
RT_CLASS(TimelineClip, RT_MARK(Serializable), RT_FIELD(displayName), RT_FIELD(start),
         RT_FIELD(duration).With(Serialized), RT_FIELD(easeIn), RT_FIELD(easeOut), RT_FIELD(asset).With(ByReference));
RT_CLASS(TimelineMarker, RT_FIELD(time));
RT_CLASS(TimelineTrack, RT_BASES(ISaveCallbacks), RT_FIELD(name), RT_FIELD(clips), RT_FIELD(markers).With(ByReference),
         RT_FIELD(children).With(ByReference));
RT_CLASS(MarkerTrack, RT_BASES(TimelineTrack));
RT_CLASS(TimelineAsset, RT_BASES(DataAsset), RT_FIELD(tracks).With(ByReference), RT_FIELD(markers).With(ByReference),
         RT_FIELD(duration).With(Serialized));

namespace {

void AddOutputs(const std::vector<Ref<TimelineTrack>>& tracks, std::vector<TimelineAsset::Output>& outputs) {
  for (const Ref<TimelineTrack>& track : tracks) {
    // A track that is reached twice is listed once. This also ends the recursion should the
    // children form a circle, because a track is listed before its children are visited.
    if (!track || std::ranges::count(outputs, track, &TimelineAsset::Output::source)) continue;
    outputs.push_back({track->name, track});
    AddOutputs(track->children, outputs);
  }
}

}  // namespace

Ref<TimelineTrack> TimelineClip::GetParentTrack() const { return _track.Lock(); }

Ref<TimelineClip> TimelineTrack::CreateClip(Ref<PlayableAsset> asset, double start, std::optional<double> duration) {
  if (!asset) throw ArgumentNullException("asset");
  auto clip = New<TimelineClip>();
  clip->displayName = asset->GetType().GetName();
  clip->start = start;
  // None is kept as none, so the clip follows its asset's duration even when that changes later.
  clip->duration = duration;
  clip->asset = std::move(asset);
  clip->_track = this;
  clips.push_back(clip);
  // Comes last, so that an override finds the clip in the list and linked to its track.
  OnCreateClip(clip);
  return clip;
}

void TimelineTrack::AddChild(Ref<TimelineTrack> child) {
  // Goes from this track up to the root, which refuses the track itself and each of its ancestors
  // before anything is changed.
  for (Ref<TimelineTrack> above = this; above; above = above->GetParent())
    if (above == child) throw ArgumentException("The track would be its own child.", "child");
  child->_parent = this;
  children.push_back(std::move(child));
}

Ref<Playable> TimelineTrack::CreateTrackMixer(const Ref<PlayableGraph>& graph, const Ref<SceneObject>&,
                                              int inputCount) {
  return graph->CreateMixer(inputCount);
}

void TimelineTrack::AfterLoad() {
  for (const Ref<TimelineClip>& clip : clips)
    if (clip) clip->_track = this;
  // AddChild appends to the list it would be walking, so the list is emptied first. The order
  // stays, and empty entries drop out.
  for (const Ref<TimelineTrack>& child : std::exchange(children, {}))
    if (child) AddChild(child);
}

std::vector<TimelineAsset::Output> TimelineAsset::GetOutputs() const {
  std::vector<Output> outputs;
  AddOutputs(tracks, outputs);
  return outputs;
}

}  // namespace rt
