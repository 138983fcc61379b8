#pragma once
#include "engine/animation/AnimationCurve.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/AuthoredEvent.h"

namespace QMRT::Tween {

// A component that moves three numbers from one value to another, each along its own curve. Its subclasses in
// QMRTTweens.h say where they go.
//
//   door->AddComponent<QMRTTweenPosition>()->Init({0, 0, 0}, {0, 2, 0}, 0.5f, 0, true);
class QMRTTweenBase : public rt::Behaviour {
  RT_OBJECT(QMRTTweenBase)
  enum class TweenerStyle { Once, Loop, PingPong };
  RT_NESTED_ENUM(TweenerStyle, Once, Loop, PingPong)
  using Handle = rt::Ref<QMRTTweenBase>;

  rt::Ref<rt::Transform> targetTransform;  // its own, unless it is set
  bool autoPlay = false;
  bool useCurrentValueAsStartingValue = false;
  // Both ends count from where the target stood at the tween's start, and not from where it stands now.
  bool useRelativeValueBasedOnStartingValue = false;
  bool generateRandomCurveBasedOnFromAndTo = false;
  rt::Vector3 fromValue, toValue;
  rt::AnimationCurve animationXCurve = Ramp(), animationYCurve = Ramp(), animationZCurve = Ramp();
  TweenerStyle style = TweenerStyle::Once;
  float startDelay = 0, duration = 1;
  // Makes no difference: the tween's time is scaled, and so its value must not be.
  bool ignoreTimeScale = true;
  // Raised when a run of the style Once ends, before its last value is written.
  rt::Ref<rt::AuthoredEvent<>> tweenEndEvent = rt::New<rt::AuthoredEvent<>>();
  rt::Vector3 startingValue, currentValue, diffValue;
  float accumulatedTime = 0;  // with the delay
  bool isPlayingReverse = false, isCurrentAnimationBackwards = false, isTweenerPlaying = false;

  // These two drop all listeners of the end.
  virtual Handle Init(rt::Vector3 start, rt::Vector3 end, float time, float delay, bool autoPlay);
  Handle InitWithEndEvent(rt::Vector3 start, rt::Vector3 end, float time, float delay, rt::Action<> endEvent,
                          bool autoPlay);
  // These keep the listeners, and destroy the object or the tween at the end.
  Handle InitAutoDestroyGO(rt::Vector3 start, rt::Vector3 end, float time, float delay, bool autoPlay);
  Handle InitAutoDestroyComponent(rt::Vector3 start, rt::Vector3 end, float time, float delay, bool autoPlay);
  // Replaces all listeners of the end.
  void SetTweenEndEvent(rt::Action<> action);

  // All three start over; the first two skip the delay.
  void Play() { Begin(false, startDelay); }
  void PlayReverse() { Begin(true, startDelay); }
  void PlayWithDelay() { Begin(false, 0); }
  void PauseTweener() { isTweenerPlaying = false; }
  void ResumeTweener() { isTweenerPlaying = true; }
  void ResetTweener();
  // Takes full effect with the next Play or reset.
  virtual void SwitchFromAndTo() { std::swap(fromValue, toValue); }
  // These two show in the next frame that advances.
  void SetToBeginning() { accumulatedTime = startDelay; }
  void SetToEndding() { accumulatedTime = startDelay + duration; }
  // Shows at once. It goes no further than 0.99, and so never ends a run.
  void SetToPercentagePoint(float percent);
  float GetCurrentPercentage() const;
  rt::Vector3 GetCurrentValue() const { return currentValue; }
  // Advances for so many frames while it is not playing; not every kind of tween does.
  void BurstTweenBasedOnFrames(int framesNum) { playingFramesNumber = framesNum; }
  // Plays on from where it is, and pauses after so many seconds of playing. Play begins a whole run again.
  void BurstTweenBasedOnTime(float time);
  // Writes the current value to the target.
  virtual void UpdateTweener() {}

 protected:
  static rt::AnimationCurve Ramp() { return {{{0, 0, 0, 1}, {1, 1, 1, 0}}}; }
  // Runs before the first frame, usually to take the starting value.
  virtual void PreStart() = 0;
  // Prepares a run.
  void Init();
  static void GenerateRandomCurve(rt::AnimationCurve& curve, int slices);
  virtual void CalculateCurrentValue();
  virtual void PostCurrentValueCalculation() {}
  virtual float GetValueBasedOnAnimationCurve(const rt::AnimationCurve& curve, float diffValue, float fromValue);
  // Tells whether this frame moves the tween on.
  virtual bool IsAdvancing() const { return isTweenerPlaying || playingFramesNumber > 0; }

  void OnCreated() override;
  void OnStarted() override;
  void OnFrame() override;

 private:
  void SetUp(rt::Vector3 start, rt::Vector3 end, float time, float delay, bool play);
  void Begin(bool reverse, float time);
  void EndRun();
  void RemoveObject();
  void RemoveComponent();

  // How far the relative ends have been moved. A copy takes it off them, since it has a starting value of its own.
  rt::Vector3 _shift;
  int playingFramesNumber = 0;
  std::optional<float> _burstTimeLeft;
};

}  // namespace QMRT::Tween
