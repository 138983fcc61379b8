#include "scene-tools/qmrt-tween/QMRTTweenBase.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/math/Random.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/Time.h"

namespace QMRT::Tween {

RT_CLASS(QMRTTweenBase, RT_BASES(rt::Behaviour), RT_FIELD(targetTransform), RT_FIELD(autoPlay),
         RT_FIELD(useCurrentValueAsStartingValue), RT_FIELD(useRelativeValueBasedOnStartingValue),
         RT_FIELD(generateRandomCurveBasedOnFromAndTo), RT_FIELD(fromValue), RT_FIELD(toValue),
         RT_FIELD(animationXCurve), RT_FIELD(animationYCurve), RT_FIELD(animationZCurve), RT_FIELD(style),
         RT_FIELD(startDelay), RT_FIELD(duration), RT_FIELD(ignoreTimeScale), RT_FIELD(tweenEndEvent),
         RT_FIELD(_shift).Hidden().With(rt::Serialized), RT_METHOD(Play), RT_METHOD(PlayReverse),
         RT_METHOD(PlayWithDelay), RT_METHOD(PauseTweener), RT_METHOD(ResumeTweener), RT_METHOD(ResetTweener),
         RT_METHOD(SwitchFromAndTo), RT_METHOD(SetToBeginning), RT_METHOD(SetToEndding),
         RT_METHOD(SetToPercentagePoint), RT_METHOD(BurstTweenBasedOnFrames), RT_METHOD(BurstTweenBasedOnTime));

using rt::Vector3;
using Handle = QMRTTweenBase::Handle;

constexpr float kShortestDuration = 0.001f;

Handle QMRTTweenBase::Init(Vector3 start, Vector3 end, float time, float delay, bool autoPlay) {
  return InitWithEndEvent(start, end, time, delay, nullptr, autoPlay);
}

Handle QMRTTweenBase::InitWithEndEvent(Vector3 start, Vector3 end, float time, float delay, rt::Action<> endEvent,
                                       bool autoPlay) {
  SetTweenEndEvent(std::move(endEvent));
  SetUp(start, end, time, delay, autoPlay);
  return this;
}

Handle QMRTTweenBase::InitAutoDestroyGO(Vector3 start, Vector3 end, float time, float delay, bool autoPlay) {
  SetUp(start, end, time, delay, autoPlay);
  tweenEndEvent->AddListener({rt::WeakRef<QMRTTweenBase>(this), &QMRTTweenBase::RemoveObject});
  return this;
}

Handle QMRTTweenBase::InitAutoDestroyComponent(Vector3 start, Vector3 end, float time, float delay, bool autoPlay) {
  SetUp(start, end, time, delay, autoPlay);
  tweenEndEvent->AddListener({rt::WeakRef<QMRTTweenBase>(this), &QMRTTweenBase::RemoveComponent});
  return this;
}

void QMRTTweenBase::RemoveObject() {
  GetSceneObject()->SetActive(false);
  rt::Destroy(GetSceneObject());
}

void QMRTTweenBase::RemoveComponent() {
  SetEnabled(false);
  StopAllRoutines();
  rt::Destroy(Handle(this));
}

void QMRTTweenBase::SetTweenEndEvent(rt::Action<> action) {
  tweenEndEvent = rt::New<rt::AuthoredEvent<>>();
  tweenEndEvent->AddListener(std::move(action));
}

void QMRTTweenBase::SetUp(Vector3 start, Vector3 end, float time, float delay, bool play) {
  fromValue = start;
  toValue = end;
  _shift = {};
  startDelay = delay;
  duration = time;
  Init();
  if (play) PlayWithDelay();
}

void QMRTTweenBase::Init() {
  accumulatedTime = 0;
  if (useRelativeValueBasedOnStartingValue) {
    const Vector3 step = startingValue - std::exchange(_shift, startingValue);
    fromValue += step;
    toValue += step;
  }
  diffValue = toValue - fromValue;
  currentValue = fromValue;
  if (!generateRandomCurveBasedOnFromAndTo) return;
  for (rt::AnimationCurve* curve : {&animationXCurve, &animationYCurve, &animationZCurve})
    GenerateRandomCurve(*curve, 10);
}

void QMRTTweenBase::GenerateRandomCurve(rt::AnimationCurve& curve, int slices) {
  curve.Clear();
  for (int i = 0; i <= slices; ++i) curve.AddKey(float(i) / float(slices), rt::Random::GetValue());
}

void QMRTTweenBase::Begin(bool reverse, float time) {
  Init();
  isPlayingReverse = reverse;
  isCurrentAnimationBackwards = false;
  isTweenerPlaying = true;
  _burstTimeLeft.reset();
  accumulatedTime = time;
}

void QMRTTweenBase::ResetTweener() {
  accumulatedTime = 0;
  isPlayingReverse = false;
  diffValue = toValue - fromValue;
}

void QMRTTweenBase::SetToPercentagePoint(float percent) {
  const Handle self(this);
  accumulatedTime = startDelay + (percent > 0 ? std::min(percent, 0.99f) : 0) * duration;
  CalculateCurrentValue();
  UpdateTweener();
}

float QMRTTweenBase::GetCurrentPercentage() const {
  const float elapsed = accumulatedTime - startDelay;
  return elapsed <= 0 ? 0 : elapsed >= duration ? 1 : elapsed / duration;
}

void QMRTTweenBase::BurstTweenBasedOnTime(float time) {
  _burstTimeLeft = time;
  isTweenerPlaying = true;
}

void QMRTTweenBase::CalculateCurrentValue() {
  if (accumulatedTime < startDelay) return;
  if (accumulatedTime - startDelay > duration) EndRun();
  currentValue = {GetValueBasedOnAnimationCurve(animationXCurve, diffValue.x, fromValue.x),
                  GetValueBasedOnAnimationCurve(animationYCurve, diffValue.y, fromValue.y),
                  GetValueBasedOnAnimationCurve(animationZCurve, diffValue.z, fromValue.z)};
  PostCurrentValueCalculation();
}

void QMRTTweenBase::EndRun() {
  if (duration <= 0) duration = kShortestDuration;
  if (style == TweenerStyle::Once) {
    SetToEndding();
    isTweenerPlaying = false;
    _burstTimeLeft.reset();
    return tweenEndEvent->Invoke();
  }
  // A long frame may go through several runs.
  const float runs = std::ceil((accumulatedTime - startDelay) / duration) - 1;
  accumulatedTime -= runs * duration;
  if (style == TweenerStyle::PingPong && std::fmod(runs, 2.f) != 0)
    isCurrentAnimationBackwards = !isCurrentAnimationBackwards;
}

float QMRTTweenBase::GetValueBasedOnAnimationCurve(const rt::AnimationCurve& curve, float diffValue, float fromValue) {
  if (duration <= 0) duration = kShortestDuration;
  const float elapsed = accumulatedTime - startDelay;
  const float local = isCurrentAnimationBackwards == isPlayingReverse ? elapsed : duration - elapsed;
  return curve.Evaluate(local / duration) * diffValue + fromValue;
}

void QMRTTweenBase::OnCreated() {
  if (!targetTransform) targetTransform = GetTransform();
}

void QMRTTweenBase::OnStarted() {
  fromValue -= _shift;
  toValue -= std::exchange(_shift, {});
  PreStart();
  Init();
  if (autoPlay) isTweenerPlaying = true;
}

void QMRTTweenBase::OnFrame() {
  if (!IsAdvancing()) return;
  const Handle self(this);
  if (!isTweenerPlaying) --playingFramesNumber;
  CalculateCurrentValue();
  accumulatedTime += rt::Time::GetDeltaTime();
  UpdateTweener();
  if (!self || !_burstTimeLeft) return;
  *_burstTimeLeft -= rt::Time::GetDeltaTime();
  if (*_burstTimeLeft > rt::Time::kTolerance) return;
  _burstTimeLeft.reset();
  PauseTweener();
}

}  // namespace QMRT::Tween
