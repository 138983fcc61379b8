/*
 * Mixes integers by multiplying, rotating and shifting, and floats by folding their fractions,
 * into repeatable hash values that depend on the input alone.
 */
#include "rendering/corvane/math/Hashes.h"

namespace Corvane::Math {
namespace {

// Each step can be undone as long as the multipliers are odd, so different 32-bit inputs keep
// different results. 0 stays 0.
template <class T>
T Avalanche(T h, int firstShift, uint32_t first, uint32_t second) {
  h = (h ^ (h >> firstShift)) * first;
  h = (h ^ (h >> 13)) * second;
  return h ^ (h >> 16);
}

uint32_t Fmix(uint32_t h) { return Avalanche(h, 16, 0x85EBCA6B, 0xC2B2AE35); }
uint32_t Mur(uint32_t a, uint32_t h) {
  return std::rotr(h ^ (std::rotr(a * HashUtils::C1, 17) * HashUtils::C2), 19) * 5 + 0xE6546B64;
}

}  // namespace

// Feeds in the four bytes of x from the lowest up, so their order counts.
uint32_t HashUtils::City(uint32_t x) {
  uint32_t b = 0, c = 9;
  for (int shift = 0; shift < 32; shift += 8) {
    b = b * C1 + (x >> shift & 255);
    c ^= b;
  }
  return Fmix(Mur(b, Mur(4, c)));
}

float HashUtils::Hash11(float value) {
  float p = Frac(value);
  p *= p + 33.33f;
  return Frac(p * (p + p));
}

float HashUtils::Hash21(rt::Vector2 value) {
  float a = Frac(0.1031f * value.x), b = Frac(0.1031f * value.y);
  float d = a * (b + 33.33f) + b * (a + 33.33f) + a * (a + 33.33f);
  return Frac(((a + d) + (b + d)) * (a + d));
}

float HashUtils::Hash31(rt::Vector3 value) {
  auto [a, b, c] = Frac(value * 0.1031f);
  float d = a * (c + 31.32f) + b * (b + 31.32f) + c * (a + 31.32f);
  return Frac(((a + d) + (b + d)) * (c + d));
}

SXXHash::operator uint32_t() const { return Avalanche(accumulator, 15, primeB, primeC); }

SXXHash4 SXXHash4::Seed(rt::Vector4 seed) { return Vector4UInt(seed) + SXXHash::primeE; }

// Does per component what SXXHash::Eat(int) does, with the rotation by 17 spelled out as two
// shifts. Both have to change together for their hashes to agree.
SXXHash4 SXXHash4::Eat(rt::Vector4 data) const {
  Vector4UInt sum = accumulator + Vector4UInt(data) * SXXHash::primeC;
  return (sum << 17 | sum >> 15) * SXXHash::primeD;
}

SXXHash4::operator Vector4UInt() const { return Avalanche(accumulator, 15, SXXHash::primeB, SXXHash::primeC); }

}  // namespace Corvane::Math
