#pragma once
#include "engine/jobs/NativeArray.h"
#include "rendering/corvane/math/Triangle.h"

namespace rt {
class Mesh;
}

namespace Corvane::Shape {

// Vertices, and three indices for each triangle. Copies share the arrays, and exactly one of them is disposed.
class BaseMesh {
 public:
  // The two sides of a cut. The top is where the plane's normal points, and the plane itself.
  struct SplitResult {
    rt::NativeArray<int> topIndices, bottomIndices;
    int numVertices = 0, numTopVertices = 0, numBottomVertices = 0;
    rt::NativeArray<bool> aboves;
    // For each cut triangle: how far along its two cut edges the plane lies, and its corners, the lone one first.
    rt::NativeArray<rt::Vector2> interpolationFactors;
    rt::NativeArray<int> interpolationIndices;
    int numInterpolations = 0;

    // Makes both sides' arrays of one attribute of the cut mesh, such as its positions.
    void Split(std::span<const rt::Vector3> raw, rt::NativeArray<rt::Vector3>& top,
               rt::NativeArray<rt::Vector3>& bottom, rt::Allocator allocator) const;
    void Dispose();
  };

  BaseMesh() = default;
  BaseMesh(std::span<const rt::Vector3> vertices, std::span<const int> indices, rt::Allocator allocator);
  BaseMesh(std::span<const rt::Vector3> vertices, int vertexCount, std::span<const int> indices, int indexCount,
           rt::Allocator allocator);
  BaseMesh(const rt::Mesh& mesh, rt::Allocator allocator);
  // Triangulates points in the plane, clockwise, with a grid of subLevel by subLevel more. Vertices 0 to 2 are helpers
  // that no triangle uses. Points without an area between them give an empty mesh.
  static BaseMesh Trianglulation(rt::NativeArray<rt::Vector2> vertices, int vertexCount, rt::Allocator allocator,
                                 int subLevel = 0);
  void Dispose();

  const rt::NativeArray<rt::Vector3>& GetVertices() const { return m_Vertices; }
  const rt::NativeArray<int>& GetIndices() const { return m_Indices; }
  // The bounds are computed once and then kept.
  const rt::Bounds& GetBounds();
  Math::Triangle GetTriangle(int index) const;
  int GetTriangleVertexIndex(int triangleIndex, int vertexIndex) const {
    return m_Indices[3 * triangleIndex + vertexIndex];
  }
  void SetTriangleVertexIndex(int triangleIndex, int vertexIndex, int index) {
    m_Indices[3 * triangleIndex + vertexIndex] = index;
  }

  // Welds each vertex to the first one within the threshold. The caller disposes the map from old to new numbers.
  void MergeVertex(float threshold, rt::NativeArray<int>& indexmap);
  void MergeVertex(float threshold);
  SplitResult Split(rt::Vector3 point, rt::Vector3 normal, rt::Allocator allocator) const;
  // Finds the first triangle in the list that faces the ray, not the nearest. `index` is the position of its first
  // index.
  bool Raycast(const rt::Ray& ray, float& distance, int& index, rt::Vector2& localPosition) const;
  void CopyTo(rt::Mesh& mesh) const;

 private:
  void FindFirstNeighbours(float threshold, rt::NativeArray<int> indexmap);

  rt::NativeArray<rt::Vector3> m_Vertices;
  rt::NativeArray<int> m_Indices;
  rt::Allocator m_Allocator = rt::Allocator::None;
  std::optional<rt::Bounds> m_Bounds;
};

}  // namespace Corvane::Shape
