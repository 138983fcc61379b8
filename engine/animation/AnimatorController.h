#pragma once
#include "engine/animation/AnimationClip.h"

namespace rt {

class Animator;

struct AnimatorStateInfo {
  int32_t pathHash = 0;      // of the full path: "Base Layer.Door.Open"
  float length = 0;          // seconds
  float normalizedTime = 0;  // loops done, and the part of the present one
  bool isLooping = false;
};

// Hears of one state, or of all in a group of states. Every animator has its own copy.
class StateMachineBehaviour : public Object {
  RT_OBJECT(StateMachineBehaviour)
  virtual void OnStateEnter(Animator&, const AnimatorStateInfo&) {}
  virtual void OnStateUpdate(Animator&, const AnimatorStateInfo&) {}
  virtual void OnStateExit(Animator&, const AnimatorStateInfo&) {}
  // The play went into the group, or left it.
  virtual void OnStateMachineEnter(Animator&, int32_t pathHash) {}
  virtual void OnStateMachineExit(Animator&, int32_t pathHash) {}
};

struct AnimatorState {
  RT_RECORD(AnimatorState)
  std::string path;  // "Open", or "Door.Open" in the group "Door"
  Ref<AnimationClip> clip;
  float speed = 1;

  std::string_view GetName() const { return std::string_view(path).substr(path.rfind('.') + 1); }
};

struct AnimatorListener {
  RT_RECORD(AnimatorListener)
  std::string path;  // of a state or a group; "" is all
  Ref<StateMachineBehaviour> behaviour;
};

// What an animator can play. It begins with the first state.
class AnimatorController : public DataAsset {
  RT_OBJECT(AnimatorController)
  std::vector<AnimatorState> states;
  std::vector<AnimatorListener> listeners;

  // Each once, in the order of the states.
  std::vector<Ref<AnimationClip>> GetClips() const;
  // By name, path, or full path with the layer; null when there is none.
  const AnimatorState* FindState(std::string_view name) const;

  static std::string GetFullPath(std::string_view path);
  static int32_t HashPath(std::string_view fullPath);
};

}  // namespace rt
