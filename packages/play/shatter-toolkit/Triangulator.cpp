#include "play/shatter-toolkit/Triangulator.h"

#include <algorithm>
#include <map>
#include <ranges>

#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "engine/math/Polygon.h"

namespace Kestrum::Nimbo::ShatterToolkit {

using rt::Vector2;
using rt::Vector3;

bool ShatterTools::IsPointInsideTriangle(Vector3 point, Vector3 t0, Vector3 t1, Vector3 t2, Vector3 triangleNormal) {
  auto isWithin = [&](Vector3 a, Vector3 b) { return Dot(triangleNormal, Cross(a - point, b - point)) >= 0; };
  return isWithin(t0, t1) && isWithin(t1, t2) && isWithin(t2, t0) && Cross(t1 - t0, t2 - t0).SqrMagnitude() >= 1e-10f;
}

namespace {

// Returns twice the triangle's area, which is negative when it runs the way that holes do.
float Turn(Vector2 a, Vector2 b, Vector2 c) { return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x); }

// One run of the triangulator.
class Clipping {
 public:
  Clipping(const std::vector<Vector3>& points, std::vector<int32_t> edges, Vector3 normal) : edges(std::move(edges)) {
    normal = normal.Normalized();
    const Vector3 u = Cross(normal, std::abs(normal.y) < 0.7f ? Vector3::Up() : Vector3::Right()).Normalized(),
                  v = Cross(normal, u);
    for (const Vector3 point : points) {
      _points.push_back({Dot(point, u), Dot(point, v)});
      _rounding = std::max(_rounding, kRounding * point.Magnitude());
    }
    FindLoops();
    for (Loop& loop : _loops) ClipSpikes(loop);
    FindHoles();
    for (Loop& loop : _loops) ClipEars(loop);
    for (Loop& loop : _loops)
      while (loop.size() > 2) CutEar(loop, 1);
    RemoveBridges();
  }

  std::vector<int32_t> edges, triangles, triangleEdges;

 private:
  using Loop = std::vector<int32_t>;  // edges; one that has been used up is empty

  // These give the point at which an edge of the loop begins.
  int32_t IndexAt(const Loop& loop, size_t place) const { return edges[loop[place % loop.size()]]; }
  Vector2 At(const Loop& loop, size_t place) const { return _points[IndexAt(loop, place)]; }
  int32_t AddEdge(int32_t from, int32_t to) {
    edges.insert(edges.end(), {from, to});
    return int32_t(edges.size() - 2);
  }

  void FindLoops() {
    Loop loop;
    for (int32_t edge = 0; size_t(edge) + 1 < edges.size(); edge += 2) {
      if (!loop.empty() && edges[edge] != edges[edge - 1]) rt::LogError("The edges do not form an edge loop!");
      loop.push_back(edge);
      if (edges[edge + 1] == edges[loop[0]]) _loops.push_back(std::exchange(loop, {}));
    }
  }

  // The triangle of three points that follow each other in a loop.
  struct Ear {
    Vector2 a, b, c;
  };
  Ear GetEar(const Loop& loop, size_t first) const {
    return {At(loop, first), At(loop, first + 1), At(loop, first + 2)};
  }

  bool IsFlat(const Ear& ear) const {
    const float longest = std::max({Distance(ear.a, ear.b), Distance(ear.b, ear.c), Distance(ear.c, ear.a)});
    return std::abs(Turn(ear.a, ear.b, ear.c)) <= _rounding * longest;
  }

  // A point on the closing edge is inside. One at a corner is not: a bridge brings its points into the loop twice.
  bool IsInEar(const Ear& ear, Vector2 point) const {
    if (Turn(ear.a, ear.b, point) < 0 || Turn(ear.b, ear.c, point) < 0) return false;
    return Turn(ear.c, ear.a, point) >= -_rounding * Distance(ear.c, ear.a) &&
           std::min({Distance(point, ear.a), Distance(point, ear.b), Distance(point, ear.c)}) > _rounding;
  }

  bool IsFree(const Loop& loop, const Ear& ear) const {
    return Turn(ear.a, ear.b, ear.c) > 0 &&
           std::ranges::none_of(loop, [&](int32_t edge) { return IsInEar(ear, _points[edges[edge]]); });
  }

  float GetArea(const Loop& loop) const {
    float area = 0;
    for (size_t place = 1; place + 1 < loop.size(); ++place)
      area += Turn(At(loop, 0), At(loop, place), At(loop, place + 1)) / 2;
    return area;
  }
  bool IsHole(const Loop& loop) const { return GetArea(loop) < 0; }

  // Returns how many points of the loop lie within the other one.
  std::ptrdiff_t CountWithin(const Loop& loop, const Loop& other) const {
    const auto corners = std::views::transform(other, [&](int32_t edge) { return _points[edges[edge]]; });
    return std::ranges::count_if(loop, [&](int32_t edge) { return rt::Surrounds(corners, _points[edges[edge]]); });
  }

