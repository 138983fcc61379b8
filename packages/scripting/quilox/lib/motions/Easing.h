#pragma once
#include "engine/animation/AnimationCurve.h"
#include "engine/core/Enum.h"
#include "scripting/quilox/variables/VariableRef.h"

// The curves by which motions turn their time into progress: named ones, and those that an author draws. In content:
//
//   ease:
//     _referenceType: !Quillfox.BasicEaseEvalRefType
//       val: !Quillfox.Lib.TweenEaseEvaluator
//         ease: OutBack
// clang-format off
#define QUILLFOX_EASES(X) X(Linear)          \
  X(InSine) X(OutSine) X(InOutSine)          \
  X(InQuad) X(OutQuad) X(InOutQuad)          \
  X(InCubic) X(OutCubic) X(InOutCubic)       \
  X(InQuart) X(OutQuart) X(InOutQuart)       \
  X(InQuint) X(OutQuint) X(InOutQuint)       \
  X(InExpo) X(OutExpo) X(InOutExpo)          \
  X(InCirc) X(OutCirc) X(InOutCirc)          \
  X(InBack) X(OutBack) X(InOutBack)          \
  X(InElastic) X(OutElastic) X(InOutElastic) \
  X(InBounce) X(OutBounce) X(InOutBounce)
// clang-format on

namespace Quillfox::Lib {

#define QUILLFOX_EASE_NAME(Name) , Name
// Content stores these by name or by number. Default stands for whatever Tween::GetDefault is at the moment.
enum class Ease { Default QUILLFOX_EASES(QUILLFOX_EASE_NAME) };
RT_ENUM(Ease, Default QUILLFOX_EASES(QUILLFOX_EASE_NAME))
#undef QUILLFOX_EASE_NAME

// One named curve in one direction. The reversed form gives 1 minus the value; the time is not clamped.
class Tweener final : public rt::Object, public IEaseEvaluator {
  RT_OBJECT(Tweener)
  Tweener(float (*fn)(float), Ease ease, bool reversed) : _reversed(reversed), _ease(ease), _fn(fn) {}
  Ease GetEaseValue() const { return _ease; }
  float Evaluate(float from, float to, float t) const override;
  float Evaluate(float t) const override { return Evaluate(0, 1, t); }
  rt::Vector3 Evaluate(rt::Vector3 from, rt::Vector3 to, float t) const override;
  std::string ToString() const override;

 private:
  const bool _reversed;
  const Ease _ease;
  float (*const _fn)(float);
};

// The table of the named curves, shared by all. Of the main thread.
class Tween {
 public:
  using Evaluator = rt::Ref<IEaseEvaluator>;
  // Returns the table's entry. Throws ArgumentException for a number that is no ease.
  static const Evaluator& Get(Ease ease, bool reversed);

  // The default is OutQuad until it is changed.
  static const Evaluator& GetDefault() { return Get(Ease::Default, false); }
  static const Evaluator& GetDefaultReversed() { return Get(Ease::Default, true); }
  static void SetDefault(Evaluator value);
  static void SetDefaultReversed(Evaluator value);
  // Sets both directions. Throws InvalidOperationException for Default itself.
  static void SetDefault(Ease ease);

#define QUILLFOX_EASE_MEMBERS(Name)                                               \
  static const Evaluator& Get##Name() { return Get(Ease::Name, false); }          \
  static const Evaluator& Get##Name##Reversed() { return Get(Ease::Name, true); } \
  static float Name##Func(float t);
  QUILLFOX_EASES(QUILLFOX_EASE_MEMBERS)
#undef QUILLFOX_EASE_MEMBERS
};

// A named curve as content stores it. It is looked up at each call, so that it follows a change of the default.
class TweenEaseEvaluator final : public rt::Object, public IEaseEvaluator {
  RT_OBJECT(TweenEaseEvaluator)
  explicit TweenEaseEvaluator(Ease ease = Ease::Default, bool reverse = false) : ease(ease), reverse(reverse) {}
  const Tween::Evaluator& GetEval() const { return Tween::Get(ease, reverse); }
  float Evaluate(float from, float to, float t) const override;
  rt::Vector3 Evaluate(rt::Vector3 from, rt::Vector3 to, float t) const override;
  float Evaluate(float t) const override { return Evaluate(0, 1, t); }

  Ease ease;
  bool reverse;
};

// A drawn curve. Evaluating it without one throws NullReferenceException.
class AnimationCurveEaseEvaluator final : public rt::Object, public IEaseEvaluator {
  RT_OBJECT(AnimationCurveEaseEvaluator)
  AnimationCurveEaseEvaluator() = default;
  explicit AnimationCurveEaseEvaluator(std::optional<rt::AnimationCurve> curve) : curve(std::move(curve)) {}
  float Evaluate(float from, float to, float t) const override { return (to - from) * Evaluate(t) + from; }
  float Evaluate(float t) const override;
  std::string ToString() const override { return "AnimationCurve"; }

  std::optional<rt::AnimationCurve> curve = rt::AnimationCurve::EaseInOut(0, 0, 1, 1);
};

// Makes a variable that holds a named curve, as the ease fields of instructions start with.
rt::Ref<EaseEvalRef> NewEaseRef(Ease ease = Ease::Default, bool reverse = false);

}  // namespace Quillfox::Lib
