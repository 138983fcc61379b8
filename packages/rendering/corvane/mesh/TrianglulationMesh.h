#pragma once
#include "engine/jobs/NativeArray.h"
#include "rendering/corvane/math/Triangle.h"

namespace Corvane::Shape {

// Clockwise triangles that fill the convex hull of points in the plane, and whose circumcircles hold no other point. It
// can take more points later. One thread uses it at a time.
class TrianglulationMesh {
 public:
  // Fewer than three points give an empty mesh.
  explicit TrianglulationMesh(std::span<const rt::Vector2> points);

  // Returns (min x, max x, min y, max y).
  rt::Vector4 GetBox() const { return m_Box; }
  int GetVertexCount() const { return std::ssize(m_Vertices); }
  int GetIndexCount() const { return std::ssize(m_Indices); }
  // A list is appended to; a native array gets as many as it has room for.
  void GetVertices(std::vector<rt::Vector2>& list) const {
    list.insert(list.end(), m_Vertices.begin(), m_Vertices.end());
  }
  void GetIndices(std::vector<int>& list) const { list.insert(list.end(), m_Indices.begin(), m_Indices.end()); }
  void GetVertices(rt::NativeArray<rt::Vector2> array) const {
    std::copy_n(m_Vertices.begin(), std::min(array.size(), m_Vertices.size()), array.begin());
  }
  void GetIndices(rt::NativeArray<int> array) const {
    std::copy_n(m_Indices.begin(), std::min(array.size(), m_Indices.size()), array.begin());
  }
  bool Contain(rt::Vector2 position) const;

  // A vertex within 0.001 of a circumcircle is moved inside it. One outside all of them is refused, as is any while the
  // mesh is not dynamic.
  bool AddVertex(rt::Vector2 vertex);
  void SetDynamic(bool dynamic) { m_IsDynamic = dynamic; }
  // Adds the barycentres of larger triangles, in one walk.
  void Subdivide(float minimumArea);
  // Welds each vertex to an earlier one that is nearer than the distance. Triangles that collapse stay in the list.
  void MergeVertex(float minimumDistance);

 private:
  bool Insert(rt::Vector2 vertex);
  Math::Triangle2D GetTriangleAt(int position) const;
  rt::Vector2 Nudge(rt::Vector2 vertex) const;
  void GrowBox(rt::Vector2 point);

  std::vector<rt::Vector2> m_Vertices;
  std::vector<int> m_Indices;
  rt::Vector4 m_Box;
  bool m_IsDynamic = true;
};

}  // namespace Corvane::Shape
