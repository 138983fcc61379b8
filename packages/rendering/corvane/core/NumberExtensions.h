#pragma once
#include <atomic>
#include <bit>

#include "engine/math/Vector.h"

// Quick approximations, wrapping and bit tricks. Any thread may call them; integers wrap around.
namespace Corvane {

namespace BoolExtension {
inline float ToFloat(bool b) { return b; }
}  // namespace BoolExtension

namespace FloatExtension {
// Is off by up to 4.5 per cent.
inline float FastSqrt(float v) { return std::bit_cast<float>((std::bit_cast<int>(v) >> 1) + 0x1FBD1DF5); }
inline float FastAcosPostive(float x) {
  float a = std::abs(x);
  return std::sqrt(1 - a) * ((0.0468878f * a - 0.203471f) * a + 1.570796f);
}
inline float FastAcos(float x) { return x >= 0 ? FastAcosPostive(x) : 3.1415927f - FastAcosPostive(x); }
inline float FastASin(float x) { return 1.5707964f - FastAcos(x); }
inline float FastATanPositive(float x) {
  float a = x < 1 ? x : 1 / x, p = a * (a * a * (0.0872929f * (a * a) - 0.301895f) + 1);
  return x < 1 ? p : 1.5707964f - p;
}
inline float FastATan(float x) { return x < 0 ? -FastATanPositive(-x) : FastATanPositive(x); }

// Wraps into the range, of which `max` is a part.
inline float Repeat(float value, float min, float max) {
  if (max == min) return min;
  float v = value - min, range = max - min;
  if (v < 0 || v > range) v -= range * std::floor(v * (1 / range));
  return v + min;
}
// Runs from min to max and back again.
inline float Mirror(float value, float min, float max) {
  return (max - min) * (1 - std::abs(std::fmod(std::abs((value - min) / (max - min)), 2.f) - 1)) + min;
}
inline float Remap(float src, float srcFrom, float srcTo, float dstFrom, float dstTo) {
  return srcTo == srcFrom ? dstFrom : (src - srcFrom) / (srcTo - srcFrom) * (dstTo - dstFrom) + dstFrom;
}
// Equal numbers give 1, two zeros too.
inline float Div(float number, float denom) { return number == denom ? 1 : number / denom; }

// These lower and raise a float that jobs share. Not-a-number never enters.
inline void AtomicMin(float* pointer, float value) {
  std::atomic_ref shared(*pointer);
  float stored = shared.load();
  while (!(value > stored) && !std::isnan(value) && !shared.compare_exchange_weak(stored, value)) continue;
}
inline void AtomicMax(float* pointer, float value) {
  std::atomic_ref shared(*pointer);
  float stored = shared.load();
  while (!(value < stored) && !std::isnan(value) && !shared.compare_exchange_weak(stored, value)) continue;
}
}  // namespace FloatExtension

namespace UIntExtension {
inline uint32_t AlignDown(uint32_t value, uint32_t pow2) { return value & -pow2; }
inline uint32_t AlignUp(uint32_t value, uint32_t pow2) { return AlignDown(value + pow2 - 1, pow2); }
// Returns whether `v` is a power of two or zero.
inline bool IsTwoPower(uint32_t v) { return (v & (v - 1)) == 0; }
// These return the nearest power of two above v, not below v, and not above v.
inline uint32_t GNearestTwoPower(uint32_t v) { return v ? std::bit_floor(v) << 1 : 1; }
inline uint32_t GENearestTwoPower(uint32_t v) { return IsTwoPower(v) ? v : GNearestTwoPower(v); }
inline uint32_t MinNearestTwoPower(uint32_t v) { return std::bit_floor(v); }
inline uint32_t Clz(uint32_t x) { return std::countl_zero(x); }
inline uint32_t TwoPower(uint32_t v) { return 31 - Clz(v); }
inline uint32_t MostSignificantBit(uint32_t x) { return std::bit_floor(x); }
inline uint32_t MostSignificantBitIndex(uint32_t x) { return x ? TwoPower(x) : 32; }
inline int AsInt(uint32_t v) { return static_cast<int>(v); }
// Reverses the order of the bytes.
inline uint32_t Inverse(uint32_t x) { return __builtin_bswap32(x); }
// Takes x from the lowest bit of each triple, where Vector3Extension::ToMorton puts z.
inline rt::Vector3 DecodeMorton(uint32_t code) {
  auto gather = [](uint32_t bits) {
    uint32_t value = 0;
    for (int i = 0; i < 10; ++i) value |= (bits >> 3 * i & 1) << i;
    return static_cast<float>(value);
  };
  return {gather(code), gather(code >> 1), gather(code >> 2)};
}
}  // namespace UIntExtension

namespace UShortExtension {
inline uint16_t Inverse(uint16_t x) { return __builtin_bswap16(x); }
}  // namespace UShortExtension

namespace IntExtension {
// Wraps into the range, of which `max` is no part.
inline int Repeat(int value, int min, int max) {
  if (min == max) return max;
  int64_t offset = int64_t{value} - min, range = int64_t{max} - min;
  if (offset >= 0 && offset < range) return value;
  return static_cast<int>(value - range * static_cast<int64_t>(std::floor(float(offset) / float(range))));
}
inline int AlignUp(int value, int pow2) { return UIntExtension::AlignUp(value, pow2); }
inline int AlignDown(int value, int pow2) { return UIntExtension::AlignDown(value, pow2); }
inline bool IsTwoPower(int v) { return UIntExtension::IsTwoPower(v); }
inline int GENearestTwoPower(int v) { return UIntExtension::GENearestTwoPower(v); }
inline int GNearestTwoPower(int v) { return UIntExtension::GNearestTwoPower(v); }
inline int MinNearestTwoPower(int v) { return UIntExtension::MinNearestTwoPower(v); }
inline int TwoPower(int v) { return v > 0 ? static_cast<int>(UIntExtension::TwoPower(v)) : -1; }
inline void Swap(int& a, int& b) { std::swap(a, b); }
inline uint32_t AsUInt(int v) { return v; }
inline float AsFloat(int v) { return std::bit_cast<float>(v); }

inline constexpr int m_Factoricals[] = {1, 1, 2, 6, 24, 120, 720, 5040, 40320, 362880, 3628800, 39916800, 479001600};
inline constexpr int m_DoubleFactoricals[] = {1,      1,       2,        3,        8,         15,       48,
                                              105,    384,     945,      3840,     10395,     46080,    135135,
                                              645120, 2027025, 10321920, 34459425, 185794560, 654729075};
// Both clamp n to what their result has room for.
inline int Factorial(int n) { return m_Factoricals[std::clamp(n, 0, 12)]; }
inline int DoubleFactorial(int n) { return m_DoubleFactoricals[std::clamp(n, 0, 19)]; }
}  // namespace IntExtension

}  // namespace Corvane
