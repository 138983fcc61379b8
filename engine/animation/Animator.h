#pragma once
#include <deque>

#include "engine/animation/AnimatorController.h"
#include "engine/animation/LookAtRig.h"
#include "engine/scene/Behaviour.h"

namespace rt {

// What an animator does while it has renderers and no camera sees one of them: all as usual; states and events without
// writing the pose; or nothing.
enum class AnimatorCullingMode { AlwaysAnimate, CullUpdateTransforms, CullCompletely };
RT_ENUM(AnimatorCullingMode, AlwaysAnimate, CullUpdateTransforms, CullCompletely)

class AnimatedNumber;

struct AnimatorClipInfo {
  Ref<AnimationClip> clip;
  float weight = 1;
};

// Plays the states of its controller on its object and what lies below it, between all OnFrame and all OnLateFrame.
// They stand still while a playable graph that runs by itself gives it clips; a director's clips are laid over them.
// What no state moves any more goes back to where it was before, also in a copy.
class Animator : public Behaviour, public ISaveCallbacks {
  RT_OBJECT(Animator)
  Ref<AnimatorController> controller;
  float speed = 1;
  AnimatorCullingMode cullingMode = AnimatorCullingMode::AlwaysAnimate;
  LookAtRig lookAt;

  // Plays from the next frame on, and anew when that state is playing already. Layer -1 is the first layer that has the
  // state. Logs a warning when there is none.
  void Play(std::string_view state, int layer, float normalizedTime) { CrossFade(state, 0, layer, normalizedTime); }
  void Play(std::string_view state, float normalizedTime = 0) { Play(state, -1, normalizedTime); }
  // Plays like Play, fading in for a share of the present state's length, or of a second where that has none. The new
  // state is the current one from the beginning of the fade: the old one's listeners are told of its end then, and it
  // sends no more events.
  void CrossFade(std::string_view state, float normalizedDuration, int layer = -1, float normalizedTime = 0);
  // Tells whether the layer is fading from one state to another; with -1, whether any is.
  bool IsInTransition(int layer) const;
  // All zero while nothing plays.
  AnimatorStateInfo GetCurrentState(int layer = 0) const;
  // The clip of the current state first, then those that are fading out.
  std::vector<AnimatorClipInfo> GetCurrentClips(int layer = 0) const;

  // These read and write this animator's own values of the controller's parameters. Where the controller has no
  // parameter of that name and sort, they log a warning, and the getters return zero.
  float GetFloat(const std::string& name) { return float(GetParameter(name, Sort::Float)); }
  void SetFloat(const std::string& name, float value) { SetParameter(name, Sort::Float, value); }
  int GetInteger(const std::string& name) { return ToInt(GetParameter(name, Sort::Int)); }
  void SetInteger(const std::string& name, int value) { SetParameter(name, Sort::Int, value); }
  bool GetBool(const std::string& name) { return GetParameter(name, Sort::Bool) != 0; }
  void SetBool(const std::string& name, bool value) { SetParameter(name, Sort::Bool, value); }
  void SetTrigger(const std::string& name) { SetParameter(name, Sort::Trigger, 1); }
  void ResetTrigger(const std::string& name) { SetParameter(name, Sort::Trigger, 0); }

  // Both hold until they are set again. See LookAtRig.
  void SetLookAtPosition(Vector3 worldPosition) { lookAt.position = worldPosition; }
  void SetLookAtWeight(float weight, float body = 0, float head = 1, float eyes = 0, float clamp = 0.5f) {
    lookAt.weights = {weight, body, head, eyes, clamp};
  }

  void BeforeSave() override;
  void AfterLoad() override;

 protected:
  void OnLateFrame() override;
  void OnDisabled() override;

 private:
  friend class AnimatedPose;
  using Sort = AnimatorParameter::Sort;
  using Numbers = std::vector<std::shared_ptr<AnimatedNumber>>;
  struct Playing {
    AnimatorState state;
    Numbers numbers;  // one for each track
    double time = 0;  // of the clip that has passed, over all its loops
    float weight = 1, fadeSeconds = 0;
  };
  struct Request {
    AnimatorState state;
    float normalizedTime = 0, fadeSeconds = 0;
  };
  struct Layer {
    std::vector<Playing> playing;  // each fades in over those before it
    std::optional<Request> next;
    double timeBefore = 0;  // the current state's events up to this time have been sent
    bool isFresh = false;   // the current state was entered in this frame
    const Playing* GetCurrent() const { return playing.empty() ? nullptr : &playing.back(); }
  };

  // Starts afresh when the controller is another one than before.
  void FollowController();
  // What somebody has set while the animator was off is no longer its own.
  void LetGoOfForeign();
  const Layer* FindLayer(int layer) const;
  int32_t Hash(std::string_view path, int layer) const;
  bool IsSeen() const;

  AnimatorParameter* FindParameter(std::string_view name);
  AnimatorParameter* RequireParameter(std::string_view name, Sort sort);
  double GetParameter(std::string_view name, Sort sort);
  void SetParameter(std::string_view name, Sort sort, double value);

  // Notes the triggers that have led there: they are reset once all layers have seen them.
  void ChooseNext(Layer& layer, int index, std::vector<AnimatorParameter*>& triggers);
  bool IsDue(const AnimatorTransition& transition);
  void StepLayer(Layer& layer);
  void EnterState(Layer& layer, Request request);
  void Advance(Layer& layer, float seconds);

  std::shared_ptr<AnimatedNumber> GetNumber(const AnimationClip& clip, const AnimationTrack& track);
  void Mix(const Layer& layer, float weight);
  void Apply();

  // Sends the events of the layer's current clip that lie after `from`, up to and including its present time.
  void SendEvents(Layer& layer, double from);
  void SendGraphEvents(const Ref<AnimationClip>& clip, double from, double to);
  template <class GoesOn>
  void SendEvents(Ref<AnimationClip> clip, double from, double to, GoesOn goesOn);
  void SendEvent(const AnimationClip& clip, const AnimationEvent& event);
  const std::vector<AnimatorListener>& MakeListeners();
  // The state is a copy: a listener may end it.
  template <class Call>
  void Tell(AnimatorState state, Call call);

  std::vector<AnimatorListener> _listeners;
  Ref<AnimatorController> _listenersOf;
  Ref<AnimatorController> _followed;
  std::vector<AnimatorParameter> _parameters;
  std::deque<Layer> _layers;           // never shrinks, so that a layer stays where it is while listeners run
  Numbers _numbers;                    // those of all playing states, and those that have still to be given back
  std::vector<AnimationTrack> _rests;  // of all that the states move, for a copy
  bool _wasOff = false;
  int64_t _drivenFrame = -1;  // the last in which a graph gave it a clip
};

}  // namespace rt
