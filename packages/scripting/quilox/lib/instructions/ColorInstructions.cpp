/*
 * Steps that copy a colour, sample a gradient or mix two colours, each writing to an output
 * variable and returning Success. The mixing step picks its formula by method; the perceptual ones
 * go from RGB to cone responses, take cube roots, mix those, then cube and convert back.
 */
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"
#include "scripting/quilox/variables/VRef.h"

// Colours from other colours and from gradients.
namespace Quillfox::Lib {

namespace {

using Rows = rt::Vector3[3];
// Each row adds up to 1 apart from rounding, so equal channels give equal cones: white (1, 1, 1)
// stays (1, 1, 1). The second table is the inverse of this one, so the two must be changed
// together.
constexpr Rows kRgbToCones = {{0.4122214708f, 0.5363325363f, 0.0514459929f},
                              {0.2119034982f, 0.6806995451f, 0.1073969566f},
                              {0.0883024619f, 0.2817188376f, 0.6299787005f}};
constexpr Rows kConesToRgb = {{4.0767416621f, -3.3077115913f, 0.2309699292f},
                              {-1.2684380046f, 2.6097574011f, -0.3413193965f},
                              {-0.0041960863f, -0.7034186147f, 1.7076147010f}};

rt::Vector3 Times(const Rows& rows, rt::Vector3 v) { return {Dot(rows[0], v), Dot(rows[1], v), Dot(rows[2], v)}; }

// Alpha is not read. std::cbrt accepts negative numbers, where std::pow with a fractional exponent
// would give NaN, so channels below 0 still work.
rt::Vector3 ConeRoots(rt::Color color) {
  rt::Vector3 cones = Times(kRgbToCones, {color.r, color.g, color.b});
  return {std::cbrt(cones.x), std::cbrt(cones.y), std::cbrt(cones.z)};
}

// Oklab's coordinates are a linear map of the cones' cube roots, so mixing the roots is mixing the coordinates.
rt::Color MixInOklab(rt::Color from, rt::Color to, float t) {
  // Left unclamped, so the caller decides whether `t` may leave 0 to 1.
  rt::Vector3 roots = rt::LerpUnclamped(ConeRoots(from), ConeRoots(to), t);
  // Cubing undoes the cube roots and has to come before the matrix. Black to white at 0.5 gives
  // roots of 0.5, cubes of 0.125 and so 0.125 in each channel. The channels are not clamped and
  // may fall outside 0 to 1.
  rt::Vector3 rgb = Times(kConesToRgb, roots * roots * roots);
  return {rgb.x, rgb.y, rgb.z, 1};
}

}  // namespace

class IN_ColorSetValue : public BasicInstruction {
  RT_OBJECT(IN_ColorSetValue)
  rt::Ref<ColorRef> val, target;

  EvalResult OnEvaluate(const TimeSession&) override {
    target->SetValue(Require(val, "val"));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_ColorSetValue, RT_BASES(BasicInstruction), RT_FIELD(val), OUTPUT(target));

class IN_ColorFromGradient : public BasicInstruction {
  RT_OBJECT(IN_ColorFromGradient)
  rt::Ref<GradientRef> gradient;
  rt::Ref<FloatRef> t;
  rt::Ref<ColorRef> result;

  EvalResult OnEvaluate(const TimeSession&) override {
    // `t` is passed on as it is, with no clamping here.
    result->SetValue(Require(gradient, "gradient")->Evaluate(Require(t, "t")));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_ColorFromGradient, RT_BASES(BasicInstruction), RT_FIELD(gradient), RT_FIELD(t), OUTPUT(result));

class IN_ColorLerp : public BasicInstruction {
  RT_OBJECT(IN_ColorLerp)
  // The perceptual methods mix in the Oklab space, and give an opaque colour.
  enum class Method { Classic, ClassicUnclamped, Perceptual, PerceptualUnclamped };
  RT_NESTED_ENUM(Method, Classic, ClassicUnclamped, Perceptual, PerceptualUnclamped)
  Method method = Method::Classic;
  rt::Ref<ColorRef> from, to;
  rt::Ref<FloatRef> percent;
  rt::Ref<ColorRef> result;

  EvalResult OnEvaluate(const TimeSession&) override {
    // Both colours are read before the result is written, so `result` may be the same variable as
    // `from`. Each evaluation then starts from the last mix: at 0.5, Classic covers half and then
    // three quarters of the way.
    result->SetValue(Mix(Require(from, "from"), Require(to, "to"), Require(percent, "percent")));
    return EvalResult::Success;
  }

 private:
  rt::Color Mix(rt::Color from, rt::Color to, float t) const {
    using enum Method;
    switch (method) {
      case Classic:
        return rt::Lerp(from, to, t);
      case ClassicUnclamped:
        return rt::LerpUnclamped(from, to, t);
      case Perceptual:
        // A percent of 1.5 counts as 1 here, while the unclamped method below goes on past `to`.
        return MixInOklab(from, to, rt::Clamp01(t));
      case PerceptualUnclamped:
        return MixInOklab(from, to, t);
    }
    // A method outside the enumeration throws before SetValue is called, so `result` keeps its old
    // colour.
    throw rt::NotSupportedException();
  }
};
RT_CLASS(IN_ColorLerp, RT_BASES(BasicInstruction), RT_FIELD(method), RT_FIELD(from), RT_FIELD(to), RT_FIELD(percent),
         OUTPUT(result));

}  // namespace Quillfox::Lib
