#pragma once
#include <bit>

#include "engine/math/Vector.h"

namespace rt {

// Chance that repeats: a plain value of 32 bits, for jobs. Seed 0 gives nothing but zeros.
class SeededRandom {
 public:
  SeededRandom() = default;
  explicit SeededRandom(uint32_t seed) : _state(seed) { NextUInt(); }
  // Neighbouring indices give unrelated sequences.
  static SeededRandom FromIndex(uint32_t index) {
    uint32_t hash = index + 62;
    hash = ((hash ^ 61) ^ (hash >> 16)) * 9;
    hash = (hash ^ (hash >> 4)) * 0x27D4EB2D;
    return SeededRandom(hash ^ (hash >> 15));
  }

  uint32_t NextUInt() {
    uint32_t drawn = _state;
    _state ^= _state << 13;
    _state ^= _state >> 17;
    _state ^= _state << 5;
    return drawn;
  }
  // From 0 to below 1.
  float NextFloat() { return std::bit_cast<float>(NextUInt() >> 9 | 0x3F800000) - 1; }
  Vector3 NextVector3() { return {NextFloat(), NextFloat(), NextFloat()}; }

 private:
  uint32_t _state = 0;
};

}  // namespace rt
