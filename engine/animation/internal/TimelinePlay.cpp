#include "engine/animation/internal/TimelinePlay.h"

#include <algorithm>
#include <cmath>

#include "engine/animation/AnimationPlayables.h"
#include "engine/core/Log.h"

namespace rt {
namespace {

using Clip = TimelinePlay::Clip;

void FadeOverlaps(std::vector<Clip>& clips) {
  for (size_t i = 1; i < clips.size(); ++i) {
    Clip &first = clips[i - 1], &second = clips[i];
    const double overlap = first.GetEnd() - second.start;
    if (first.canBlend && second.canBlend && overlap > 1e-9 && first.GetEnd() < second.GetEnd())
      first.easeOut = second.easeIn = overlap;
  }
}

bool IsActive(const Clip& clip, const Playable& root) {
  const double end = clip.GetEnd();
  return root.time >= clip.start && (root.time < end || (root.time == end && end == root.duration));
}

float GetWeight(const Clip& clip, double time) {
  auto ramp = [](double passed, double length) { return length > 0 ? std::min(passed / length, 1.0) : 1.0; };
  return clip.canBlend ? float(ramp(time - clip.start, clip.easeIn) * ramp(clip.GetEnd() - time, clip.easeOut)) : 1;
}

}  // namespace

void TimelinePlay::Place(Track& track, const Playable& root, bool wraps) {
  // A clip that lies wholly inside another shares the weight with it.
  float total = 0;
  for (const Clip& clip : track.clips)
    if (clip.canBlend && IsActive(clip, root)) total += GetWeight(clip, root.time);
  for (int i = 0; i < std::min<int>(track.clips.size(), track.mixer->GetInputCount()); ++i) {
    Clip& clip = track.clips[i];
    const bool isActive = IsActive(clip, root);
    const float share = clip.canBlend ? std::max(total, 1.f) : 1;
    const float weight = isActive ? GetWeight(clip, root.time) / share : 0;
    const bool goesOn = std::exchange(clip.wasActive, isActive) && root.speed >= 0, isLeft = goesOn && !isActive;
    if (root.time >= clip.GetEnd() || (isLeft && wraps)) {
      clip.playable->time = clip.duration;
      if (auto animation = Cast<AnimationClipPlayable>(clip.playable); animation && goesOn && weight == 0)
        animation->_endWeight = clip.canBlend && clip.easeOut > 0 ? 0 : 1;
    } else if (!isLeft) {  // a jump back leaves it where it was
      clip.playable->time = std::max(root.time - clip.start, 0.0);
    }
    track.mixer->SetInputWeight(i, weight);
    if (isActive)
      clip.playable->Play();
    else
      clip.playable->Pause();
  }
}

bool TimelinePlay::IsTime(double seconds, std::string_view of) const {
  if (std::isfinite(seconds) && seconds >= 0) return true;
  LogError(fmt::format("In the timeline '{}', {} is no time: {}", _name, of, seconds));
  return false;
}

void TimelinePlay::Build(const TimelineAsset& timeline, const Ref<Playable>& root, const Ref<SceneObject>& owner) {
  _name = timeline.GetName();
  AddCues(timeline.markers, nullptr);
  for (const TimelineAsset::Output& output : timeline.GetOutputs())
    if (root->IsValid()) Guarded([&] { AddTrack(output.source, root, owner); }, owner.Get());
  root->duration = timeline.duration && IsTime(*timeline.duration, "the duration") ? *timeline.duration : _end;
}

void TimelinePlay::AddTrack(const Ref<TimelineTrack>& source, const Ref<Playable>& root,
                            const Ref<SceneObject>& owner) {
  const Ref<PlayableGraph> graph = root->GetGraph();
  source->AfterLoad();
  std::vector<Ref<TimelineClip>> clips;
  for (const Ref<TimelineClip>& clip : source->clips) {
    if (clip && clip->asset && IsTime(clip->start, "the start of a clip of " + source->name) &&
        IsTime(clip->duration.value_or(0), "the duration of a clip of " + source->name))
      clips.insert(std::ranges::upper_bound(clips, clip->start, {}, &TimelineClip::start), clip);
  }

  Track track{source, graph->CreateOutput(source->name, nullptr), source->CreateTrackMixer(graph, owner, clips.size())};
  root->AddInput(track.mixer, 0);
  track.mixer->Pause();  // for good, should one of its clips fail
  for (const Ref<TimelineClip>& clip : clips) {
    Ref<Playable> playable = clip->asset->CreatePlayable(graph, owner);
    const double duration = clip->GetDuration();
    playable->duration = IsTime(duration, "the duration of a clip of " + source->name) ? duration : 0;
    track.mixer->ConnectInput(track.clips.size(), playable);
    track.clips.push_back({playable, clip->start, playable->duration, clip->easeIn, clip->easeOut,
                           clip->asset->GetClipCaps() == ClipCaps::Blending});
    _end = std::max(_end, track.clips.back().GetEnd());
  }
  FadeOverlaps(track.clips);
  track.mixer->Play();
  root->SetInputWeight(root->GetInputCount() - 1, 1);
  track.output->source = track.mixer;
  AddCues(source->markers, track.output);
  _tracks.push_back(std::move(track));
}

void TimelinePlay::AddCues(const std::vector<Ref<TimelineMarker>>& markers, const Ref<PlayableOutput>& output) {
  for (const Ref<TimelineMarker>& marker : markers) {
    if (!marker || !IsTime(marker->time, "the time of a marker")) continue;
    _end = std::max(_end, marker->time);
    if (auto notification = Cast<PlayableNotification>(marker))
      _cues.insert(std::ranges::upper_bound(_cues, marker->time, {}, &Cue::time), {marker->time, notification, output});
  }
}

void TimelinePlay::PrepareFrame(const Ref<Playable>& root, const FrameData&) {
  for (Track& track : _tracks) {
    track.mixer->time = root->time;
    Place(track, *root, wraps);
  }
}

}  // namespace rt
