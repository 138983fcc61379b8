#include "engine/physics/internal/CarriedWay.h"

#include <algorithm>

#include "engine/tasks/Time.h"

namespace rt {

Vector3 CarriedWay::Slow(Vector3 velocity, Vector3 place, float seconds) {
  if (const int64_t frame = Time::GetFrameCount(); frame != _frame) {
    constexpr float kRounding = 0.01f;  // it would slow who only keeps his depth, bit by bit
    const Vector3 way = place - _start;
    for (float Vector3::*axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
      const float most = std::abs(way.*axis) / _passed + kRounding;
      if (place != _left) velocity.*axis = std::clamp(velocity.*axis, -most, most);
    }
    _frame = frame;
    _start = place;
    _passed = 0;
  }
  _passed += seconds;
  return velocity;
}

}  // namespace rt
