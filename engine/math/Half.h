#pragma once
#include <bit>
#include <cstdint>

// Floats of 16 bits, as vertex data and textures hold them.
namespace rt {

inline float HalfToFloat(uint16_t half) {
  uint32_t sign = uint32_t{half & 0x8000u} << 16, rest = uint32_t{half & 0x7FFFu} << 13;
  if (rest >= 0x0F800000) return std::bit_cast<float>(sign | rest | 0x7F800000);
  return std::bit_cast<float>(sign | rest) * 0x1p112f;
}

// Rounds to the nearest, halves to the even one. What is too large becomes infinite.
inline uint16_t FloatToHalf(float value) {
  uint32_t bits = std::bit_cast<uint32_t>(value), sign = bits >> 16 & 0x8000, rest = bits & 0x7FFFFFFF;
  if (rest >= 0x47800000) return sign | (rest > 0x7F800000 ? 0x7E00 : 0x7C00);
  // Adding a half leaves just the steps of 2^-24 in the low bits.
  if (rest < 0x38800000) return sign | (std::bit_cast<uint32_t>(std::bit_cast<float>(rest) + 0.5f) - 0x3F000000);
  return sign | (rest - 0x38000000 + 0xFFF + (rest >> 13 & 1)) >> 13;
}

}  // namespace rt
