#pragma once
#include "engine/math/Vector.h"

namespace rt {

// Chance for games: another one with every start of the app. Every thread has its own source.
class Random {
 public:
  // From 0 to 1, both possible.
  static float GetValue();
  // Both ends are possible, in either order.
  static float Range(float from, float to);
  // Returns a number from `from` towards `to`. The result is never `to`, unless both ends are the same.
  static int Range(int from, int to);
  // Anywhere within a distance of 1, and exactly there.
  static Vector3 InsideUnitSphere();
  static Vector3 OnUnitSphere();
};

}  // namespace rt
