#pragma once
#include "engine/physics/Collision2D.h"
#include "engine/physics/LayerPairs.h"

namespace rt {

// The 2D physics of all loaded scenes, stepped by the main loop after the 3D one.
class Physics2D {
 public:
  static Vector2 GetGravity();
  static void SetGravity(Vector2 gravity);  // ArgumentOutOfRangeException beyond the PhysicsLimits
  static LayerPairs& GetLayerPairs();
};

}  // namespace rt
