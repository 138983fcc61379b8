#pragma once
#include "engine/math/Vector.h"

namespace rt {

// Tells whether the closed line through the corners, a list or a view of one, runs round the point.
template <class Corners>
bool Surrounds(const Corners& corners, Vector2 point) {
  bool isInside = false;
  for (size_t i = 0; i < corners.size(); ++i) {
    const Vector2 a = corners[i], b = corners[(i + 1) % corners.size()];
    isInside ^= (a.y > point.y) != (b.y > point.y) && point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y);
  }
  return isInside;
}

}  // namespace rt
