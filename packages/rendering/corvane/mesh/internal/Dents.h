#pragma once
#include <span>
#include <vector>

#include "engine/math/Vector.h"

namespace Corvane::Shape {

// Adds to clockwise triangles with empty circumcircles the ones that are missing up to the convex hull of the points.
// Flat slivers that are lower than `minimumHeight` stay out.
void FillDents(std::span<const rt::Vector2> points, std::vector<int>& indices, float minimumHeight);

}  // namespace Corvane::Shape
