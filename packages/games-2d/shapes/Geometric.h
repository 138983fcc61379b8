#pragma once
#include <vector>

#include "engine/core/Enum.h"
#include "engine/math/Vector.h"
#include "engine/scene/Transform.h"

// Points, segments and polygons in the plane, for the slicer. Only x and y count.
namespace Kestrum::Modules::External {

using Polygon = std::vector<rt::Vector3>;

namespace MathLib {

enum class PointWithPoly : int32_t { INPOLY = 0, INEDGE = 1, OUTPOLY = 2 };
enum class PolyOrder : int32_t { CLOCKWISE = 0, COUNTERCLOCKWISE = 1 };
RT_ENUM(PointWithPoly, INPOLY, INEDGE, OUTPOLY)
RT_ENUM(PolyOrder, CLOCKWISE, COUNTERCLOCKWISE)

class Geometric {
 public:
  static float PolyArea(const Polygon& poly);
  static PolyOrder GetPolyOrder(const Polygon& poly);
  // The ends belong to the segment.
  static bool PointInLine(rt::Vector3 point, rt::Vector3 pt1, rt::Vector3 pt2);
  // Tells whether the segments cross. Those that only touch, or lie on one line, do not.
  static bool LineLine(rt::Vector3 p1, rt::Vector3 p2, rt::Vector3 q1, rt::Vector3 q2);
  // Returns where the segments cross, or (-100000, -100000, 0).
  static rt::Vector3 GetIntersectLineLine(rt::Vector3 p1, rt::Vector3 p2, rt::Vector3 q1, rt::Vector3 q2);

  static PointWithPoly PointInPoly(rt::Vector3 point, const Polygon& poly);
};

namespace Vector2Extend {
rt::Vector2 ToWorld(rt::Vector2 point, const rt::Ref<rt::Transform>& tf);
rt::Vector2 ToLocal(rt::Vector2 worldPoint, const rt::Ref<rt::Transform>& tf);
}  // namespace Vector2Extend

}  // namespace MathLib

}  // namespace Kestrum::Modules::External
