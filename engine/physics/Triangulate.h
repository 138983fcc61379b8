#pragma once
#include <vector>

#include "engine/math/Vector.h"

// Works on closed paths, which may cross. One with a point that is no number, or beyond the PhysicsLimits, is left out.
namespace rt {

using Ring = std::vector<Vector2>;

// Returns clockwise triangles, three corners each, that cover what lies inside an odd number of the paths.
std::vector<Vector2> Triangulate(const std::vector<Ring>& paths);

// What counts as inside, by how often the paths run round it: counter-clockwise adds one, clockwise takes one away.
enum class Inside { OddTimes, NotZero, Positive };
// Returns the borders of all that is inside: outlines counter-clockwise, holes clockwise. They never cross.
std::vector<Ring> Trace(const std::vector<Ring>& paths, Inside rule);

}  // namespace rt
