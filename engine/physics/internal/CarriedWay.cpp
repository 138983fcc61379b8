/*
 * Measures how the scene moves an object between frames and caps a velocity by it. The first
 * Follow in a frame compares places and sets the cap; further steps in that frame have none, as
 * _most goes back to infinity.
 */
#include "engine/physics/internal/CarriedWay.h"

#include <algorithm>
#include <limits>

#include "engine/tasks/Time.h"

namespace rt {

void CarriedWay::Follow(Vector3 place, float seconds) {
  constexpr float kRounding = 0.01f;  // Without it, who only keeps his depth would lose speed bit by bit.
  _most = Vector3::One() * std::numeric_limits<float>::infinity();
  if (const int64_t frame = Time::GetFrameCount(); frame != _frame) {
    const double now = Time::GetUnscaledTime();
    const float between = float(now - _time) * Time::GetTimeScale();
    const Vector3 way = place - _left, whole = place - _start;
    _pace = between > 0 && way.Magnitude() < kJump ? way / between : Vector3();
    // Moved 0.1 along x over steps of 0.04 seconds, it may go 0.1 / 0.04 + 0.01 = 2.51 there.
    if (place != _left)
      _most = Vector3{std::abs(whole.x), std::abs(whole.y), std::abs(whole.z)} / _passed + Vector3::One() * kRounding;
    _frame = frame;
    _time = now;
    _start = place;
    _passed = 0;
  }
  _passed += seconds;
}

Vector3 CarriedWay::Slow(Vector3 v) const {
  return {std::clamp(v.x, -_most.x, _most.x), std::clamp(v.y, -_most.y, _most.y), std::clamp(v.z, -_most.z, _most.z)};
}

}  // namespace rt
