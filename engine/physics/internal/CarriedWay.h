#pragma once
#include "engine/math/Vector.h"

namespace rt {

// How the scene moves the object of a body. It does so in frames, while the simulation goes in steps of another length.
class CarriedWay {
 public:
  static constexpr float kJump = 2;  // Who goes farther in a frame has not been moved, but put elsewhere.

  // Call these before and after each step, with the place of the object.
  void Follow(Vector3 place, float seconds);
  void Leave(Vector3 place) { _left = place; }

  // Whoever carries a body puts it somewhere in each frame, while the simulation has it fall faster and faster. So it
  // is, along each axis, no faster than it really went since the frame before. One that jumps keeps its speed.
  Vector3 Slow(Vector3 velocity) const;
  // Returns the velocity with which the scene moves the object in this frame, or zero when it jumps.
  Vector3 GetPace() const { return _pace; }

 private:
  int64_t _frame = -1;
  double _time = 0;
  Vector3 _start, _left{NAN, NAN, NAN};  // where it was before and after the steps of the last frame
  float _passed = 0;                     // in these steps
  Vector3 _pace, _most;
};

}  // namespace rt
