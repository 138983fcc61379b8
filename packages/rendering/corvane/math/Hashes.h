#pragma once
#include <bit>

#include "rendering/corvane/math/Vector4Int.h"

// Quick hashes for procedural variation.
namespace Corvane::Math {

namespace HashUtils {

constexpr uint32_t C1 = 0xCC9E2D51, C2 = 0x1B873593;
uint32_t City(uint32_t x);

inline float Frac(float x) { return x - std::floor(x); }
inline rt::Vector3 Frac(rt::Vector3 v) { return {Frac(v.x), Frac(v.y), Frac(v.z)}; }

// These map a place to a value from 0 to below 1. Hash11 sees only the fraction, so whole numbers give 0.
float Hash11(float value);
float Hash21(rt::Vector2 value);
float Hash31(rt::Vector3 value);

}  // namespace HashUtils

// Four hashes at once. Floats count as the whole numbers that they are cut to.
class SXXHash4 {
 public:
  SXXHash4(Vector4UInt accumulator) : accumulator(accumulator) {}
  static SXXHash4 Seed(rt::Vector4 seed);
  [[nodiscard]] SXXHash4 Eat(rt::Vector4 data) const;
  operator Vector4UInt() const;

 private:
  Vector4UInt accumulator;
};

//   uint32_t hash = SXXHash::Seed(seed).Eat(x).Eat(y);
class SXXHash {
 public:
  static constexpr uint32_t primeA = 0x9E3779B1, primeB = 0x85EBCA77, primeC = 0xC2B2AE3D, primeD = 0x27D4EB2F,
                            primeE = 0x165667B1;

  SXXHash(uint32_t accumulator) : accumulator(accumulator) {}
  static SXXHash Seed(int seed) { return seed + primeE; }
  [[nodiscard]] SXXHash Eat(int data) const { return std::rotl(accumulator + data * primeC, 17) * primeD; }
  [[nodiscard]] SXXHash Eat(uint8_t data) const { return std::rotl(accumulator + data * primeE, 11) * primeA; }
  operator uint32_t() const;
  operator SXXHash4() const { return Vector4UInt(accumulator); }

 private:
  uint32_t accumulator;
};

}  // namespace Corvane::Math
