#pragma once
#include "engine/scene/content/DataAsset.h"

namespace rt {

// What the surface of 2D colliders is like. Where two meet, the geometric mean of their frictions and the larger
// bounciness count. A collider without a material has these defaults.
class PhysicsMaterial2D : public DataAsset {
  RT_OBJECT(PhysicsMaterial2D)
  static constexpr float kDefaultFriction = 0.2f;
  float friction = kDefaultFriction;
  float bounciness = 0;  // the share of its speed that a body keeps when it bounces, from 0 to 1
};

}  // namespace rt
