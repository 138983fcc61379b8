/*
 * Builds a Delaunay triangulation in the plane by inserting one point at a time. Insert removes
 * the triangles whose circumcircles hold the point and joins the border of the hole to it. The
 * constructor runs this inside a large helper triangle, then strips the helper and fills the dents
 * it leaves. AddVertex and Subdivide reuse Insert on the finished mesh.
 */
#include "rendering/corvane/mesh/TrianglulationMesh.h"

#include "rendering/corvane/mesh/internal/Cavity.h"
#include "rendering/corvane/mesh/internal/Dents.h"
#include "rendering/corvane/mesh/internal/Predicates.h"

namespace Corvane::Shape {

// An absolute distance in the units of the points, not relative to the box.
constexpr float kNudge = 0.001f;

TrianglulationMesh::TrianglulationMesh(std::span<const rt::Vector2> points) {
  if (points.size() < 3) return;
  m_Box = {points[0].x, points[0].x, points[0].y, points[0].y};
  for (rt::Vector2 point : points) GrowBox(point);
  rt::Vector2 center{(m_Box.x + m_Box.y) / 2, (m_Box.z + m_Box.w) / 2};
  // The added 1 keeps the helper triangle from being flat when the points lie on one line.
  rt::Vector2 half{(m_Box.y - m_Box.x) / 2 + 1, (m_Box.w - m_Box.z) / 2 + 1};
  // The first triangle must hold every point: where the upper corners of the box stick out of it, it is made larger.
  Math::Triangle2D around;
  // At the height of the box's upper side, the triangle reaches 2/3 of `half` to each side at
  // scale 1, and twice `half` at scale 2.
  for (float scale : {1.f, 2.f}) {
    around = {center + half * rt::Vector2{-2, -1} * scale, center + half * rt::Vector2{0, 2} * scale,
              center + half * rt::Vector2{2, -1} * scale};
    if (std::ranges::all_of(points, [&](rt::Vector2 point) { return around.Contain(point); })) break;
  }
  m_Vertices = {around.A, around.B, around.C};
  m_Indices = {0, 1, 2};
  for (rt::Vector2 point : points) Insert(point);

  m_Vertices.erase(m_Vertices.begin(), m_Vertices.begin() + 3);
  std::vector<int> all = std::exchange(m_Indices, {});
  for (auto t = all.begin(); t != all.end(); t += 3) {
    // (3, 5, 7) becomes (0, 2, 4), while (1, 4, 6) touches a helper corner and is dropped.
    if (std::min({t[0], t[1], t[2]}) >= 3) m_Indices.insert(m_Indices.end(), {t[0] - 3, t[1] - 3, t[2] - 3});
  }
  // Flat triangles along the hull went with those three corners. Without them, the circles of later triangles would
  // hold points across the gap. What only the nudge has opened is no gap.
  FillDents(m_Vertices, m_Indices, 4 * kNudge);
}

Math::Triangle2D TrianglulationMesh::GetTriangleAt(int position) const {
  return {m_Vertices[m_Indices[position]], m_Vertices[m_Indices[position + 1]], m_Vertices[m_Indices[position + 2]]};
}

void TrianglulationMesh::GrowBox(rt::Vector2 p) {
  m_Box = {std::min(m_Box.x, p.x), std::max(m_Box.y, p.x), std::min(m_Box.z, p.y), std::max(m_Box.w, p.y)};
}

// Four corners of a square share one circle, and rounding would decide the test in Insert. A
// vertex 0.0004 outside a circle moves by 0.0014 and ends 0.001 inside. The first circle that is
// this close decides.
rt::Vector2 TrianglulationMesh::Nudge(rt::Vector2 vertex) const {
  for (int position = 0; position < GetIndexCount(); position += 3) {
    Circumcircle circle(GetTriangleAt(position));
    float gap = std::abs(circle.GetDepth(vertex));
    if (gap < kNudge) return vertex + (circle.GetCenter() - vertex).Normalized() * (gap + kNudge);
  }
  return vertex;
}

bool TrianglulationMesh::AddVertex(rt::Vector2 vertex) {
  // Must be asked before Insert, which makes the vertex a corner of the mesh.
  const bool isOutside = !Contain(vertex);
  if (!m_IsDynamic || !Insert(vertex)) return false;
  if (isOutside) FillDents(m_Vertices, m_Indices, 4 * kNudge);
  return true;
}

bool TrianglulationMesh::Insert(rt::Vector2 vertex) {
  vertex = Nudge(vertex);
  std::vector<int> invalid;
  for (int position = 0; position < GetIndexCount(); position += 3) {
    if (Circumcircle(GetTriangleAt(position)).GetDepth(vertex) > 0) invalid.push_back(position);
  }
  if (invalid.empty()) return false;
  auto border = FindCavityBorder(m_Indices, invalid);
  // Erasing from the back keeps the remaining positions valid. The border has to be read before
  // this.
  for (auto position = invalid.rbegin(); position != invalid.rend(); ++position)
    m_Indices.erase(m_Indices.begin() + *position, m_Indices.begin() + *position + 3);
  // The new vertex takes the number GetVertexCount() has now, so it is appended after this loop.
  for (auto [a, b] : border) {
    // From outside the mesh a border edge is seen from behind, and its triangle would lie over the others.
    if (ClockwiseTurn(m_Vertices[a], m_Vertices[b], vertex) > 0)
      m_Indices.insert(m_Indices.end(), {a, b, GetVertexCount()});
  }
  m_Vertices.push_back(vertex);
  GrowBox(vertex);
  return true;
}

void TrianglulationMesh::Subdivide(float minimumArea) {
  // Insert erases triangles and appends new ones during the walk, so the old end bounds it and the
  // current count guards the access.
  for (int position = 0, end = GetIndexCount(); position < std::min(end, GetIndexCount()); position += 3) {
    Math::Triangle2D triangle = GetTriangleAt(position);
    if (triangle.GetArea() > minimumArea) AddVertex(triangle.GetBaryCenter());
  }
}

void TrianglulationMesh::MergeVertex(float minimumDistance) {
  rt::CheckRange(0, 1, GetVertexCount());
  std::vector<rt::Vector2> kept;
  std::vector<int> numbers;
  for (int i = 0; i < GetVertexCount(); ++i) {
    int twin = i - 1;
    while (twin >= 0 && !(Distance(m_Vertices[i], m_Vertices[twin]) < minimumDistance)) --twin;
    // A twin passes on its own number, so welds chain: with a distance of 1, vertices at 0, 0.8
    // and 1.6 on a line all become the first.
    numbers.push_back(twin < 0 ? static_cast<int>(kept.size()) : numbers[twin]);
    if (twin < 0) kept.push_back(m_Vertices[i]);
  }
  for (int& index : m_Indices) index = numbers[index];
  m_Vertices = std::move(kept);
}

bool TrianglulationMesh::Contain(rt::Vector2 p) const {
  // The box holds every vertex, so this rejects far points without a walk over the triangles.
  if (p.x < m_Box.x || p.x > m_Box.y || p.y < m_Box.z || p.y > m_Box.w) return false;
  for (int position = 0; position < GetIndexCount(); position += 3) {
    if (GetTriangleAt(position).Contain(p)) return true;
  }
  return false;
}

}  // namespace Corvane::Shape
