#pragma once
#include <deque>
#include <map>

#include "engine/animation/AnimationPlayables.h"
#include "engine/animation/Animator.h"

namespace rt {

// Mixes the clips of a graph's outputs and writes the result to the animators' objects. What weights leave open is
// filled with the value that somebody else has set last.
class AnimatedPose : public Object {
  RT_LOCAL_OBJECT(AnimatedPose)
  // The list is not looked at any more once foreign code runs.
  void Apply(const std::vector<Ref<PlayableOutput>>& outputs, float deltaTime);

 private:
  // One number below one animator.
  struct Channel {
    TrackTarget target;
    bool isAngle;
    float rest = 0, written = NAN;
    float sum = 0, weight = 0;  // of the output at hand
    std::optional<float> value;
    std::optional<std::pair<float, float>> end;  // the value and the weight of a clip that has just ended
  };
  struct Passage {
    Ref<Animator> animator;
    Ref<AnimationClip> clip;
    double from, to;
  };
  void Gather(const Ref<Animator>& animator, Playable& playable, float weight, float deltaTime);
  void Sample(const Ref<Animator>& animator, AnimationClipPlayable& playable, float weight, float deltaTime);
  // Takes a clip that the play has run past to its end.
  void Finish(const Ref<Animator>& animator, AnimationClipPlayable& playable, float weight);
  const std::vector<Channel*>& GetChannels(const Animator& animator, const AnimationClip& clip);
  void Cover();
  // Brings what nobody moves any more to where its clip has ended.
  void CoverEnds();
  void Write();

  std::deque<Channel> _channels;
  std::map<std::tuple<int, std::string, std::string, std::string>, Channel*> _byName;
  std::map<std::pair<int, int>, std::vector<Channel*>> _byClip;  // by the instance ids of animator and clip
  std::vector<Passage> _passages;                                // whose events are still to be sent
  int64_t _evaluation = 0;
};

}  // namespace rt
