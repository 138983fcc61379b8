#include "engine/physics/internal/Triangulate.h"

#include <GL/glu.h>

#include <array>
#include <deque>

#include "engine/physics/Limits.h"

namespace rt {
namespace {

using Point = std::array<GLdouble, 3>;
struct Work {
  std::deque<Point> points;  // The tessellator keeps their addresses.
  std::vector<Vector2> corners;
};

void AddCorner(Point* point, Work* work) { work->corners.push_back({float((*point)[0]), float((*point)[1])}); }
void AddCrossing(GLdouble* at, void**, GLfloat*, Point** made, Work* work) {
  *made = &work->points.emplace_back(Point{at[0], at[1], 0});
}
// Whoever listens to edges is given single triangles in place of strips and fans.
void HearEdge(GLboolean) {}

}  // namespace

std::vector<Vector2> Triangulate(const std::vector<std::vector<Vector2>>& paths) {
  Work work;
  GLUtesselator* tessellator = gluNewTess();
  gluTessCallback(tessellator, GLU_TESS_VERTEX_DATA, reinterpret_cast<_GLUfuncptr>(&AddCorner));
  gluTessCallback(tessellator, GLU_TESS_COMBINE_DATA, reinterpret_cast<_GLUfuncptr>(&AddCrossing));
  gluTessCallback(tessellator, GLU_TESS_EDGE_FLAG, reinterpret_cast<_GLUfuncptr>(&HearEdge));
  gluTessNormal(tessellator, 0, 0, -1);
  gluTessBeginPolygon(tessellator, &work);
  for (const auto& path : paths) {
    if (!std::ranges::all_of(path, [](Vector2 point) { return PhysicsLimits::IsWithin(point, PhysicsLimits::kPlace); }))
      continue;
    gluTessBeginContour(tessellator);
    for (Vector2 point : path) {
      Point& kept = work.points.emplace_back(Point{point.x, point.y, 0});
      gluTessVertex(tessellator, kept.data(), &kept);
    }
    gluTessEndContour(tessellator);
  }
  gluTessEndPolygon(tessellator);
  gluDeleteTess(tessellator);
  return std::move(work.corners);
}

}  // namespace rt
