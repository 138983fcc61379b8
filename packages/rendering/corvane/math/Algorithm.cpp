/*
 * Supplies the mathematics of rendering: sample sequences, solid angles, easing curves, a Fourier
 * transform with its window functions, and small series and kernels. Most functions are pure and
 * work on their arguments alone. Many easing curves are built from their "in" form by Out and
 * InOut. The transform and the windows change the caller's arrays in parallel jobs and wait for
 * them, so the arrays need to live just as long as the call.
 */
#include "rendering/corvane/math/Algorithm.h"

#include "engine/core/Exception.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/math/Hashes.h"

namespace Corvane::Math::Algorithm {
namespace {

constexpr float kTurn = 2 * rt::kPi;

// The other two forms of a curve that eases in.
float Out(Ease::Curve in, float t) { return 1 - in(1 - t); }
// Each half runs the curve at double speed and half height, the second one mirrored. With a
// square, 0.25 gives 0.5 * 0.5 / 2 = 0.125 and 0.75 gives 0.875.
float InOut(Ease::Curve in, float t) { return t < 0.5f ? in(2 * t) / 2 : 1 - in(2 - 2 * t) / 2; }

// The swing of the elastic curves, shifted by a quarter of its period.
float Swing(float t) { return std::sin((t - 0.075f) * kTurn / 0.3f); }

// Adds up waves of 0, 1, 2... periods over the window. A window of one place has only its middle.
float Cosines(int index, int count, std::initializer_list<float> weights) {
  // Dividing by count - 1 puts the first and last place on the same angle, so the window is
  // symmetric; a count of 1 would divide by zero. For Hanning over 5 places, index 1 has a quarter
  // turn and gives 0.5, and index 2 half a turn and gives 1.
  float angle = count == 1 ? rt::kPi : kTurn / (count - 1) * index, sum = 0, periods = 0;
  for (float weight : weights) sum += weight * std::cos(angle * periods++);
  return sum;
}

void Apply(Signals::WindowValue* window, std::span<float> signals) {
  int count = int(signals.size());
  // Each index writes its own element alone, so the jobs need no lock.
  Core::ScheduleParallel([=](int i) { signals[i] *= window(i, count); }, count, {}).Complete();
}

// One stage of the transform. Index k does the butterflies that share its angle, and no other index touches them.
struct FFTJob {
  std::span<rt::Vector2> Signals;
  // The length of the blocks this stage builds. The two partners of a butterfly lie half of it
  // apart.
  size_t Step;
  float Inverse;

