/*
 * Moves the entries of its tracks on once a frame, from the lowest track to the highest, and
 * writes the sampled values straight to their targets, so a higher track wins by writing last.
 * SetAnimation looks the targets up when it makes an entry, and Advance pairs them with the clip's
 * tracks by index. Listeners of completed run in the midst of this and may replace or clear
 * entries, so these are looked up again at each step.
 */
#include "engine/animation/SkeletonAnimation.h"

#include <cmath>

#include "engine/core/DescribeCalls.h"
#include "engine/tasks/Time.h"

namespace rt {

RT_CLASS(SkeletonTrackEntry, RT_FIELD(animation), RT_FIELD(trackIndex), RT_FIELD(loop), RT_FIELD(time));
RT_CLASS(SkeletonAnimation, RT_BASES(Behaviour), RT_FIELD(animations), RT_FIELD(timeScale),
         RT_EXTENSION(SetAnimation,
                      [](Self& self, int track, std::string name, std::optional<bool> loop) {
                        return self.SetAnimation(track, name, loop.value_or(false));
                      }),
         RT_METHOD(ClearTrack), RT_METHOD(GetTrackCount), RT_METHOD(GetCurrent));

Ref<SkeletonTrackEntry> SkeletonAnimation::SetAnimation(int track, std::string_view name, bool loop) {
  if (track < 0 || track >= kMostTracks) throw ArgumentException(fmt::format("There is no track {}.", track), "track");
  auto found = std::find_if(animations.begin(), animations.end(), [&](auto& a) { return a && a->GetName() == name; });
  if (found == animations.end()) throw ArgumentException(fmt::format("There is no animation {}.", name), "name");
  auto entry = New<SkeletonTrackEntry>();
  entry->animation = *found;
  entry->trackIndex = track;
  entry->loop = loop;
  for (const AnimationTrack& each : (*found)->tracks) entry->_targets.emplace_back(*GetSceneObject(), **found, each);
  // Tracks skipped over stay empty: using track 3 first makes four slots, of which 0 to 2 hold
  // nothing.
  if (track >= GetTrackCount()) _tracks.resize(track + 1);
  return _tracks[track] = entry;
}

void SkeletonAnimation::ClearTrack(int track) {
  // GetCurrent checks the range, so a track that does not exist is ignored. The slot remains, and
  // the track count with it.
  if (GetCurrent(track)) _tracks[track] = nullptr;
}

Ref<SkeletonTrackEntry> SkeletonAnimation::GetCurrent(int track) const {
  return track >= 0 && track < GetTrackCount() ? _tracks[track] : nullptr;
}

void SkeletonAnimation::OnFrame() {
  const double seconds = Time::GetDeltaTime() * timeScale;
  // Checked again for each track, since a listener may have disabled this behaviour. A negative
  // time scale counts as 0: the pose is still written, but stands still.
  for (int track = 0; track < GetTrackCount() && std::isfinite(seconds) && IsActiveAndEnabled(); ++track)
    if (auto entry = GetCurrent(track); entry && entry->animation) Advance(entry, std::max(seconds, 0.0));
}

void SkeletonAnimation::Advance(const Ref<SkeletonTrackEntry>& entry, double seconds) {
  const Ref<AnimationClip> clip = entry->animation;
  // A length of 0 would make the fmod and the divisions below meaningless.
  const double length = std::max(clip->length, 0.001f), before = entry->time;
  entry->time += seconds;
  const float time = float(entry->loop ? std::fmod(entry->time, length) : entry->time);
  for (size_t i = 0; i < std::min(entry->_targets.size(), clip->tracks.size()); ++i)
    entry->_targets[i].Set(entry->_targets[i].Evaluate(clip->tracks[i].curve, time));

  // More than a hundred loops in one frame are not told.
  const double ends = entry->loop ? std::floor(entry->time / length) - std::floor(before / length)
                                  : before < length && entry->time >= length;
  // With a length of 2, a looping step from 1.5 to 6.5 passes floor(3.25) - floor(0.75) = 3 ends.
  // An entry that does not loop tells its end once and stays on its track. The loop stops as soon
  // as a listener replaces the entry.
  for (int i = 0; i < std::min(ends, 100.0) && GetCurrent(entry->trackIndex) == entry; ++i) completed.Raise(entry);
}

}  // namespace rt
