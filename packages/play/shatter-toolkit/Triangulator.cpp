#include "play/shatter-toolkit/Triangulator.h"

#include <algorithm>

#include "engine/core/Exception.h"
#include "engine/core/Log.h"

namespace Kestrum::Nimbo::ShatterToolkit {

using rt::Vector3;

bool ShatterTools::IsPointInsideTriangle(Vector3 point, Vector3 t0, Vector3 t1, Vector3 t2, Vector3 triangleNormal) {
  auto isWithin = [&](Vector3 a, Vector3 b) { return Dot(triangleNormal, Cross(a - point, b - point)) >= 0; };
  return isWithin(t0, t1) && isWithin(t1, t2) && isWithin(t2, t0) && Cross(t1 - t0, t2 - t0).SqrMagnitude() >= 1e-10f;
}

namespace {

// One run of the triangulator.
class Clipping {
 public:
  Clipping(const std::vector<Vector3>& points, std::vector<int32_t> edges, Vector3 normal)
      : edges(std::move(edges)), _points(points), _normal(normal) {
    FindLoops();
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
  Vector3 At(const Loop& loop, size_t place) const { return _points[IndexAt(loop, place)]; }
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

  // Tells it of the corner that follows the place.
  bool IsConcave(const Loop& loop, size_t place) const {
    const Vector3 corner = At(loop, place + 1);
    return Dot(Cross(corner - At(loop, place), _normal), At(loop, place + 2) - corner) > 0;
  }

  // A bridge brings its two points into the loop twice, and those do not stand in their own way.
  bool IsInEar(const Loop& loop, size_t first, Vector3 point) const {
    const Vector3 a = At(loop, first), b = At(loop, first + 1), c = At(loop, first + 2);
    return ShatterTools::IsPointInsideTriangle(point, a, b, c, _normal) && point != a && point != b && point != c;
  }

  bool IsEar(const Loop& loop, size_t first) const {
    if (IsConcave(loop, first)) return false;
    for (size_t place = 0; place < loop.size(); ++place)
      if (IsConcave(loop, place) && IsInEar(loop, first, At(loop, place + 1))) return false;
    return true;
  }

  // The outside of a hole has ears too, when the hole is not convex.
  bool IsHole(const Loop& loop) const {
    Vector3 area;
    for (size_t place = 1; place + 1 < loop.size(); ++place)
      area += Cross(At(loop, place) - At(loop, 0), At(loop, place + 1) - At(loop, 0));
    return Dot(area, _normal) < 0;
  }

  void ClipEars(Loop& loop) {
    if (IsHole(loop)) return;
    for (size_t place = 0, misses = 0; loop.size() > 2 && misses < loop.size(); place %= loop.size()) {
      if (!IsEar(loop, place)) {
        ++misses;
        ++place;
        continue;
      }
      if (!MergeHole(loop, place)) CutEar(loop, place);
      misses = 0;
    }
  }

  void CutEar(Loop& loop, size_t first) {
    const size_t second = (first + 1) % loop.size();
    const int32_t closing = AddEdge(IndexAt(loop, first), IndexAt(loop, first + 2));
    triangles.insert(triangles.end(), {IndexAt(loop, first), IndexAt(loop, second), IndexAt(loop, first + 2)});
    triangleEdges.insert(triangleEdges.end(), {loop[first], loop[second], closing});
    loop[second] = closing;
    loop.erase(loop.begin() + first);
  }

  // Joins another loop that reaches into the ear. The point at the smallest angle from the ear's first edge has nothing
  // between it and the ear's first point.
  bool MergeHole(Loop& loop, size_t first) {
    const Vector3 start = At(loop, first), along = At(loop, first + 1) - start;
    Loop* hole = nullptr;
    size_t anchor = 0;
    float best = 0;
    for (Loop& other : _loops)
      for (size_t place = 0; &other != &loop && other.size() > 2 && place < other.size(); ++place) {
        if (!IsInEar(loop, first, At(other, place))) continue;
        const float closeness = Dot((At(other, place) - start).Normalized(), along);
        if (!hole || closeness > best) std::tie(hole, anchor, best) = std::tuple(&other, place, closeness);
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

  const std::vector<Vector3>& _points;
  const Vector3 _normal;
  std::vector<Loop> _loops;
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
