#pragma once
#include <variant>

#include "engine/animation/AnimationCurve.h"
#include "engine/tween/Ease.h"
#include "foundation/ks-brio/IEaseEvaluator.h"

namespace Kestrum::CodingTools {

// How a progress is shaped: not at all, by an ease of the tweens, by a curve, or by an evaluator.
using EaseSetting = std::variant<std::monostate, rt::Ease, rt::AnimationCurve, rt::Ref<Brio::IEaseEvaluator>>;

// Returns the value at that progress on the way between two others.
inline float EvaluateEase(const EaseSetting& ease, float from, float to, float progress) {
  if (auto* evaluator = std::get_if<rt::Ref<Brio::IEaseEvaluator>>(&ease); evaluator && *evaluator)
    return (*evaluator)->Evaluate(from, to, progress);
  if (auto* named = std::get_if<rt::Ease>(&ease)) progress = rt::Evaluate(*named, progress);
  if (auto* curve = std::get_if<rt::AnimationCurve>(&ease)) progress = curve->Evaluate(progress);
  return from + (to - from) * progress;
}

}  // namespace Kestrum::CodingTools
