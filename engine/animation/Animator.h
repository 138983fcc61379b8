#pragma once
#include "engine/animation/AnimatorController.h"
#include "engine/animation/TrackTarget.h"
#include "engine/scene/Behaviour.h"

namespace rt {

// Plays the states of its controller on its object and what lies below it, between all OnFrame and all OnLateFrame.
// They stand still while a playable graph that runs by itself gives it clips; a director's clips are laid over them.
class Animator : public Behaviour {
  RT_OBJECT(Animator)
  Ref<AnimatorController> controller;
  float speed = 1;

  // From the next frame on; it begins anew when that state is playing already. A warning when there is none.
  void Play(std::string_view state, float normalizedTime = 0);
  // All zero while nothing plays.
  AnimatorStateInfo GetCurrentState() const;
  // This animator's own listeners of a class.
  template <class T>
  std::vector<Ref<T>> GetListeners() {
    std::vector<Ref<T>> result;
    for (const AnimatorListener& listener : MakeListeners())
      if (auto behaviour = Cast<T>(listener.behaviour)) result.push_back(behaviour);
    return result;
  }

 protected:
  void OnLateFrame() override;
  void OnDisabled() override;

 private:
  friend class AnimatedPose;
  const std::vector<AnimatorListener>& MakeListeners();
  void EnterState(AnimatorState state, float normalizedTime);
  void Advance(float seconds);
  void Apply();
  // Sends the events of the present state's clip that lie after `from`, up to and including `to`.
  void SendEvents(double from, double to);
  void SendGraphEvents(const Ref<AnimationClip>& clip, double from, double to);
  template <class GoesOn>
  void SendEvents(Ref<AnimationClip> clip, double from, double to, GoesOn goesOn);
  void SendEvent(const AnimationClip& clip, const AnimationEvent& event);
  // The path is a copy: a listener may end the state.
  template <class Call>
  void Tell(std::string statePath, Call call);

  std::vector<AnimatorListener> _listeners;
  Ref<AnimatorController> _listenersOf;
  std::optional<AnimatorState> _state;
  Ref<AnimatorController> _stateOf;
  std::optional<AnimatorState> _next;
  float _nextTime = 0;
  std::vector<TrackTarget> _targets;
  double _time = 0;           // in the clip, over all its loops
  int64_t _drivenFrame = -1;  // the last in which a graph gave it a clip
};

}  // namespace rt
