/*
 * Mixes the clips below a graph's outputs into one number for each animated property, and writes
 * the results to the scene at the end of an evaluation. Gather walks down the playables and
 * multiplies their weights, Sample adds values to the numbers, and Cover lays each output over the
 * earlier ones. Ends of clips then fill numbers that got no value, and events go out after the
 * writing, so listeners see the new pose. Playables remember the evaluation that last sampled
 * them, which shows whether they go on or begin afresh.
 */
#include "engine/animation/internal/AnimatedPose.h"

#include <ranges>

#include "engine/tasks/Time.h"

namespace rt {

// The living poses of all graphs, so that Find can search them together. The destructor has to
// take its pose out, as these pointers own nothing.
static std::vector<AnimatedPose*> poses;

AnimatedPose::AnimatedPose() { poses.push_back(this); }
AnimatedPose::~AnimatedPose() { std::erase(poses, this); }

AnimatedNumber* AnimatedPose::Find(const TrackTarget& target) {
  for (AnimatedPose* pose : poses)
    for (AnimatedNumber& number : pose->_numbers)
      if (number.isMoved && number.target == target) return &number;
  return nullptr;
}

void AnimatedPose::Apply(const std::vector<Ref<PlayableOutput>>& outputs, float deltaTime) {
  ++_evaluation;
  for (const Ref<PlayableOutput>& output : outputs) {
    const Ref<Animator> animator = FindAs<Animator>(output->target);
    if (!animator || !animator->IsActiveAndEnabled() || !output->source) continue;
    Gather(animator, *output->source, output->weight, deltaTime);
    // Done after each output, not once for all: a 10 of weight 0.25 over an earlier 2 gives 4.
    Cover();
  }
  CoverEnds();
  Write();
  // Where a timeline begins again, its end comes first.
  for (const auto& passages : {std::exchange(_endings, {}), std::exchange(_passages, {})})
    for (const Passage& each : passages) each.animator->SendGraphEvents(each.clip, each.from, each.to);
}

void AnimatedPose::Gather(const Ref<Animator>& animator, Playable& playable, float weight, float deltaTime) {
  // Written as a negation so that a weight of NaN is refused too.
  if (playable.IsPaused() || !(weight > 0) || !std::isfinite(weight)) return;
  if (auto clip = Cast<AnimationClipPlayable>(&playable)) Sample(animator, *clip, weight, deltaTime);
  for (int i = 0; i < playable.GetInputCount(); ++i) {
    const Ref<Playable> input = playable.GetInput(i);
    if (!input) continue;
    // Taken before going down, since Gather returns at once for a paused input. The exchange makes
    // an end count only once.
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
  // With a length of 2, a time of 5 is sampled at 1 in a loop, and at 2 otherwise, which holds the
  // last pose.
  const float inClip = float(clip->CanLoop() ? std::fmod(time, clip->length) : std::min<double>(time, clip->length));
  const std::vector<AnimatedNumber*>& numbers = GetNumbers(*animator, *clip);
  for (size_t i = 0; i < std::min(numbers.size(), clip->tracks.size()); ++i)
    numbers[i]->Add(clip->tracks[i].curve, inClip, weight);
  const bool goesOn = playable._sampledIn == _evaluation - 1 && playable._sampledTime <= time;
  const double step = deltaTime * playable.GetEffectiveSpeed();
  // A playable that goes on starts where its last passage stopped, so passages neither overlap nor
  // leave gaps. One that is new or was set back starts one step earlier, and a little more, so
  // that the passage is not empty even with a step of 0.
  const double from = goesOn ? playable._sampledTime : time - (std::isfinite(step) ? step : 0) - Time::kTolerance;
  if (!clip->events.empty()) _passages.push_back({animator, clip, from, time});
  playable._sampledTime = time;
  playable._sampledIn = _evaluation;
}

void AnimatedPose::Finish(const Ref<Animator>& animator, AnimationClipPlayable& playable, float weight) {
  const Ref<AnimationClip>& clip = playable.GetClip();
  // Only a clip that was sampled in the evaluation just before can end now.
  if (!clip || playable._sampledIn != _evaluation - 1) return;
  const double time = playable.time;
  // The end of a loop, not the beginning of the next one.
  const double loops = clip->CanLoop() ? std::max(std::ceil(time / clip->length) - 1, 0.0) : 0;
  // With a length of 2 and a time of 4, ceil(2) - 1 = 1 loop is taken off, which leaves 2, where
  // fmod would give 0.
  const float inClip = float(time - loops * clip->length);
  const std::vector<AnimatedNumber*>& numbers = GetNumbers(*animator, *clip);
  for (size_t i = 0; i < std::min(numbers.size(), clip->tracks.size()); ++i)
    _ends.push_back({numbers[i], numbers[i]->target.Evaluate(clip->tracks[i].curve, inClip), weight});
  if (!clip->events.empty()) _endings.push_back({animator, clip, playable._sampledTime, time});
}

const std::vector<AnimatedNumber*>& AnimatedPose::GetNumbers(const Animator& animator, const AnimationClip& clip) {
  auto [entry, isNew] = _byClip.try_emplace({animator.GetInstanceID(), clip.GetInstanceID()});
  if (!isNew) return entry->second;
  for (const AnimationTrack& track : clip.tracks) {
    // Clips of one animator that move the same property share a number, which is what lets them
    // mix. Pointers to the numbers are kept in both maps, so growing _numbers must not move its
    // elements.
    AnimatedNumber*& number = _byName[{animator.GetInstanceID(), track.path, track.component, track.property}];
    if (!number) number = &_numbers.emplace_back(*animator.GetSceneObject(), clip, track);
    entry->second.push_back(number);
  }
  return entry->second;
}

void AnimatedPose::Cover() {
  for (AnimatedNumber& number : _numbers) {
    if (!number.HasAdded()) continue;
    // A number that differs from what was read back after the last write was changed by something
    // else, and becomes the new rest. As written begins as NAN, which equals nothing, the first
    // pass always records a rest.
    if (const float present = number.target.Get(); present != number.written) number.rest = present;
    number.Cover();
  }
}

// Goes from the latest end to the earliest. The first one laid down gives the number a value, so
// earlier ones are passed over, as are numbers that have been changed from outside since the last
// write.
void AnimatedPose::CoverEnds() {
  for (const End& end : std::exchange(_ends, {}) | std::views::reverse)
    if (!end.number->value && end.number->target.Get() == end.number->written) end.number->Cover(end.value, end.weight);
}

void AnimatedPose::Write() {
  for (AnimatedNumber& number : _numbers)
    if (number.value) Guarded([&] { number.target.Set(*number.value); });
  // Read back at the end, since one angle changes with another.
  for (AnimatedNumber& number : _numbers)
    if (number.isMoved = std::exchange(number.value, std::nullopt).has_value(); number.isMoved)
      number.written = number.target.Get();
}

}  // namespace rt
