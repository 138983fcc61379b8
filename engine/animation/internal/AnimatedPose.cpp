#include "engine/animation/internal/AnimatedPose.h"

#include "engine/animation/internal/Angles.h"
#include "engine/tasks/Time.h"

namespace rt {

void AnimatedPose::Apply(const std::vector<Ref<PlayableOutput>>& outputs, float deltaTime) {
  ++_evaluation;
  for (const Ref<PlayableOutput>& output : outputs) {
    Ref<Animator> animator = Cast<Animator>(output->target);
    if (!animator || !animator->IsActiveAndEnabled() || !output->source) continue;
    Gather(animator, *output->source, output->weight, deltaTime);
    Cover();
  }
  CoverEnds();
  Write();
  for (const Passage& each : std::exchange(_passages, {}))
    each.animator->SendGraphEvents(each.clip, each.from, each.to);
}

void AnimatedPose::Gather(const Ref<Animator>& animator, Playable& playable, float weight, float deltaTime) {
  if (playable.IsPaused() || !(weight > 0) || !std::isfinite(weight)) return;
  if (auto clip = Cast<AnimationClipPlayable>(&playable)) Sample(animator, *clip, weight, deltaTime);
  for (int i = 0; i < playable.GetInputCount(); ++i) {
    const Ref<Playable> input = playable.GetInput(i);
    if (!input) continue;
    if (auto clip = Cast<AnimationClipPlayable>(input))
      if (auto endWeight = std::exchange(clip->_endWeight, std::nullopt)) Finish(animator, *clip, weight * *endWeight);
    Gather(animator, *input, weight * playable.GetInputWeight(i), deltaTime);
  }
}

void AnimatedPose::Sample(const Ref<Animator>& animator, AnimationClipPlayable& playable, float weight,
                          float deltaTime) {
  const Ref<AnimationClip>& clip = playable.GetClip();
  const double time = playable.time;
  if (!clip || !std::isfinite(time)) return;
  animator->_drivenFrame = Time::GetFrameCount();
  const float inClip = float(clip->CanLoop() ? std::fmod(time, clip->length) : std::min<double>(time, clip->length));
  const std::vector<Channel*>& channels = GetChannels(*animator, *clip);
  for (size_t i = 0; i < std::min(channels.size(), clip->tracks.size()); ++i) {
    Channel& channel = *channels[i];
    float value = clip->tracks[i].curve.Evaluate(inClip);
    if (channel.isAngle && channel.weight > 0) value = GetNearestTurn(value, channel.sum / channel.weight);
    channel.sum += value * weight;
    channel.weight += weight;
  }
  const bool goesOn = playable._sampledIn == _evaluation - 1 && playable._sampledTime <= time;
  const double step = deltaTime * playable.GetEffectiveSpeed();
  const double from = goesOn ? playable._sampledTime : time - (std::isfinite(step) ? step : 0) - Time::kTolerance;
  if (!clip->events.empty()) _passages.push_back({animator, clip, from, time});
  playable._sampledTime = time;
  playable._sampledIn = _evaluation;
}

void AnimatedPose::Finish(const Ref<Animator>& animator, AnimationClipPlayable& playable, float weight) {
  const Ref<AnimationClip>& clip = playable.GetClip();
  if (!clip || playable._sampledIn != _evaluation - 1) return;
  const double time = playable.time;
  // The end of a loop, not the beginning of the next one.
  const double loops = clip->CanLoop() ? std::max(std::ceil(time / clip->length) - 1, 0.0) : 0;
  const std::vector<Channel*>& channels = GetChannels(*animator, *clip);
  for (size_t i = 0; i < std::min(channels.size(), clip->tracks.size()); ++i)
    channels[i]->end = {clip->tracks[i].curve.Evaluate(float(time - loops * clip->length)), weight};
  if (!clip->events.empty()) _passages.push_back({animator, clip, playable._sampledTime, time});
}

const std::vector<AnimatedPose::Channel*>& AnimatedPose::GetChannels(const Animator& animator,
                                                                     const AnimationClip& clip) {
  auto [entry, isNew] = _byClip.try_emplace({animator.GetInstanceID(), clip.GetInstanceID()});
  if (!isNew) return entry->second;
  for (const AnimationTrack& track : clip.tracks) {
    Channel*& channel = _byName[{animator.GetInstanceID(), track.path, track.component, track.property}];
    if (!channel) {
      TrackTarget target(*animator.GetSceneObject(), clip, track);
      channel = &_channels.emplace_back(Channel{target, IsAngle(track)});
    }
    entry->second.push_back(channel);
  }
  return entry->second;
}

// Lays what one output has gathered over what is there so far.
void AnimatedPose::Cover() {
  for (Channel& channel : _channels) {
    if (channel.weight == 0) continue;
    auto toTurn = [&](float value) {
      return channel.isAngle ? GetNearestTurn(value, channel.sum / channel.weight) : value;
    };
    if (float present = channel.target.Get(); present != channel.written) channel.rest = toTurn(present);
    const float below = channel.value ? toTurn(*channel.value) : channel.rest;
    channel.value = channel.weight >= 1 ? channel.sum / channel.weight : channel.sum + below * (1 - channel.weight);
    channel.sum = channel.weight = 0;
  }
}

void AnimatedPose::CoverEnds() {
  for (Channel& channel : _channels) {
    const auto end = std::exchange(channel.end, std::nullopt);
    if (end && !channel.value && channel.target.Get() == channel.written)
      channel.value = Lerp(channel.rest, end->first, end->second);
  }
}

void AnimatedPose::Write() {
  for (Channel& channel : _channels)
    if (channel.value) Guarded([&] { channel.target.Set(*channel.value); });
  // Read back at the end, since one angle changes with another.
  for (Channel& channel : _channels)
    if (std::exchange(channel.value, std::nullopt)) channel.written = channel.target.Get();
}

}  // namespace rt
