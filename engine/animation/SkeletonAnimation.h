#pragma once
#include "engine/animation/TrackTarget.h"
#include "engine/core/Event.h"
#include "engine/scene/Behaviour.h"

namespace rt {

// One play of an animation on a track of a skeleton.
class SkeletonTrackEntry : public Object {
  RT_OBJECT(SkeletonTrackEntry)
  Ref<AnimationClip> animation;
  int trackIndex = 0;
  bool loop = false;
  double time = 0;  // seconds, over all its loops

 private:
  friend class SkeletonAnimation;
  std::vector<TrackTarget> _targets;
};

// Plays animations by name on the bones below its object, several at once: a higher track covers the lower ones where
// both move the same bone. It has no states and sends no clip events.
//
//   figure->SetAnimation(0, "walk", true);  figure->SetAnimation(1, "blink", false);
class SkeletonAnimation : public Behaviour {
  RT_OBJECT(SkeletonAnimation)
  static constexpr int kMostTracks = 64;
  std::vector<Ref<AnimationClip>> animations;
  float timeScale = 1;
  // An entry has reached the end of a loop, or of its only pass.
  Event<const Ref<SkeletonTrackEntry>&> completed;

  // Replaces what the track plays. Throws ArgumentException for an unknown name and for a track out of range.
  Ref<SkeletonTrackEntry> SetAnimation(int track, std::string_view name, bool loop);
  void ClearTrack(int track);
  // Counts up to the highest track that was ever used.
  int GetTrackCount() const { return int(_tracks.size()); }
  // Returns none for a track that plays nothing.
  Ref<SkeletonTrackEntry> GetCurrent(int track) const;

 protected:
  void OnFrame() override;
  void OnDestroyed() override { completed.Clear(); }  // its listeners may hold this

 private:
  void Advance(const Ref<SkeletonTrackEntry>& entry, double seconds);
  std::vector<Ref<SkeletonTrackEntry>> _tracks;
};

}  // namespace rt
