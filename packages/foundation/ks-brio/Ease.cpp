#include "foundation/ks-brio/Ease.h"

#include <cmath>

#include "engine/core/Describe.h"

namespace Kestrum::Brio {
namespace {

std::vector<rt::Ref<IEaseEvaluator>>& Table() {
  static std::vector<rt::Ref<IEaseEvaluator>> table;
  return table;
}

// The table's order is that of the definitions below.
rt::Ref<IEaseEvaluator> Make(float (*fn)(float)) { return Table().emplace_back(rt::New<BasicEaseEvaluator>(fn)); }

float Square(float x) { return x * x; }
float Cube(float x) { return x * x * x; }
float Fourth(float x) { return Square(x * x); }
float Fifth(float x) { return Square(x * x) * x; }

float Bounce(float t) {
  constexpr float n = Ease::n1, d = Ease::d1;
  if (t < 1 / d) return n * t * t;
  if (t < 2 / d) return n * Square(t - 1.5f / d) + 0.75f;
  if (t < 2.5f / d) return n * Square(t - 2.25f / d) + 0.9375f;
  return n * Square(t - 2.625f / d) + 0.984375f;
}

}  // namespace

std::span<Ease::Evaluator> Ease::GetAll() { return Table(); }
rt::Ref<IEaseEvaluator> Ease::AnimationCurve(rt::AnimationCurve curve) {
  return rt::New<AnimationCurveEvaluator>(std::move(curve));
}

Ease::Evaluator Ease::Linear = Make([](float t) { return t; });

Ease::Evaluator Ease::InSine = Make([](float t) { return 1 - std::cos(t * PI / 2); });
Ease::Evaluator Ease::OutSine = Make([](float t) { return std::sin(t * PI / 2); });
Ease::Evaluator Ease::InOutSine = Make([](float t) { return -(std::cos(PI * t) - 1) / 2; });

Ease::Evaluator Ease::InQuad = Make([](float t) { return t * t; });
Ease::Evaluator Ease::OutQuad = Make([](float t) { return 1 - Square(1 - t); });
Ease::Evaluator Ease::InOutQuad = Make([](float t) { return t < 0.5f ? 2 * t * t : 1 - Square(2 - 2 * t) / 2; });

Ease::Evaluator Ease::InCubic = Make(Cube);
Ease::Evaluator Ease::OutCubic = Make([](float t) { return 1 - Cube(1 - t); });
Ease::Evaluator Ease::InOutCubic = Make([](float t) { return t < 0.5f ? 4 * Cube(t) : 1 - Cube(2 - 2 * t) / 2; });

Ease::Evaluator Ease::InQuart = Make(Fourth);
Ease::Evaluator Ease::OutQuart = Make([](float t) { return 1 - Fourth(1 - t); });
Ease::Evaluator Ease::InOutQuart = Make([](float t) { return t < 0.5f ? 8 * Fourth(t) : 1 - Fourth(2 - 2 * t) / 2; });

Ease::Evaluator Ease::InQuint = Make(Fifth);
Ease::Evaluator Ease::OutQuint = Make([](float t) { return 1 - Fifth(1 - t); });
Ease::Evaluator Ease::InOutQuint = Make([](float t) { return t < 0.5f ? 16 * Fifth(t) : 1 - Fifth(2 - 2 * t) / 2; });

Ease::Evaluator Ease::InExpo = Make([](float t) { return t == 0 ? 0 : std::exp2(10 * t - 10); });
Ease::Evaluator Ease::OutExpo = Make([](float t) { return t == 1 ? 1 : 1 - std::exp2(-10 * t); });
Ease::Evaluator Ease::InOutExpo = Make([](float t) {
  if (t == 0 || t == 1) return t;
  return t < 0.5f ? std::exp2(20 * t - 10) / 2 : (2 - std::exp2(10 - 20 * t)) / 2;
});

Ease::Evaluator Ease::InCirc = Make([](float t) { return 1 - std::sqrt(1 - t * t); });
Ease::Evaluator Ease::OutCirc = Make([](float t) { return std::sqrt(1 - Square(t - 1)); });
Ease::Evaluator Ease::InOutCirc = Make([](float t) {
  return t < 0.5f ? (1 - std::sqrt(1 - Square(2 * t))) / 2 : (std::sqrt(1 - Square(2 - 2 * t)) + 1) / 2;
});

Ease::Evaluator Ease::InBack = Make([](float t) { return c3 * Cube(t) - c1 * t * t; });
Ease::Evaluator Ease::OutBack = Make([](float t) { return 1 + c3 * Cube(t - 1) + c1 * Square(t - 1); });
Ease::Evaluator Ease::InOutBack = Make([](float t) {
  if (t < 0.5f) return Square(2 * t) * ((c2 + 1) * 2 * t - c2) / 2;
  return (Square(2 * t - 2) * ((c2 + 1) * (2 * t - 2) + c2) + 2) / 2;
});

Ease::Evaluator Ease::InElastic =
    Make([](float t) { return t == 0 || t == 1 ? t : -std::exp2(10 * t - 10) * std::sin((10 * t - 10.75f) * c4); });
Ease::Evaluator Ease::OutElastic =
    Make([](float t) { return t == 0 || t == 1 ? t : std::exp2(-10 * t) * std::sin((10 * t - 0.75f) * c4) + 1; });
Ease::Evaluator Ease::InOutElastic = Make([](float t) {
  if (t == 0 || t == 1) return t;
  float wave = std::sin((20 * t - 11.125f) * c5) / 2;
  return t < 0.5f ? -std::exp2(20 * t - 10) * wave : std::exp2(10 - 20 * t) * wave + 1;
});

Ease::Evaluator Ease::InBounce = Make([](float t) { return 1 - Bounce(1 - t); });
Ease::Evaluator Ease::OutBounce = Make(Bounce);
Ease::Evaluator Ease::InOutBounce =
    Make([](float t) { return t < 0.5f ? (1 - Bounce(1 - 2 * t)) / 2 : (1 + Bounce(2 * t - 1)) / 2; });

RT_CLASS(IEaseEvaluator);
RT_CLASS(BasicEaseEvaluator, RT_BASES(IEaseEvaluator));
RT_CLASS(AnimationCurveEvaluator, RT_BASES(IEaseEvaluator));

}  // namespace Kestrum::Brio
