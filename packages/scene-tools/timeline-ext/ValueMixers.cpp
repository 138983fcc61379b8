#include "scene-tools/timeline-ext/ValueMixers.h"

#include "engine/core/Exception.h"
#include "foundation/ks-brio/Ease.h"

namespace Kestrum::Nimbo::Timeline {
namespace {

using rt::Quaternion, rt::Vector3;

Quaternion Scale(Quaternion q, float scale) { return {q.x * scale, q.y * scale, q.z * scale, q.w * scale}; }
Quaternion Sum(Quaternion a, Quaternion b) { return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w}; }

Quaternion NormalizeSafe(Quaternion q) {
  const float squared = Dot(q, q);
  return squared > TweenMathProxy::k_FloatMin ? Scale(q, 1 / std::sqrt(squared)) : Quaternion::Identity();
}

}  // namespace

float TweenMathProxy::GetCurve(const rt::AnimationCurve& curve, int curveSelect, float time, float from, float to) {
  if (curve.keys.empty()) {
    const float t = to == from ? 0 : rt::Clamp01((time - from) / (to - from));
    return from + (to - from) * t * t * (3 - 2 * t);
  }
  if (curveSelect == 0) return curve.Evaluate(time);
  const auto eases = Brio::Ease::GetAll();
  if (curveSelect < 0 || curveSelect > std::ssize(eases))
    throw rt::IndexOutOfRangeException("There is no curve of type " + std::to_string(curveSelect) + ".");
  return eases[curveSelect - 1]->Evaluate(from, to, time);
}

Vector3 TweenMathProxy::CalcNormalPoint(Vector3 start, Vector3 end, Vector3 direction) {
  return Cross(Cross(end - start, direction), end - start).Normalized();
}

Quaternion TweenMathProxy::RotationBlend(Quaternion startValue, Quaternion endValue, Quaternion accumRotation,
                                         float progress, float weight) {
  const float towardsEnd = Dot(startValue, endValue) < 0 ? -progress : progress;
  return Blend(accumRotation, NormalizeSafe(Sum(Scale(startValue, 1 - progress), Scale(endValue, towardsEnd))), weight);
}

Quaternion TweenMathProxy::Blend(Quaternion q1, Quaternion q2, float weight) {
  const Quaternion added = Scale(q2, weight);
  return Sum(q1, Dot(q1, added) >= 0 ? added : Scale(added, -1));
}

void QuaternionMixer::Blend(Quaternion startValue, Quaternion endValue, float progress, float inputWeight) {
  if (inputWeight == 0) return;
  _totalWeight += inputWeight;
  _blendedValue = TweenMathProxy::RotationBlend(startValue, endValue, _blendedValue, progress, inputWeight);
}

void QuaternionMixer::Blend(Vector3 startValue, Vector3 endValue, float progress, float inputWeight) {
  Blend(Quaternion::Euler(startValue), Quaternion::Euler(endValue), progress, inputWeight);
}

Quaternion QuaternionMixer::ApplyFrame(Quaternion value) {
  if (!HasWeight()) return value;
  return _blendedValue = TweenMathProxy::Blend(_blendedValue, value, 1 - _totalWeight).Normalized();
}

}  // namespace Kestrum::Nimbo::Timeline
