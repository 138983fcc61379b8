#pragma once
#include "engine/jobs/NativeArray.h"
#include "engine/scene/content/DataAsset.h"
#include "rendering/corvane/math/Tetrahedron.h"

namespace rt {
class Mesh;
}

namespace Corvane::Shape {

// The inside of a closed surface as tetrahedra of positive volume. Copies share the arrays, and exactly one of them is
// disposed; Clone makes one with arrays of its own.
struct TetrahedronMesh {
  rt::NativeArray<rt::Vector3> vertices;  // The vertices of the surface come first, in their order.
  rt::NativeArray<int> indices;           // Each tetrahedron has four.
  rt::NativeArray<int> edgeIndices;       // Each distinct edge has two, the smaller first.

  TetrahedronMesh() = default;
  // Adds inner points, `resolution` steps along the longest side, and drops tetrahedra below the quality (at most 1),
  // save the best one of each vertex of the surface. A resolution outside 1 to 1000 and a surface that is flat or not
  // finite are ArgumentExceptions.
  TetrahedronMesh(rt::NativeArray<rt::Vector3> originVertices, rt::NativeArray<int> originIndices, int resolution,
                  float minimumQuaility);
  TetrahedronMesh Clone() const;
  void Dispose();

  int GetNumVertices() const { return vertices.GetLength(); }
  int GetNumEdges() const { return edgeIndices.GetLength() / 2; }
  int GetNumTetrahedrons() const { return indices.GetLength() / 4; }
  Math::Tetrahedron GetTetrahedron(int index) const;
  float GetVolume(int index) const { return GetTetrahedron(index).GetVolume(); }
  float GetEdgeLength(int index) const {
    return Distance(vertices[edgeIndices[2 * index]], vertices[edgeIndices[2 * index + 1]]);
  }
};

// A tetrahedral mesh as content, so that it is computed only once.
class TetrahedronMeshAsset : public rt::DataAsset {
  RT_OBJECT(TetrahedronMeshAsset)
  static rt::Ref<TetrahedronMeshAsset> Create(const rt::Mesh& mesh, int resolution, float minimumQuality);

  TetrahedronMesh GetTetrahedronMesh(rt::Allocator allocator) const;
  // Returns the tetrahedral vertex of each vertex of the source mesh.
  rt::NativeArray<int> GetIndexMap(rt::Allocator allocator) const { return {m_IndexMap, allocator}; }
  int GetNumOriginVertices() const { return m_NumOriginVertices; }

 private:
  std::vector<int> m_TetrahedronEdgeIndices, m_IndexMap, m_TetrahedronIndices;
  std::vector<rt::Vector3> m_TetrahedronVertices;
  int m_NumOriginVertices = 0;
};

}  // namespace Corvane::Shape