  // The parts of a mesh may overlap, or lie in each other. A hole belongs to the smallest outline that is all around
  // it, or to the next one when the smallest has a hole there already: a hoop runs through the wall of its barrel.
  void FindHoles() {
    for (Loop& hole : _loops) {
      if (!IsHole(hole)) continue;
      auto getFit = [&](const Loop& loop) {
        const auto within = IsHole(loop) ? 0 : CountWithin(hole, loop);
        const bool isTaken = std::ranges::any_of(_holes[&loop], [&](const Loop* other) {
          return CountWithin(hole, *other) + CountWithin(*other, hole) > 0;
        });
        return std::tuple(within > 0 && !isTaken, within, -GetArea(loop));
      };
      _holes[&*std::ranges::max_element(_loops, {}, getFit)].push_back(&hole);
    }
  }

  // Goes round and round the loop, until `clip` has changed nothing for a whole round.
  template <class Clip>
  void GoRound(Loop& loop, Clip clip) {
    for (size_t place = 0, misses = 0; loop.size() > 2 && misses < loop.size(); place %= loop.size()) {
      misses = clip(place) ? 0 : misses + 1;
      if (misses > 0) ++place;
    }
  }

  // A plane through vertices leaves edges without a length and spikes without a width, beside which no corner can be
  // told convex or concave.
  void ClipSpikes(Loop& loop) {
    GoRound(loop, [&](size_t place) {
      const Ear ear = GetEar(loop, place);
      const bool isSpike =
          Distance(ear.a, ear.b) <= _rounding || (IsFlat(ear) && Dot(ear.b - ear.a, ear.c - ear.b) <= 0);
      if (isSpike) CutEar(loop, place);
      return isSpike;
    });
  }

  void ClipEars(Loop& loop) {
    if (IsHole(loop)) return;  // its outside has ears too, when it is not convex
    GoRound(loop, [&](size_t place) {
      const Ear ear = GetEar(loop, place);
      const bool isFlat = IsFlat(ear);
      if (!isFlat && !IsFree(loop, ear)) return false;
      if (isFlat || !MergeHole(loop, place)) CutEar(loop, place);
      return true;
    });
  }

  void CutEar(Loop& loop, size_t first) {
    const size_t second = (first + 1) % loop.size();
    const int32_t closing = AddEdge(IndexAt(loop, first), IndexAt(loop, first + 2));
    triangles.insert(triangles.end(), {IndexAt(loop, first), IndexAt(loop, second), IndexAt(loop, first + 2)});
    triangleEdges.insert(triangleEdges.end(), {loop[first], loop[second], closing});
    loop[second] = closing;
    loop.erase(loop.begin() + first);
  }

  // Joins a hole that reaches into the ear. The nearest point at the smallest angle from the ear's first edge has
  // nothing between it and the ear's first point.
  bool MergeHole(Loop& loop, size_t first) {
    const Ear ear = GetEar(loop, first);
    Loop* hole = nullptr;
    size_t anchor = 0;
    Vector2 best;
    for (Loop* other : _holes[&loop])
      for (size_t place = 0; place < other->size(); ++place) {
        const Vector2 point = At(*other, place);
        if (!IsInEar(ear, point)) continue;
        const bool isBetter = IsFlat({ear.a, point, best}) ? Distance(ear.a, point) < Distance(ear.a, best)
                                                           : Turn(ear.a, point, best) > 0;
        if (!hole || isBetter) std::tie(hole, anchor, best) = std::tuple(other, place, point);
      }
    if (!hole) return false;
    Loop joined = std::exchange(*hole, {});
    std::ranges::rotate(joined, joined.begin() + anchor);
    const int32_t from = IndexAt(loop, first), to = IndexAt(joined, 0);
    joined.insert(joined.begin(), _bridges.emplace_back(AddEdge(from, to)));
    joined.push_back(_bridges.emplace_back(AddEdge(to, from)));
    loop.insert(loop.begin() + first, joined.begin(), joined.end());
    return true;
  }

  void RemoveBridges() {
    for (int32_t& edge : triangleEdges) {
      const auto next = std::ranges::lower_bound(_bridges, edge);
      edge = next != _bridges.end() && *next == edge ? -1 : edge - 2 * int32_t(next - _bridges.begin());
    }
    for (size_t i = _bridges.size(); i-- > 0;)
      edges.erase(edges.begin() + _bridges[i], edges.begin() + _bridges[i] + 2);
  }

  std::vector<Vector2> _points;  // in the plane
  float _rounding = 0;           // points that lie no further apart are one
  std::vector<Loop> _loops;
  std::map<const Loop*, std::vector<Loop*>> _holes;  // by the outline around them
  std::vector<int32_t> _bridges;
};

}  // namespace

void Triangulator::Fill(std::vector<int32_t>& newEdges, std::vector<int32_t>& newTriangles,
                        std::vector<int32_t>& newTriangleEdges) const {
  if (std::ranges::any_of(edges, [&](int32_t point) { return size_t(point) >= points.size(); }))
    throw rt::ArgumentOutOfRangeException("edges");
  Clipping clipping(points, edges, planeNormal);
  newEdges = std::move(clipping.edges);
  newTriangles = std::move(clipping.triangles);
  newTriangleEdges = std::move(clipping.triangleEdges);
}

}  // namespace Kestrum::Nimbo::ShatterToolkit
