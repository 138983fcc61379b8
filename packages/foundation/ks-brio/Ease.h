#pragma once
#include <span>

#include "engine/animation/AnimationCurve.h"
#include "foundation/ks-brio/IEaseEvaluator.h"

namespace Kestrum::Brio {

// An evaluator over a curve on the unit interval.
class BasicEaseEvaluator : public rt::Object, public IEaseEvaluator {
  RT_OBJECT(BasicEaseEvaluator)
  explicit BasicEaseEvaluator(float (*fn)(float)) : _fn(fn) {}
  float Evaluate(float from, float to, float t) const override { return (to - from) * _fn(t) + from; }

 private:
  float (*_fn)(float);
};

// An evaluator over an authored curve.
class AnimationCurveEvaluator : public rt::Object, public IEaseEvaluator {
  RT_OBJECT(AnimationCurveEvaluator)
  explicit AnimationCurveEvaluator(rt::AnimationCurve curve) : _curve(std::move(curve)) {}
  float Evaluate(float from, float to, float t) const override { return (to - from) * _curve.Evaluate(t) + from; }

 private:
  rt::AnimationCurve _curve;
};

// The standard easing curves, shared by all: Ease::OutQuad->Evaluate(10, 20, 0.5f).
class Ease {
 public:
  using Evaluator = const rt::Ref<IEaseEvaluator>;
  static Evaluator Linear, InSine, OutSine, InOutSine, InQuad, OutQuad, InOutQuad, InCubic, OutCubic, InOutCubic,
      InQuart, OutQuart, InOutQuart, InQuint, OutQuint, InOutQuint, InExpo, OutExpo, InOutExpo, InCirc, OutCirc,
      InOutCirc, InBack, OutBack, InOutBack, InElastic, OutElastic, InOutElastic, InBounce, OutBounce, InOutBounce;

  // All of them in the order above. Authored content knows a curve by its number, which is its place here plus 1.
  static std::span<Evaluator> GetAll();
  static rt::Ref<IEaseEvaluator> AnimationCurve(rt::AnimationCurve curve);

  static constexpr float PI = 3.1415927f;
  static constexpr float c1 = 1.70158f;  // how far the back curves overshoot
  static constexpr float c2 = c1 * 1.525f;
  static constexpr float c3 = c1 + 1;
  static constexpr float c4 = 2 * PI / 3;  // periods of the elastic curves
  static constexpr float c5 = 2 * PI / 4.5f;
  static constexpr float n1 = 7.5625f;  // the bounce's parabola and its segments
  static constexpr float d1 = 2.75f;
};

}  // namespace Kestrum::Brio
