#pragma once
#include "engine/animation/AnimationClip.h"

namespace rt {

class Animator;

struct AnimatorStateInfo {
  int32_t pathHash = 0;      // of the full path: "Base Layer.Door.Open"
  float length = 0;          // seconds
  float normalizedTime = 0;  // loops done, and the part of the present one
  bool isLooping = false;
  int layer = 0;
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
  // Below 0 the clip is played from its end to its beginning, without its events. Exit times count from that end; the
  // place that Play is given is one in the clip, so 1 is its end for both ways.
  float speed = 1;
  int layer = 0;

  std::string_view GetName() const { return std::string_view(path).substr(path.rfind('.') + 1); }
};

struct AnimatorListener {
  RT_RECORD(AnimatorListener)
  std::string path;  // of a state or a group; "" is all
  Ref<StateMachineBehaviour> behaviour;
  int layer = 0;
};

// Each layer plays a state of its own, which covers the layers before it as far as its weight says.
struct AnimatorLayer {
  RT_RECORD(AnimatorLayer)
  std::string name;
  float weight = 1;
};

// A number, a flag or a trigger that code sets and transitions ask for; flags and triggers are 0 or 1.
struct AnimatorParameter {
  RT_RECORD(AnimatorParameter)
  enum class Sort { Float, Int, Bool, Trigger };
  RT_NESTED_ENUM(Sort, Float, Int, Bool, Trigger)
  std::string name;
  Sort sort = Sort::Float;
  double value = 0;
};

struct AnimatorCondition {
  RT_RECORD(AnimatorCondition)
  enum class Mode { If, IfNot, Greater, Less, Equals, NotEqual };
  RT_NESTED_ENUM(Mode, If, IfNot, Greater, Less, Equals, NotEqual)
  std::string parameter;
  Mode mode = Mode::If;
  double threshold = 0;

  bool IsMetBy(double value) const;
};

// Taken as soon as all its conditions hold, unless the layer is fading; that resets the triggers among them. Without
// conditions and exitTime it waits for the end of the state's clip, and leaves a state that has none at once.
struct AnimatorTransition {
  RT_RECORD(AnimatorTransition)
  std::string from;  // a state's path; "" is every state but the one that it leads to
  std::string to;
  std::vector<AnimatorCondition> conditions;
  float duration = 0;  // of the cross-fade, in seconds
  float exitTime = 0;  // the normalized time that the state must have reached
  int layer = 0;
};

// What an animator can play. Each layer begins with its first state.
class AnimatorController : public DataAsset {
  RT_OBJECT(AnimatorController)
  std::vector<AnimatorState> states;
  std::vector<AnimatorListener> listeners;
  std::vector<AnimatorLayer> upperLayers;  // layer 1 and on; layer 0 is "Base Layer"
  std::vector<AnimatorParameter> parameters;
  std::vector<AnimatorTransition> transitions;

  int GetLayerCount() const { return int(upperLayers.size()) + 1; }
  // Each once, in the order of the states.
  std::vector<Ref<AnimationClip>> GetClips() const;
  // By name, path, or full path with the layer; null when there is none. Layer -1 stands for all.
  const AnimatorState* FindState(std::string_view name, int layer = -1) const;

  std::string GetFullPath(std::string_view path, int layer = 0) const;
  static int32_t HashPath(std::string_view fullPath);
};

}  // namespace rt
