#include "engine/math/Random.h"

#include <cstdlib>
#include <random>

namespace rt {

static uint32_t Next() {
  static thread_local std::mt19937 source{std::random_device{}()};
  return static_cast<uint32_t>(source());
}

float Random::GetValue() { return static_cast<float>(Next() >> 8) / 0xFFFFFF; }

float Random::Range(float from, float to) {
  float t = GetValue();
  // Rounding must not lead past an end.
  return std::clamp(from * (1 - t) + to * t, std::min(from, to), std::max(from, to));
}

int Random::Range(int from, int to) {
  // Upside down it is the second end that is left out, too.
  uint64_t distance = static_cast<uint64_t>(std::abs(int64_t{to} - from));
  auto step = static_cast<int64_t>(Next() * distance >> 32);
  return static_cast<int>(from <= to ? from + step : from - step);
}

Vector3 Random::InsideUnitSphere() {
  for (;;) {
    Vector3 point{Range(-1.f, 1.f), Range(-1.f, 1.f), Range(-1.f, 1.f)};
    if (point.SqrMagnitude() <= 1) return point;
  }
}

Vector3 Random::OnUnitSphere() {
  for (;;) {
    Vector3 direction = InsideUnitSphere().Normalized();
    if (direction != Vector3()) return direction;
  }
}

}  // namespace rt
