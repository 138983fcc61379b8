#include "games-2d/shapes/GridShape.h"

#include "engine/core/Exception.h"

namespace Kestrum::Modules {
namespace {

constexpr int kMostPoints = 1 << 20;

void Check(int across, int up) {
  if (across < 2 || up < 2) throw rt::ArgumentOutOfRangeException("a grid needs two points each way");
  if (int64_t{across} * up > kMostPoints) throw rt::ArgumentOutOfRangeException("a grid of that many points");
}

template <class F>
void ForEachPoint(int across, int up, F add) {
  for (int i = 0; i < up; ++i)
    for (int j = 0; j < across; ++j) add(rt::Vector2{j / (across - 1.f), i / (up - 1.f)});
}

}  // namespace

std::vector<rt::Vector3> GridShape::GetPoints(int across, int up, rt::Vector2 size, rt::Vector2 anchor) {
  Check(across, up);
  std::vector<rt::Vector3> points;
  points.reserve(size_t(across) * up);
  ForEachPoint(across, up, [&](rt::Vector2 uv) {
    points.push_back({uv.x * size.x - anchor.x * size.x, uv.y * size.y - anchor.y * size.y, 0});
  });
  return points;
}

GridShape::GridShape(int across, int up, rt::Vector2 size, rt::Vector2 anchor)
    : vertices(GetPoints(across, up, size, anchor)) {
  uvs.reserve(vertices.size());
  ForEachPoint(across, up, [&](rt::Vector2 uv) { uvs.push_back(uv); });
  triangles.reserve(size_t(across - 1) * (up - 1) * 6);
  for (int i = 0; i < up - 1; ++i) {
    for (int j = 0; j < across - 1; ++j) {
      const int a = i * across + j, b = a + across;
      triangles.insert(triangles.end(), {a, b, a + 1, a + 1, b, b + 1});
    }
  }
}

}  // namespace Kestrum::Modules
