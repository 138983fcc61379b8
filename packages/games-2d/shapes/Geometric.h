#pragma once
#include <string>
#include <vector>

#include "engine/core/Enum.h"
#include "engine/math/Vector.h"
#include "engine/scene/Transform.h"

// Points, segments and polygons in the plane, for the slicer. Only x and y count.
namespace Kestrum::Modules::External {

using Polygon = std::vector<rt::Vector3>;

namespace MathLib {

enum class PointWithPoly : int32_t { INPOLY = 0, INEDGE = 1, OUTPOLY = 2 };
enum class PolyWithPoly : int32_t { NOINCLUDE = 0, INTERSECT = 1, AINCLUDEB = 2, BINCLUDEA = 3, NONE = 4 };
enum class PolyOrder : int32_t { CLOCKWISE = 0, COUNTERCLOCKWISE = 1 };
RT_ENUM(PointWithPoly, INPOLY, INEDGE, OUTPOLY)
RT_ENUM(PolyWithPoly, NOINCLUDE, INTERSECT, AINCLUDEB, BINCLUDEA, NONE)
RT_ENUM(PolyOrder, CLOCKWISE, COUNTERCLOCKWISE)

class Geometric {
 public:
  static float PolyArea(const Polygon& poly);
  static PolyOrder GetPolyOrder(const Polygon& poly);
  // Turns the polygon round unless it runs counter-clockwise.
  static void MakeCounterClockwise(Polygon& poly);

  // The ends belong to the segment.
  static bool PointInLine(rt::Vector3 point, rt::Vector3 pt1, rt::Vector3 pt2);
  // Tells whether the segments cross. Those that only touch, or lie on one line, do not.
  static bool LineLine(rt::Vector3 p1, rt::Vector3 p2, rt::Vector3 q1, rt::Vector3 q2);
  static bool LinePoly(rt::Vector3 a1, rt::Vector3 a2, const Polygon& poly);
  // Returns where the segments cross, or (-100000, -100000, 0).
  static rt::Vector3 GetIntersectLineLine(rt::Vector3 p1, rt::Vector3 p2, rt::Vector3 q1, rt::Vector3 q2);

  // These leave the polygons counter-clockwise.
  static PointWithPoly PointInPoly(rt::Vector3 point, Polygon& poly);
  static PolyWithPoly GetPolyRelationShip(Polygon& poly1, Polygon& poly2);
  // Tells whether the outlines meet or the areas overlap in part.
  static bool PolyPoly(Polygon& poly1, Polygon& poly2);
  // Tells whether all corners of the second lie inside the first.
  static bool PolyInPoly(Polygon& poly1, Polygon& poly2);
};

namespace Vector2Extend {
rt::Vector2 ToWorld(rt::Vector2 point, const rt::Ref<rt::Transform>& tf);
rt::Vector2 ToLocal(rt::Vector2 worldPoint, const rt::Ref<rt::Transform>& tf);
}  // namespace Vector2Extend

}  // namespace MathLib

namespace Slice2D {

// Where the outline of the polygon that is cut goes into the cutting one, and out of it.
enum class IntersectionType : int32_t { NONE = 0, IN = 1, OUT = 2 };
RT_ENUM(IntersectionType, NONE, IN, OUT)

struct Vector2D {
  float x = 0, y = 0;
  // How far along its edge the point lies, from 0 to 1: on the polygon that is cut, and on the cutting one.
  float crossA = 0, crossB = 0;
  std::string name;
  IntersectionType type = IntersectionType::NONE;

  float GetSqrMagnitude() const { return x * x + y * y; }
  static float Cross(const Vector2D& a, const Vector2D& b) { return a.x * b.y - a.y * b.x; }
  Vector2D operator+(const Vector2D& other) const { return {x + other.x, y + other.y}; }
  Vector2D operator-(const Vector2D& other) const { return {x - other.x, y - other.y}; }
};

// A value in two rings at once: that of the polygon that is cut, and that of the cutting one.
template <class T>
struct DbNode {
  T Data{};
  DbNode* PrevCliped = nullptr;
  DbNode* NextCliped = nullptr;
  DbNode* PrevClip = nullptr;
  DbNode* NextClip = nullptr;
};

class SliceMath {
 public:
  // Returns where the edges cross: the first is of the polygon that is cut, the second of the cutting one, both running
  // counter-clockwise. Edges that do not cross give a point of the type NONE.
  static Vector2D GetCrossPoint(rt::Vector3 pt1, rt::Vector3 pt2, rt::Vector3 pt3, rt::Vector3 pt4);
};

}  // namespace Slice2D
}  // namespace Kestrum::Modules::External
