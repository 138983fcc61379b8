#pragma once
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/variables/VRef.h"

// Colours from other colours and from gradients.
namespace Quillfox::Lib {

class IN_ColorSetValue : public BasicInstruction {
  RT_OBJECT(IN_ColorSetValue)
  rt::Ref<ColorRef> val, target;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_ColorFromGradient : public BasicInstruction {
  RT_OBJECT(IN_ColorFromGradient)
  rt::Ref<GradientRef> gradient;
  rt::Ref<FloatRef> t;
  rt::Ref<ColorRef> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_ColorLerp : public BasicInstruction {
  RT_OBJECT(IN_ColorLerp)
  // The perceptual methods mix in the Oklab space, and give an opaque colour.
  enum class Method { Classic, ClassicUnclamped, Perceptual, PerceptualUnclamped };
  RT_NESTED_ENUM(Method, Classic, ClassicUnclamped, Perceptual, PerceptualUnclamped)
  Method method = Method::Classic;
  rt::Ref<ColorRef> from, to;
  rt::Ref<FloatRef> percent;
  rt::Ref<ColorRef> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

}  // namespace Quillfox::Lib
