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

bool AnyStarts(const rt::Playable& mixer) {
  for (int i = 0; i < mixer.GetInputCount(); ++i)
    if (mixer.GetInputWeight(i) != 0 && BehaviourAt(mixer, i).GetLastWeight() == 0) return true;
  return false;
}

}  // namespace

void TweenBehaviour::OnGraphStart(const rt::Ref<rt::Playable>& playable) {
  const double cycle = _loopDuration > 0 ? _loopDuration : playable->duration;
  _lastWeight = 0;
  _timeRate = cycle > 0 ? 1 / cycle : 0;
  OnCurrentGraphStart(playable);
}

float TweenBehaviour::Evaluate(double normalizedTime) const {
  float cycles = normalizedTime > 0 ? float(std::min(normalizedTime, 1e30)) : 0;
  // The loop duration is rounded, so a clip of whole cycles can end a last digit into the next, back at its start.
  if (const float whole = std::round(cycles); std::abs(cycles - whole) <= whole * FLT_EPSILON) cycles = whole;
  const float fraction = cycles - std::floor(cycles);
  const float forward = fraction == 0 && cycles > 0 ? 1 : fraction;
  switch (_loopType) {
    case TweenLoopType::Repeat:
      return _curve->Evaluate(forward);
    case TweenLoopType::Reverse:
      return _curve->Evaluate(1 - forward);
    case TweenLoopType::PingPong:
      return _curve->Evaluate(1 - std::abs(std::fmod(cycles, 2.f) - 1));
  }
  return _curve->Evaluate(fraction);
}

void TweenMixerBase::BlendInputs(const rt::Playable& mixer) {
  const bool isEntering = AnyStarts(mixer);
  int exactEnds = 0;
  for (int i = 0; i < mixer.GetInputCount(); ++i) {
    TweenBehaviour& behaviour = BehaviourAt(mixer, i);
    const float weight = mixer.GetInputWeight(i), last = behaviour.GetLastWeight();
    const double cycles = mixer.GetInput(i)->time * behaviour.GetTimeRate();
    const bool isLeft = weight == 0 && last > 0;
    // Of two clips that were fading into each other, the second holds. A duration times its inverse can miss 1 by a
    // double's last digit, so the end is told in single precision.
    const bool holdsAlone = isLeft && !isEntering && (last == 1 || (float(cycles) == 1 && ++exactEnds == 2));
    const float progress = behaviour.Evaluate(cycles);
    if (!std::isfinite(progress)) throw rt::InvalidDataException("The curve of a tween clip gives no number.");
    BlendInput(behaviour, progress, holdsAlone ? 1 : weight);
    behaviour.SetLastWeight(weight);
    if (holdsAlone) return;
  }
}

}  // namespace Kestrum::Nimbo::Timeline
