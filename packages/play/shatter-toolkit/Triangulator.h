#pragma once
#include <vector>

#include "engine/math/Vector.h"

namespace Kestrum::Nimbo::ShatterToolkit {

// How far rounding may have moved a point, as a share of the largest coordinate around.
constexpr float kRounding = 2e-6f;

struct ShatterTools {
  // A point on an edge is inside. Nothing is inside a triangle without an area.
  static bool IsPointInsideTriangle(rt::Vector3 point, rt::Vector3 t0, rt::Vector3 t1, rt::Vector3 t2,
                                    rt::Vector3 triangleNormal);
  static bool IsPointInsideTriangle(rt::Vector3 point, rt::Vector3 t0, rt::Vector3 t1, rt::Vector3 t2) {
    return IsPointInsideTriangle(point, t0, t1, t2, Cross(t1 - t0, t2 - t0));
  }
};

// Fills flat outlines with triangles by cutting off their ears. Outlines that run the other way round are holes. What
// makes no proper outline is filled all the same, with a fan.
class Triangulator {
 public:
  // `edges` are pairs of point indices, one outline after the other. An edge is known by the place of its first entry.
  Triangulator(std::vector<rt::Vector3> points, std::vector<int32_t> edges, rt::Vector3 planeNormal)
      : points(std::move(points)), edges(std::move(edges)), planeNormal(planeNormal) {}

  // Gives all edges, and three points and three edges for each triangle. A bridge to a hole is the edge -1.
  void Fill(std::vector<int32_t>& newEdges, std::vector<int32_t>& newTriangles,
            std::vector<int32_t>& newTriangleEdges) const;

 private:
  const std::vector<rt::Vector3> points;
  const std::vector<int32_t> edges;
  const rt::Vector3 planeNormal;
};

}  // namespace Kestrum::Nimbo::ShatterToolkit
