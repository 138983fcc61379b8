#pragma once
#include <vector>

#include "engine/math/Vector.h"

namespace rt {

// Returns clockwise triangles, three corners each, that cover what lies inside an odd number of the closed paths. Paths
// may cross; one with a point that is no number, or beyond the PhysicsLimits, is left out.
std::vector<Vector2> Triangulate(const std::vector<std::vector<Vector2>>& paths);

}  // namespace rt
