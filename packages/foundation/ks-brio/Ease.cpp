/*
 * Builds the shared easing curves at start-up and keeps them in one table, while authored curves
 * are made on request and stay out of it.
 */
#include "foundation/ks-brio/Ease.h"

#include "engine/core/Describe.h"
#include "engine/tween/Ease.h"

namespace Kestrum::Brio {
namespace {

// A local static exists from its first use, so the definitions below can fill it during start-up.
std::vector<rt::Ref<IEaseEvaluator>>& Table() {
  static std::vector<rt::Ref<IEaseEvaluator>> table;
  return table;
}

rt::Ref<IEaseEvaluator> Make(rt::Ease ease) {
  return Table().emplace_back(rt::New<BasicEaseEvaluator>(rt::GetFunction(ease)));
}

}  // namespace

std::span<Ease::Evaluator> Ease::GetAll() { return Table(); }
rt::Ref<IEaseEvaluator> Ease::AnimationCurve(rt::AnimationCurve curve) {
  return rt::New<AnimationCurveEvaluator>(std::move(curve));
}

// In this order they stand in the table.
#define DEFINE(Name) Ease::Evaluator Ease::Name = Make(rt::Ease::Name);
// The order fixes each curve's number: Linear is 1 and InSine 2, so a name inserted between them
// would shift the later ones.
RT_EACH(DEFINE, Linear, InSine, OutSine, InOutSine, InQuad, OutQuad, InOutQuad, InCubic, OutCubic, InOutCubic,
        InQuart, OutQuart, InOutQuart, InQuint, OutQuint, InOutQuint, InExpo, OutExpo, InOutExpo, InCirc, OutCirc,
        InOutCirc, InBack, OutBack, InOutBack, InElastic, OutElastic, InOutElastic, InBounce, OutBounce, InOutBounce)

RT_CLASS(IEaseEvaluator);
RT_CLASS(BasicEaseEvaluator, RT_BASES(IEaseEvaluator));
RT_CLASS(AnimationCurveEvaluator, RT_BASES(IEaseEvaluator));

}  // namespace Kestrum::Brio
