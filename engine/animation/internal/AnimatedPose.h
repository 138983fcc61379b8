#pragma once
#include <deque>
#include <map>

#include "engine/animation/AnimationPlayables.h"
#include "engine/animation/Animator.h"
#include "engine/animation/internal/AnimatedNumber.h"

namespace rt {

// Mixes the clips of a graph's outputs and writes the result to the animators' objects. What weights leave open is
// filled with the value that somebody else has set last.
class AnimatedPose : public Object {
  RT_LOCAL_OBJECT(AnimatedPose)
  AnimatedPose();
  ~AnimatedPose() override;
  // Returns the number with what a graph lays over it at present, or null.
  static AnimatedNumber* Find(const TrackTarget& target);

  // The list is not looked at any more once foreign code runs.
  void Apply(const std::vector<Ref<PlayableOutput>>& outputs, float deltaTime);

 private:
  // A stretch of a clip whose events are still to be sent.
  struct Passage {
    Ref<Animator> animator;
    Ref<AnimationClip> clip;
    double from, to;
  };
  // Where a clip that has just ended leaves a number.
  struct End {
    AnimatedNumber* number;
    float value, weight;
  };
  void Gather(const Ref<Animator>& animator, Playable& playable, float weight, float deltaTime);
  void Sample(const Ref<Animator>& animator, AnimationClipPlayable& playable, float weight, float deltaTime);
  // Takes a clip that the play has run past to its end.
  void Finish(const Ref<Animator>& animator, AnimationClipPlayable& playable, float weight);
  const std::vector<AnimatedNumber*>& GetNumbers(const Animator& animator, const AnimationClip& clip);
  void Cover();
  // Brings what nobody moves any more to where its clip has ended: a timeline leaves things there.
  void CoverEnds();
  void Write();

  std::deque<AnimatedNumber> _numbers;
  std::map<std::tuple<int, std::string, std::string, std::string>, AnimatedNumber*> _byName;
  std::map<std::pair<int, int>, std::vector<AnimatedNumber*>> _byClip;  // by the instance ids of animator and clip
  std::vector<End> _ends;
  std::vector<Passage> _endings, _passages;
  int64_t _evaluation = 0;
};

}  // namespace rt
