#include "scripting/quilox/lib/randomizers/ValueRandomizers.h"

#include "engine/math/RandomValues.h"

#define DESCRIBE_RANGE(Kind, T) RT_CLASS(Kind##RangeRandomizer, RT_BASES(RangeRandomizer<T>));
#define RANGE(field) RT_FIELD(field).With(WritableAttribute)

namespace Quillfox::Lib {

QUILLFOX_RANGE_KINDS(DESCRIBE_RANGE)
RT_CLASS(IntRangeRandomizer, RT_BASES(ValueRandomizer<int>), RT_FIELD(minInclusive), RT_FIELD(maxExclusive));
RT_CLASS(ColorRandomizer, RT_BASES(ValueRandomizer<rt::Color>));
RT_CLASS(ColorHSVRandomizer, RT_BASES(ColorRandomizer), RANGE(hueRange), RANGE(saturationRange), RANGE(valueRange),
         RANGE(alphaRange));
RT_CLASS(ColorRGBRandomizer, RT_BASES(ColorRandomizer), RANGE(redRange), RANGE(greenRange), RANGE(blueRange),
         RANGE(alphaRange));
RT_CLASS(QuaternionRandomizer, RT_BASES(ValueRandomizer<rt::Quaternion>));
RT_CLASS(SimplePossibility, RT_BASES(ValueRandomizer<bool>), RT_FIELD(possibility));
RT_CLASS(AdvancedPossibility, RT_BASES(ValueRandomizer<bool>), RT_FIELD(possibility));

namespace {

rt::Vector2 RangeOf(const rt::Ref<Vector2Ref>& range, rt::Vector2 missing = {0, 1}) {
  return range ? range->GetValue() : missing;
}

float DrawChannel(rt::Vector2 range) { return range.y > 0 ? rt::Random::Range(range.x, range.y) / range.y : 0; }

// With a chance that grows by C at each draw, the share of true draws is P in the long run.
struct Chart {
  float P, C;
};
constexpr Chart kChart[] = {{0, 0},
                            {0.05f, 0.003801658f},
                            {0.10f, 0.01474584f},
                            {0.15f, 0.03222091f},
                            {0.20f, 0.05570404f},
                            {0.25f, 0.08474409f},
                            {0.30f, 0.1189492f},
                            {0.35f, 0.1579831f},
                            {0.40f, 0.2015474f},
                            {0.45f, 0.249307f},
                            {0.50f, 0.302103f},
                            {0.55f, 0.3603978f},
                            {0.60f, 0.4226497f},
                            {0.65f, 0.4811255f},
                            {0.70f, 0.5714286f},
                            {0.75f, 0.6666667f},
                            {0.80f, 0.75f},
                            {0.85f, 0.8235294f},
                            {0.90f, 0.8888889f},
                            {0.95f, 0.9473684f},
                            {1, 1}};

float StepFor(float p) {
  if (std::isnan(p)) return 0;
  auto upper = std::find_if(std::begin(kChart) + 1, std::end(kChart) - 1, [&](Chart point) { return point.P > p; });
  auto lower = upper - 1;
  return rt::Lerp(lower->C, upper->C, (p - lower->P) / (upper->P - lower->P));
}

}  // namespace

template <class T>
T RangeRandomizer<T>::Draw() {
  using Components = std::array<float, sizeof(T) / sizeof(float)>;
  Components drawn;
  for (size_t i = 0; i < drawn.size(); ++i) {
    float min = std::bit_cast<Components>(minInclusive->GetValue())[i];
    drawn[i] = rt::Random::Range(min, std::bit_cast<Components>(maxInclusive->GetValue())[i]);
  }
  return std::bit_cast<T>(drawn);
}
#define DEFINE_RANGE(Kind, T) template class RangeRandomizer<T>;
QUILLFOX_RANGE_KINDS(DEFINE_RANGE)

int IntRangeRandomizer::Draw() { return rt::Random::Range(minInclusive->GetValue(), maxExclusive->GetValue()); }

void ColorRandomizer::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  ValueRandomizer::Initialize(ctx, onlyEssentials);
  VariableReferenceExtensions::CheckWritable(_result);
}

rt::Color ColorHSVRandomizer::Draw() {
  rt::Vector2 h = RangeOf(hueRange), s = RangeOf(saturationRange), v = RangeOf(valueRange);
  rt::Vector2 a = RangeOf(alphaRange, {1, 1});
  return rt::RandomColorHSV(h.x, h.y, s.x, s.y, v.x, v.y, a.x, a.y);
}

rt::Color ColorRGBRandomizer::Draw() {
  return {DrawChannel(RangeOf(redRange)), DrawChannel(RangeOf(greenRange)), DrawChannel(RangeOf(blueRange)),
          DrawChannel(RangeOf(alphaRange, {1, 1}))};
}

rt::Quaternion QuaternionRandomizer::Draw() { return rt::RandomRotation(); }

bool SimplePossibility::Draw() { return rt::Clamp01(possibility->GetValue()) > rt::Random::GetValue(); }

bool AdvancedPossibility::Draw() {
  float p = rt::Clamp01(possibility->GetValue());
  if (p != std::exchange(_oldThreashold, p)) _c = StepFor(p);
  _cumulatedC += _c;
  bool isHit = rt::Random::GetValue() < _cumulatedC;
  if (isHit) _cumulatedC = 0;
  return isHit;
}

void AdvancedPossibility::Reset() {
  _cumulatedC = 0;
  _oldThreashold = -1;
}

}  // namespace Quillfox::Lib
