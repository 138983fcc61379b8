/*
 * Fills or outlines closed 2D paths with the GLU tessellator. Both public functions go through
 * Tessellate, which registers the callbacks, feeds in the paths as contours and collects the
 * output in a Work. GLU passes that Work to the callbacks as polygon data: a begin opens a new
 * ring, and the vertices after it are appended to that ring.
 */
#include "engine/physics/Triangulate.h"

#include <GL/glu.h>

#include <array>
#include <deque>

#include "engine/physics/Limits.h"

namespace rt {
namespace {

using Point = std::array<GLdouble, 3>;
struct Work {
  // A deque does not move its elements when it grows at the end, so earlier pointers stay valid
  // while AddCrossing adds points in the middle of the tessellation.
  std::deque<Point> points;  // The tessellator keeps their addresses.
  std::vector<Ring> found;
};

void BeginPath(GLenum, Work* work) { work->found.emplace_back(); }
void AddCorner(Point* point, Work* work) { work->found.back().push_back({float((*point)[0]), float((*point)[1])}); }
void AddCrossing(GLdouble* at, void**, GLfloat*, Point** made, Work* work) {
  *made = &work->points.emplace_back(Point{at[0], at[1], 0});
}
// Whoever listens to edges is given single triangles in place of strips and fans.
void HearEdge(GLboolean) {}

// Returns borders, or the corners of all triangles in one path.
std::vector<Ring> Tessellate(const std::vector<Ring>& paths, GLenum rule, bool isBorderWanted) {
  Work work;
  GLUtesselator* tessellator = gluNewTess();
  gluTessCallback(tessellator, GLU_TESS_BEGIN_DATA, reinterpret_cast<_GLUfuncptr>(&BeginPath));
  gluTessCallback(tessellator, GLU_TESS_VERTEX_DATA, reinterpret_cast<_GLUfuncptr>(&AddCorner));
  gluTessCallback(tessellator, GLU_TESS_COMBINE_DATA, reinterpret_cast<_GLUfuncptr>(&AddCrossing));
  gluTessCallback(tessellator, GLU_TESS_EDGE_FLAG, reinterpret_cast<_GLUfuncptr>(&HearEdge));
  gluTessProperty(tessellator, GLU_TESS_WINDING_RULE, rule);
  gluTessProperty(tessellator, GLU_TESS_BOUNDARY_ONLY, isBorderWanted);
  // The sign of z sets which way round the output runs, seen from +z: counter-clockwise for
  // outlines, clockwise for triangles.
  gluTessNormal(tessellator, 0, 0, isBorderWanted ? 1 : -1);
  gluTessBeginPolygon(tessellator, &work);
  for (const Ring& path : paths) {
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
  return std::move(work.found);
}

}  // namespace

std::vector<Vector2> Triangulate(const std::vector<Ring>& paths) {
  std::vector<Ring> found = Tessellate(paths, GLU_TESS_WINDING_ODD, false);
  // Because edges are heard, GLU puts all triangles into one begin, so the first ring has them
  // all.
  return found.empty() ? Ring() : std::move(found.front());
}

std::vector<Ring> Trace(const std::vector<Ring>& paths, Inside rule) {
  // Indexed by the value of Inside, so both must keep the same order.
  constexpr GLenum kRules[] = {GLU_TESS_WINDING_ODD, GLU_TESS_WINDING_NONZERO, GLU_TESS_WINDING_POSITIVE};
  return Tessellate(paths, kRules[size_t(rule)], true);
}

}  // namespace rt
