/*
 * Turns clip time into progress along a curve and decides what a mixer writes in a frame.
 * WriteFrame first writes clips that have just ended, each alone at full weight, then the weighted
 * mix of the current ones. Each Write runs SetupFrame, BlendInput for all inputs and ApplyFrame.
 * The weights and times stored at the end tell the next frame which clips ended in between.
 */
#include "scene-tools/timeline-ext/TweenTrack.h"

#include <cfloat>

namespace Kestrum::Nimbo::Timeline {

RT_CLASS(TweenCurve, RT_MARK(rt::Serializable), RT_FIELD(_curveType), RT_FIELD(_animationCurve));
RT_CLASS(TweenBehaviour, RT_BASES(rt::PlayableBehaviour), RT_FIELD(_loopDuration), RT_FIELD(_loopType),
         RT_FIELD(_curve));
RT_CLASS(TweenMixerBase, RT_BASES(rt::PlayableBehaviour));

namespace {

TweenBehaviour& BehaviourAt(const rt::Playable& mixer, int input) {
  return *rt::Cast<TweenBehaviour>(mixer.GetInput(input)->GetBehaviour());
}

}  // namespace

void TweenBehaviour::OnGraphStart(const rt::Ref<rt::Playable>& playable) {
  // Without a loop duration the whole clip is one cycle. A loop duration of 2 gives a rate of 0.5,
  // so time 3 is 1.5 cycles; a cycle of no length gives rate 0.
  const double cycle = _loopDuration > 0 ? _loopDuration : playable->duration;
  _lastWeight = 0;
  _lastTime = 0;
  _timeRate = cycle > 0 ? 1 / cycle : 0;
  OnCurrentGraphStart(playable);
}

float TweenBehaviour::Evaluate(double normalizedTime) const {
  // Negative times and NaN become 0. The upper bound keeps the float finite, since infinity minus
  // its floor would be NaN.
  float cycles = normalizedTime > 0 ? float(std::min(normalizedTime, 1e30)) : 0;
  // The loop duration is rounded, so a clip of whole cycles can end a last digit into the next, back at its start.
  if (const float whole = std::round(cycles); std::abs(cycles - whole) <= whole * FLT_EPSILON) cycles = whole;
  const float fraction = cycles - std::floor(cycles);
  // A whole number of cycles counts as the end of the last one, not the start of the next: 2 gives
  // 1, while 0 stays 0.
  const float forward = fraction == 0 && cycles > 0 ? 1 : fraction;
  switch (_loopType) {
    case TweenLoopType::Repeat:
      return _curve->Evaluate(forward);
    case TweenLoopType::Reverse:
      return _curve->Evaluate(1 - forward);
    case TweenLoopType::PingPong:
      // Odd cycles run backwards: 0.25 gives 0.25, 1.25 gives 0.75 and 2 gives 0.
      return _curve->Evaluate(1 - std::abs(std::fmod(cycles, 2.f) - 1));
  }
  return _curve->Evaluate(fraction);
}

void TweenMixerBase::WriteFrame(const rt::Playable& mixer, float deltaTime) {
  const double way = mixer.time - std::exchange(_time, mixer.time);
  // At speed 2 a frame of 0.02 may advance by 0.04; more than that, standing still or going back
  // counts as a jump.
  const bool isJump = way <= 0 || way > deltaTime * mixer.GetGraph()->GetRootPlayable()->speed + 1e-6;
  int exactEnds = 0;
  for (int i = 0; i < mixer.GetInputCount(); ++i) {
    if (mixer.GetInputWeight(i) != 0) continue;
    const rt::Playable& input = *mixer.GetInput(i);
    const TweenBehaviour& behaviour = BehaviourAt(mixer, i);
    const float last = behaviour.GetLastWeight();
    // Catches a clip that began and ended between two frames, such as one of 0.01 in a step of
    // 0.02, and so never had weight.
    const bool isRunThrough =
        !isJump && last == 0 && behaviour.GetLastTime() == 0 && input.time > 0 && input.time >= input.duration;
    // Of two clips that were fading into each other, the second holds. A duration times its inverse can miss 1 by a
    // double's last digit, so the end is told in single precision.
    const bool isFadedOut = last > 0 && float(input.time * behaviour.GetTimeRate()) == 1 && ++exactEnds == 2;
    if (last == 1 || isRunThrough || isFadedOut) Write(mixer, i);
  }
  // Comes after the ended clips, so that the current ones win where both write the same property.
  Write(mixer);
  for (int i = 0; i < mixer.GetInputCount(); ++i)
    BehaviourAt(mixer, i).SetLast(mixer.GetInputWeight(i), mixer.GetInput(i)->time);
}

void TweenMixerBase::Write(const rt::Playable& mixer, std::optional<int> alone) {
  SetupFrame();
  for (int i = 0; i < mixer.GetInputCount(); ++i) {
    TweenBehaviour& behaviour = BehaviourAt(mixer, i);
    const float progress = behaviour.Evaluate(mixer.GetInput(i)->time * behaviour.GetTimeRate());
    // Thrown before ApplyFrame, so the blended values of this pass are not written.
    if (!std::isfinite(progress)) throw rt::InvalidDataException("The curve of a tween clip gives no number.");
    BlendInput(behaviour, progress, alone ? float(i == *alone) : mixer.GetInputWeight(i));
  }
  ApplyFrame();
}

}  // namespace Kestrum::Nimbo::Timeline
