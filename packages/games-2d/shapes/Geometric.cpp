#include "games-2d/shapes/Geometric.h"

#include <algorithm>
#include <cmath>

namespace Kestrum::Modules::External {
namespace {

float PlaneCross(rt::Vector3 u, rt::Vector3 v) { return u.x * v.y - u.y * v.x; }

// Calls with both ends of each edge, until it returns true.
template <class F>
bool AnyEdge(const Polygon& poly, F isWanted) {
  for (size_t i = 0; i < poly.size(); ++i)
    if (isWanted(poly[i], poly[(i + 1) % poly.size()])) return true;
  return false;
}

}  // namespace

namespace MathLib {

float Geometric::PolyArea(const Polygon& poly) {
  float sum = 0;
  AnyEdge(poly, [&](rt::Vector3 a, rt::Vector3 b) {
    sum += PlaneCross(a, b);
    return false;
  });
  return 0.5f * std::abs(sum);
}

PolyOrder Geometric::GetPolyOrder(const Polygon& poly) {
  if (poly.empty()) return PolyOrder::CLOCKWISE;
  const auto right = std::ranges::max_element(poly, {}, &rt::Vector3::x);
  const size_t i = right - poly.begin(), count = poly.size();
  const rt::Vector3 previous = poly[(i + count - 1) % count], next = poly[(i + 1) % count];
  return PlaneCross(*right - previous, next - *right) >= 0 ? PolyOrder::COUNTERCLOCKWISE : PolyOrder::CLOCKWISE;
}

bool Geometric::PointInLine(rt::Vector3 point, rt::Vector3 pt1, rt::Vector3 pt2) {
  return std::min(pt1.x, pt2.x) <= point.x && point.x <= std::max(pt1.x, pt2.x) && std::min(pt1.y, pt2.y) <= point.y &&
         point.y <= std::max(pt1.y, pt2.y) &&
         (point.y - pt1.y) * (pt2.x - pt1.x) - (point.x - pt1.x) * (pt2.y - pt1.y) == 0;
}

bool Geometric::LineLine(rt::Vector3 p1, rt::Vector3 p2, rt::Vector3 q1, rt::Vector3 q2) {
  return PlaneCross(p1 - q1, q2 - q1) * PlaneCross(p2 - q1, q2 - q1) < 0 &&
         PlaneCross(q1 - p1, p2 - p1) * PlaneCross(q2 - p1, p2 - p1) < 0;
}

rt::Vector3 Geometric::GetIntersectLineLine(rt::Vector3 p1, rt::Vector3 p2, rt::Vector3 q1, rt::Vector3 q2) {
  if (!LineLine(p1, p2, q1, q2)) return {-100000, -100000, 0};
  const rt::Vector3 p = p2 - p1, q = q2 - q1;
  const float d = PlaneCross(p, q);
  const float c1 = PlaneCross(p1, p), c2 = PlaneCross(q1, q);
  return {(p.x * c2 - q.x * c1) / d, (p.y * c2 - q.y * c1) / d, 0};
}

PointWithPoly Geometric::PointInPoly(rt::Vector3 point, const Polygon& poly) {
  const rt::Vector3 far{point.x + 10000, point.y, 0};
  int crossings = 0;
  const bool isOnEdge = AnyEdge(poly, [&](rt::Vector3 a, rt::Vector3 b) {
    if (PointInLine(point, a, b)) return true;
    // Through a corner, the ray counts the edge that comes from below or goes there.
    if (LineLine(point, far, a, b) || (PointInLine(b, point, far) && b.y > a.y) ||
        (PointInLine(a, point, far) && b.y < a.y)) {
      ++crossings;
    }
    return false;
  });
  if (isOnEdge) return PointWithPoly::INEDGE;
  return crossings % 2 ? PointWithPoly::INPOLY : PointWithPoly::OUTPOLY;
}

rt::Vector2 Vector2Extend::ToWorld(rt::Vector2 point, const rt::Ref<rt::Transform>& tf) {
  const rt::Vector3 world = tf->TransformPoint({point.x, point.y, 0});
  return {world.x, world.y};
}

rt::Vector2 Vector2Extend::ToLocal(rt::Vector2 worldPoint, const rt::Ref<rt::Transform>& tf) {
  const rt::Vector3 local = tf->InverseTransformPoint({worldPoint.x, worldPoint.y, 0});
  return {local.x, local.y};
}

}  // namespace MathLib

}  // namespace Kestrum::Modules::External
