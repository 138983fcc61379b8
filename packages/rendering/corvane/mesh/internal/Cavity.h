#pragma once
#include <algorithm>
#include <vector>

namespace Corvane::Shape {

// Returns the directed edges that belong to only one of the triangles, in the triangles' order. Each triangle is named
// by the position of its first index.
inline std::vector<std::pair<int, int>> FindCavityBorder(const std::vector<int>& indices,
                                                         const std::vector<int>& triangles) {
  std::vector<std::pair<int, int>> edges, border;
  for (int first : triangles) {
    for (int k = 0; k < 3; ++k) edges.emplace_back(indices[first + k], indices[first + (k + 1) % 3]);
  }
  for (auto [a, b] : edges) {
    if (std::ranges::count(edges, std::pair(a, b)) + std::ranges::count(edges, std::pair(b, a)) == 1)
      border.emplace_back(a, b);
  }
  return border;
}

}  // namespace Corvane::Shape
