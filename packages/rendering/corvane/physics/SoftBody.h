#pragma once
#include "rendering/corvane/mesh/TetrahedronMesh.h"

namespace Corvane::Physics {

// A body whose tetrahedra try to keep their edges and volumes. The caller makes a step of the four phases, usually in
// the order below; each runs on all cores and returns when done. It takes some ten short steps a frame to hold a ball.
// Copies share the arrays; exactly one is disposed.
struct SoftBody {
  Shape::TetrahedronMesh mesh;  // Its vertices are the present positions.
  rt::NativeArray<rt::Vector3> originVertices, previousVertices, velocities;
  rt::NativeArray<int> isFixed;  // The caller pins a vertex with 1.
  // Every edge end and every corner has a slot for its correction, and those of one vertex lie together. The three maps
  // give each vertex's number of slots, its first slot, and each end's or corner's slot.
  rt::NativeArray<int> tetrahedronEdgeNumVertices, tetrahedronEdgeVertexIndices, tetrahedronEdgeIndexMap;
  rt::NativeArray<int> tetrahedronNumVertices, tetrahedronVertexIndices, tetrahedronIndexMap;
  rt::NativeArray<float> tetrahedronEdgeLengths, tetrahedronVolumes;  // These are the values at rest.
  rt::NativeArray<float> tetrahedronWeights;                          // Each vertex has an inverse mass.
  rt::Vector3 gravity;
  float edgeCompilance = 0, volumeCompilance = 0, damping = 0;

  // Takes a copy of the mesh as the shape at rest.
  void Initialize(const Shape::TetrahedronMesh& source);
  void MoveVertices(float deltaTime);
  void SolveTetrahedronEdges(float deltaTime);
  void SolveTetrahedronVolumes(float deltaTime);
  void UpdateVertices(float deltaTime);

  void ComputeIndexMap(rt::NativeArray<int> indices, rt::NativeArray<int>& vertexIndices,
                       rt::NativeArray<int>& numVertices, rt::NativeArray<int>& indexMap) const;
  void Dispose();
  // Frees only the arrays about edges and tetrahedra.
  void DisposeTetraheron();

 private:
  float GetWeight(int vertex) const { return isFixed[vertex] == 1 ? 0 : tetrahedronWeights[vertex]; }
  void ApplyMeans(rt::NativeArray<rt::Vector3> corrections, rt::NativeArray<int> firstSlots,
                  rt::NativeArray<int> slotCounts);
};

}  // namespace Corvane::Physics
