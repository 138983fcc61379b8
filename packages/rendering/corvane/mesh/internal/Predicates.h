#pragma once
#include "rendering/corvane/math/Triangle.h"

// What the triangulations decide by, in double precision. In a mesh of some hundred units floats round by more than the
// tolerance of 0.001, and neighbouring triangles would disagree about a point.
namespace Corvane::Shape {

// Returns twice the triangle's area, positive when it is clockwise.
inline double ClockwiseTurn(rt::Vector2 a, rt::Vector2 b, rt::Vector2 c) {
  double x = a.x, y = a.y;
  return (c.x - x) * (b.y - y) - (b.x - x) * (c.y - y);
}

class Circumcircle {
 public:
  explicit Circumcircle(const Math::Triangle2D& t) {
    double ax = t.A.x, ay = t.A.y, bx = t.B.x - ax, by = t.B.y - ay, cx = t.C.x - ax, cy = t.C.y - ay;
    double b = bx * bx + by * by, c = cx * cx + cy * cy, divisor = 2 * (bx * cy - by * cx);
    double x = (b * cy - c * by) / divisor, y = (c * bx - b * cx) / divisor;
    _x = ax + x;
    _y = ay + y;
    _radius = std::sqrt(x * x + y * y);
  }
  rt::Vector2 GetCenter() const { return {float(_x), float(_y)}; }
  // Returns how far inside the point lies, or not-a-number for a triangle without area.
  double GetDepth(rt::Vector2 p) const {
    return _radius - std::sqrt((p.x - _x) * (p.x - _x) + (p.y - _y) * (p.y - _y));
  }

 private:
  double _x, _y, _radius;
};

}  // namespace Corvane::Shape
