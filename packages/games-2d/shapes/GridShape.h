#pragma once
#include <vector>

#include "engine/math/Vector.h"

namespace Kestrum::Modules {

// A flat rectangle of points with two triangles in each cell, as pictures are put on that bend. Points run along x
// first, from the lower left.
struct GridShape {
  // The anchor is the share of the size at which the origin lies. ArgumentOutOfRangeException for fewer than two points
  // in a direction, or for more than a picture could need.
  GridShape(int across, int up, rt::Vector2 size, rt::Vector2 anchor);
  static std::vector<rt::Vector3> GetPoints(int across, int up, rt::Vector2 size, rt::Vector2 anchor);

  std::vector<rt::Vector3> vertices;
  std::vector<rt::Vector2> uvs;
  std::vector<int> triangles;
};

}  // namespace Kestrum::Modules
