#include "rendering/corvane/mesh/internal/Dents.h"

#include <set>

#include "rendering/corvane/mesh/internal/Predicates.h"

namespace Corvane::Shape {
namespace {

// A triangle lies to the right of each of its three edges.
using Edge = std::pair<int, int>;

// Grows a mesh outwards: an edge with nothing to its right is joined to the point that sees it at the widest angle.
class Front {
 public:
  Front(std::span<const rt::Vector2> points, std::vector<int>& indices) : _points(points), _indices(indices) {
    for (size_t i = 0; i < indices.size(); ++i) _edges.emplace(indices[i], indices[i - i % 3 + (i + 1) % 3]);
    for (auto [a, b] : _edges) _open.emplace_back(b, a);
    if (int nearest = FindNearestToFirst(); _edges.empty()) _open = {{0, nearest}, {nearest, 0}};
  }

  void Advance(float minimumHeight) {
    while (!_open.empty()) {
      auto [a, b] = _open.back();
      _open.pop_back();
      int c = _edges.contains({a, b}) ? -1 : FindApex(a, b);
      if (c < 0 || IsSliver(a, b, c, minimumHeight)) continue;
      _indices.insert(_indices.end(), {a, b, c});
      _edges.insert({{a, b}, {b, c}, {c, a}});
      _open.insert(_open.end(), {{c, b}, {a, c}});
    }
  }

 private:
  // The way from a point to its nearest neighbour is an edge of every such triangulation.
  int FindNearestToFirst() const {
    auto others = _points.subspan(1);
    return std::ranges::min_element(others, {}, [&](rt::Vector2 p) { return Distance(p, _points[0]); }) -
           others.begin() + 1;
  }

  double Turn(int a, int b, int c) const { return ClockwiseTurn(_points[a], _points[b], _points[c]); }
  // Returns the cotangent of a clockwise triangle's angle at c, which falls as the angle widens.
  double Narrowness(int a, int b, int c) const {
    double x = _points[c].x, y = _points[c].y;
    return ((_points[a].x - x) * (_points[b].x - x) + (_points[a].y - y) * (_points[b].y - y)) / Turn(a, b, c);
  }

  bool IsBlocked(int a, int b) const {
    return _edges.contains({a, b}) || std::ranges::any_of(_edges, [&](Edge e) {
             return Turn(a, b, e.first) * Turn(a, b, e.second) < 0 &&
                    Turn(e.first, e.second, a) * Turn(e.first, e.second, b) < 0;
           });
  }

  // Points on one circle see the edge alike; the one is taken that fits the triangles which are there.
  int FindApex(int a, int b) const {
    int best = -1;
    for (int c = 0; c < std::ssize(_points); ++c) {
      if (!(Turn(a, b, c) > 0) || (best >= 0 && Narrowness(a, b, c) >= Narrowness(a, b, best))) continue;
      if (!IsBlocked(b, c) && !IsBlocked(c, a)) best = c;
    }
    return best;
  }

  bool IsSliver(int a, int b, int c, float minimumHeight) const {
    auto isFlatAtLast = [&](int p, int q, int r) {
      return Narrowness(p, q, r) < -10 && Turn(p, q, r) < minimumHeight * Distance(_points[p], _points[q]);
    };
    return isFlatAtLast(a, b, c) || isFlatAtLast(b, c, a) || isFlatAtLast(c, a, b);
  }

  std::span<const rt::Vector2> _points;
  std::vector<int>& _indices;
  std::set<Edge> _edges;
  std::vector<Edge> _open;
};

}  // namespace

void FillDents(std::span<const rt::Vector2> points, std::vector<int>& indices, float minimumHeight) {
  if (points.size() >= 3) Front(points, indices).Advance(minimumHeight);
}

}  // namespace Corvane::Shape
