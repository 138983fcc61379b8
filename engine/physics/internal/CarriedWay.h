#pragma once
#include "engine/math/Vector.h"

namespace rt {

// Whoever carries a body puts it somewhere in each frame, while the simulation has it fall faster and faster. So a body
// that its scene has moved is, along each axis, no faster than it really went since the frame before. One that jumps
// keeps its speed.
class CarriedWay {
 public:
  // Returns the velocity for the next step. The place is that of the body's object.
  Vector3 Slow(Vector3 velocity, Vector3 place, float seconds);
  // The simulation has put the object there.
  void Leave(Vector3 place) { _left = place; }

 private:
  int64_t _frame = -1;
  Vector3 _start, _left;  // where it was before and after the steps of the last frame
  float _passed = 0;      // in these steps
};

}  // namespace rt
