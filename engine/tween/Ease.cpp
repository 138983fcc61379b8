/*
 * Turns an Ease into a plain function pointer, taken from a table built at compile time. Only the
 * slow beginnings are written out as formulas; At derives the other two forms of each by
 * mirroring. This relies on the order of the enum: Linear first, then each family as In, Out,
 * InOut, with InOutBounce as the last entry.
 */
#include "engine/tween/Ease.h"

#include <array>
#include <cmath>
#include <utility>

#include "engine/math/Vector.h"

namespace rt {
namespace {

enum class Side { In, Out, Both };

// Below 0 while t < overshoot / (overshoot + 1), about 0.63 for 1.70158, and exactly the pull
// backwards that is wanted; at 1 it gives 1.
float Back(float t, float overshoot) { return t * t * ((overshoot + 1) * t - overshoot); }

float Elastic(float t, float shift, float period) {
  // The formula only comes near the ends, as its swing at 0 still has the size 2^-10, so both are
  // returned exactly.
  if (t == 0 || t == 1) return t;
  return -std::exp2(10 * t - 10) * std::sin((10 * t - shift) * (2 * kPi / period));
}

float Bounce(float t) {
  float left = 1 - t;  // the ball is described from where it comes to rest
  constexpr float kArc = 7.5625f, kPart = 2.75f;
  // A parabola with its top at middle. At t = 0, left is 1 and the last arc gives 1 - (0.015625 +
  // 0.984375) = 0.
  auto arc = [&](float middle, float floor) { return 1 - (kArc * (left - middle) * (left - middle) + floor); };
  if (left < 1 / kPart) return arc(0, 0);
  if (left < 2 / kPart) return arc(1.5f / kPart, 0.75f);
  if (left < 2.5f / kPart) return arc(2.25f / kPart, 0.9375f);
  return arc(2.625f / kPart, 0.984375f);
}

// The slow beginnings. Back and elastic swing further when both sides share the time.
inline float Begin(Ease in, float t, Side side) {
  switch (in) {
    case Ease::InSine:
      return 1 - std::cos(t * kPi / 2);
    case Ease::InQuad:
      return t * t;
    case Ease::InCubic:
      return t * t * t;
    case Ease::InQuart:
      return t * t * t * t;
    case Ease::InQuint:
      return t * t * t * t * t;
    case Ease::InExpo:
      return t == 0 ? 0 : std::exp2(10 * t - 10);
    case Ease::InCirc:
      return 1 - std::sqrt(1 - t * t);
    case Ease::InBack:
      return Back(t, side == Side::Both ? 1.70158f * 1.525f : 1.70158f);
    case Ease::InElastic:
      return side == Side::Both ? Elastic(t, 11.125f, 4.5f) : Elastic(t, 10.75f, 3);
    case Ease::InBounce:
      return Bounce(t);
    default:
      return t;
  }
}

// A function for each ease: the compiler leaves in it only what that one needs.
template <int number>
float At(float t) {
  if constexpr (number == int(Ease::Linear)) return t;
  // OutQuad is 5: (5 - 1) % 3 = 1 means Out, and 5 - 1 = 4 is InQuad, the formula to mirror.
  constexpr Side side = Side((number - 1) % 3);
  constexpr Ease in = Ease(number - int(side));
  if constexpr (side == Side::In) return Begin(in, t, side);
  if constexpr (side == Side::Out) return 1 - Begin(in, 1 - t, side);
  // Each half runs through the whole beginning at half size. For InOutQuad at 0.75 this is 1 - 0.5
  // * 0.5 / 2 = 0.875.
  return t < 0.5f ? Begin(in, 2 * t, side) / 2 : 1 - Begin(in, 2 - 2 * t, side) / 2;
}

constexpr auto kFunctions = []<int... number>(std::integer_sequence<int, number...>) {
  return std::array{&At<number>...};
}(std::make_integer_sequence<int, int(Ease::InOutBounce) + 1>());

}  // namespace

// A number outside the enum falls back to Linear; a negative one becomes a huge size_t and fails
// the same test.
EaseFunction GetFunction(Ease ease) { return kFunctions[size_t(ease) < kFunctions.size() ? size_t(ease) : 0]; }

}  // namespace rt