  void Execute(int k) const {
    float angle = -kTurn * Inverse * k / Step, cos = std::cos(angle), sin = std::sin(angle);
    for (size_t g = k; g < Signals.size(); g += Step) {
      // The turned value is taken before either partner is written, and the far partner is written
      // first, because it needs the near one's old value.
      rt::Vector2 odd = Signals[g + Step / 2], turned{cos * odd.x - sin * odd.y, sin * odd.x + cos * odd.y};
      Signals[g + Step / 2] = Signals[g] - turned;
      Signals[g] += turned;
    }
  }
};

}  // namespace

// The normal density around 0. A sigma of 0 gives NaN.
float Gaussian(float x, float sigma) {
  return std::exp(-x * x / (2 * sigma * sigma)) / std::sqrt(kTurn * sigma * sigma);
}

// Mirrors the digits of the index behind the point. Index 6 in radix 2 is 110, which becomes
// 0.011, that is 0.25 + 0.125 = 0.375. An index of 0 or less gives 0 whatever the radix; above
// that, a radix of 1 would never bring the index down to 0, hence the check.
float GetHalton(int index, int radix) {
  if (index > 0 && radix < 2) throw rt::ArgumentOutOfRangeException("radix");
  float sum = 0;
  for (float place = 1; index > 0; index /= radix) {
    place /= radix;
    sum += place * (index % radix);
  }
  return sum;
}

// The second coordinate reads the mirrored bits as a fraction: i = 1 gives 0.5, i = 2 gives 0.25.
rt::Vector2 GetHammersley(uint32_t i, uint32_t n) { return {float(i) / float(n), BitReverse(i, 32) * 0x1p-32f}; }
// Mirrors the lowest bits of the number: with 3 bits, 1 becomes 4. The mask keeps the shift below
// 32, so 0 bits act like 32.
uint32_t BitReverse(uint32_t reversedN, int bits) { return __builtin_bitreverse32(reversedN) >> ((32u - bits) & 31); }

rt::Vector3 SphereSample(float u, float v) {
  // An even u gives an even height z, and so points spread evenly by area over the half sphere: u
  // = 0 is the pole and 1 the equator. The clamp keeps the root real.
  float z = rt::Clamp01(1 - u), radius = std::sqrt(1 - z * z);
  return {radius * std::cos(kTurn * v), radius * std::sin(kTurn * v), z};
}

rt::Vector3 CubeCoordinate(rt::Vector3 direction) {
  // Dividing by the longest component projects onto the cube, so the direction may have any length
  // but zero. The faces count +x, -x, +y, -y, +z, -z from 0, and on a tie x goes before y and y
  // before z. (0, -2, 1) lands at (0.5, 0.25) on face 3.
  auto onFace = [](float u, float v, float depth, float positiveFace) {
    float scale = 0.5f / std::abs(depth);
    return rt::Vector3{u * scale + 0.5f, v * scale + 0.5f, depth > 0 ? positiveFace : positiveFace + 1};
  };
  auto [x, y, z] = direction;
  if (std::abs(x) >= std::abs(y) && std::abs(x) >= std::abs(z)) return onFace(x > 0 ? -z : z, -y, x, 0);
  if (std::abs(y) >= std::abs(z)) return onFace(x, y > 0 ? z : -z, y, 2);
  return onFace(z > 0 ? x : -x, -y, z, 4);
}

// The solid angle of the rectangle from the axis to (x, y) on a plane at distance 1. It is signed,
// which the sum over corners below relies on.
float SolidAnglePlanar(float x, float y) { return std::atan2(x * y, std::sqrt(x * x + y * y + 1)); }

float DifferentialSolidAnglePlanar(float u, float v, float delta) {
  float x0 = 2 * u - 1, y0 = 2 * v - 1, x1 = x0 + 2 * delta, y1 = y0 + 2 * delta;
  // Adds and subtracts corner rectangles to leave the patch itself. A whole face, u = v = 0 and
  // delta = 1, gives 4 * pi / 6, a sixth of the sphere.
  return SolidAnglePlanar(x1, y1) - SolidAnglePlanar(x1, y0) - SolidAnglePlanar(x0, y1) + SolidAnglePlanar(x0, y0);
}

float DifferentialSolidAngleCube(float u, float v, float delta) {
  // Takes the patch's area, (2 * delta) squared, over the cubed distance of one point. This is an
  // approximation for small patches, unlike the exact corner sum above.
  float squared = rt::Vector3{2 * u - 1, 2 * v - 1, 1}.SqrMagnitude();
  return 4 * delta * delta / (squared * std::sqrt(squared));
}

float DifferentialSolidAngleSpherical(float theta1, float theta2, float phi1, float phi2) {
  return (std::cos(theta1) - std::cos(theta2)) * (phi2 - phi1);
}
// The cone around d0 whose rim passes through d1. Both must have unit length.
float DifferentialSolidAngleSpherical(rt::Vector3 d0, rt::Vector3 d1) { return kTurn * (1 - Dot(d0, d1)); }

// Packs the falloff into a scale and an offset, so that each evaluation needs one multiplication
// and one addition. The light is 1 - delta at the inner cone and 0 at the outer. The angles are
// full ones, hence the halving, and must differ, or the scale divides by zero.
rt::Vector2 ConeAngleAttenuationParams(float inner_angle_rad, float outer_angle_rad, float delta) {
  float inner = std::cos(inner_angle_rad / 2), scale = 1 / (std::cos(outer_angle_rad / 2) - inner);
  return {scale, delta - inner * scale};
}
float ConeAngleAttenuation(float cos_angle, rt::Vector2 params0) {
  return 1 - rt::Clamp01(params0.y + params0.x * cos_angle);
}

float Ease::Linear(float t) { return t; }
float Ease::QuadraticIn(float t) { return t * t; }
float Ease::QuadraticOut(float t) { return Out(QuadraticIn, t); }
float Ease::QuadraticInOut(float t) { return InOut(QuadraticIn, t); }
float Ease::CubicIn(float t) { return t * t * t; }
float Ease::CubicOut(float t) { return Out(CubicIn, t); }
float Ease::CubicInOut(float t) { return InOut(CubicIn, t); }
float Ease::ElasticIn(float t) { return t == 0 || t == 1 ? t : -0.1f * std::exp2(10 * (t - 1)) * Swing(t - 1); }
float Ease::ElasticOut(float t) { return t == 0 || t == 1 ? t : 0.1f * std::exp2(-10 * t) * Swing(t) + 1; }
float Ease::ElasticInOut(float t) {
  if (t == 0 || t == 1) return t;
  float a = 2 * t - 1, swing = 0.05f * std::exp2(-10 * std::abs(a)) * Swing(a);
  return t < 0.5f ? -swing : swing + 1;
}
float Ease::BounceIn(float t) { return Out(BounceOut, t); }
float Ease::BounceOut(float t) {
  // Arcs of one parabola, which meet at height 1: at t = 4 / 11 the first has 7.5625 * 0.1322 = 1,
  // and the second has 0.25 + 0.75 there.
  auto arc = [t](float middle, float lowest) { return 7.5625f * (t - middle) * (t - middle) + lowest; };
  if (t < 0.36363637f) return arc(0, 0);
  if (t < 0.72727275f) return arc(0.54545456f, 0.75f);
  return t < 0.90909094f ? arc(0.8181818f, 0.9375f) : arc(0.95454544f, 0.984375f);
}
float Ease::BounceInOut(float t) { return InOut(BounceIn, t); }
float Ease::SineIn(float t) { return 1 - std::cos(t * rt::kPi / 2); }
float Ease::SineOut(float t) { return std::sin(t * rt::kPi / 2); }
float Ease::SineInOut(float t) { return 0.5f - std::cos(t * rt::kPi) / 2; }
// The power alone would start at 2 ^ -10 instead of 0, and Out and InOut would miss their ends by
// it.
float Ease::Exponentialn(float t) { return t == 0 ? 0 : std::exp2(10 * (t - 1)); }
float Ease::ExponentialOut(float t) { return Out(Exponentialn, t); }
float Ease::ExponentialInOut(float t) { return InOut(Exponentialn, t); }
float Ease::CircularIn(float t) { return 1 - std::sqrt(1 - t * t); }
float Ease::CircularOut(float t) { return Out(CircularIn, t); }
float Ease::CircularInOut(float t) { return InOut(CircularIn, t); }
// Falls below 0 until t is about 0.63, so callers must bear values outside 0 to 1.
float Ease::BackIn(float t) { return t * t * (2.70158f * t - 1.70158f); }
float Ease::BackOut(float t) { return Out(BackIn, t); }
float Ease::BackInOut(float t) {
  return InOut([](float b) { return b * b * (3.5949094f * b - 2.5949094f); }, t);
}

// Needs a power of two of at least 2. Neither direction divides by the count, so going there and
// back gives the input times the count.
void Signals::FFT(std::span<const rt::Vector2> inputSignals, std::span<rt::Vector2> outputSignals, bool inverse) {
  size_t count = inputSignals.size();
  if (count < 2 || !std::has_single_bit(count))
    throw rt::InvalidOperationException("Input signals count is not valid.");
  if (outputSignals.size() != count)
    throw rt::ArgumentOutOfRangeException("outputSignals", "Output signals count must equal to input signals count.");
  // Copying first and swapping then lets input and output be the same array.
  std::memmove(outputSignals.data(), inputSignals.data(), inputSignals.size_bytes());
  int bits = std::countr_zero(count);
  for (uint32_t n = 0; n < count; ++n) {
    // The stages expect their input in bit-reversed order. Swapping only where n is the smaller
    // index does each pair once; a second swap would undo it. With 8 signals, 1 trades with 4 and
    // 3 with 6.
    if (uint32_t other = BitReverse(n, bits); n < other) std::swap(outputSignals[n], outputSignals[other]);
  }
  // A stage reads what the one before has written, so each is completed before the next begins.
  // For 8 signals the steps are 2, 4 and 8, with 1, 2 and 4 jobs.
  for (size_t step = 2; step <= count; step *= 2)
    Core::ScheduleParallel(FFTJob{outputSignals, step, inverse ? 1.f : -1.f}, int(step / 2), {}).Complete();
}

// The ends stay above 0: four places give 0.25, 0.75, 0.75, 0.25.
float Signals::Triangle(int index, int count) { return 1 - std::abs((2.f * index - count + 1) / count); }
float Signals::Hamming(int index, int count) { return Cosines(index, count, {0.54f, -0.46f}); }
float Signals::Hanning(int index, int count) { return Cosines(index, count, {0.5f, -0.5f}); }
float Signals::Blackman(int index, int count) { return Cosines(index, count, {0.42f, -0.5f, 0.08f}); }
float Signals::BlackmanHarris(int index, int count) {
  return Cosines(index, count, {0.35875f, -0.48829f, 0.14128f, -0.01168f});
}
void Signals::Triangle(std::span<float> signals) { Apply(Triangle, signals); }
void Signals::Hamming(std::span<float> signals) { Apply(Hamming, signals); }
void Signals::Hanning(std::span<float> signals) { Apply(Hanning, signals); }
void Signals::Blackman(std::span<float> signals) { Apply(Blackman, signals); }
void Signals::BlackmanHarris(std::span<float> signals) { Apply(BlackmanHarris, signals); }

// Sums the terms 0 to n, which are n + 1 terms: n = 2 with a1 = 1 and delta = 1 gives 1 + 2 + 3 =
// 6.
float Progression::ComputeArithmeticSum(int n, float a1, float delta) {
  return (n + 1.f) * a1 + (n + 1.f) * n * delta / 2;
}

// Finds the term in which a running sum falls, by solving the quadratic for the number of whole
// terms. For 1, 2, 3... a sum of 5 gives index 2, and exactly 6 gives 3. Equal terms need the
// plain division, since delta is a divisor below.
int Progression::ComputeArithmeticIndex(float sn, float a1, float delta) {
  if (delta == 0) return rt::ToInt(std::floor(sn / a1));
  float a = a1 / delta - 0.5f;
  return rt::ToInt(std::floor(std::sqrt(2 * sn / delta + a * a) - a));
}

float Noise::InterleavedGradientNoise(rt::Vector2 seed, int index) {
  rt::Vector2 place = seed + rt::Vector2{2.083f, 4.867f} * float(index);
  return HashUtils::Frac(52.982918f * HashUtils::Frac(Dot(place, {0.06711056f, 0.00583715f})));
}

bool Samples::Gaussian(rt::Vector2* samples, int sample_count, float sigma) {
  // An odd count has a middle sample; 5 gives the offsets -2 to 2. An even one is refused and
  // leaves the samples untouched.
  if (sample_count % 2 == 0) return false;
  float sum = 0;
  for (int i = 0; i < sample_count; ++i) {
    float offset = i - sample_count / 2;
    samples[i] = {offset, Algorithm::Gaussian(offset, sigma)};
    sum += samples[i].y;
  }
  // Densities at whole offsets do not quite add up to 1, so they are scaled to keep a filtered
  // picture's brightness.
  for (int i = 0; i < sample_count; ++i) samples[i].y /= sum;
  return true;
}

}  // namespace Corvane::Math::Algorithm
