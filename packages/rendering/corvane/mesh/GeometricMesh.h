#pragma once
#include "engine/jobs/Jobs.h"
#include "engine/jobs/NativeArray.h"
#include "engine/math/Shapes.h"

// Questions to triangle meshes whose arrays somebody else owns.
namespace Corvane::Shape {

class GeometricMesh {
 public:
  GeometricMesh(rt::NativeArray<rt::Vector3> vertices, rt::NativeArray<int> indices)
      : m_Vertices(vertices), m_Indices(indices) {}
  // Finds the nearest triangle in front of the ray, from either side.
  bool Raycast(const rt::Ray& ray, float& hitDistance, rt::Vector3& hitNormal, int& triangleIndex) const;
  // Tells whether most of the six axis directions see the surface from within, and none sees it nearer than
  // `minDistance`.
  bool Contain(rt::Vector3 point, float minDistance) const;

 private:
  rt::NativeArray<rt::Vector3> m_Vertices;
  rt::NativeArray<int> m_Indices;
};

// An edge is (smaller vertex, larger vertex, its number); number 3t + k starts at corner k of triangle t. An array that
// is too short is an IndexOutOfRangeException.
namespace MeshHelper::EdgeHelper {
using Edges = rt::NativeArray<rt::Vector3Int>;
Edges GetEdges(rt::NativeArray<int> indices, rt::Allocator allocator);
rt::JobHandle InitializeEdgesAsync(rt::NativeArray<int> indices, Edges edges, const rt::JobHandle& dependency = {});
// Gives each of two or more edges the number of the other one between the same vertices, or -1 at a border.
rt::NativeArray<int> ComputeEdgeNeighbors(Edges edges, rt::Allocator allocator);
// The buffer has twice the power of two that holds all edges.
rt::JobHandle ComputeEdgeNeighborsAsync(Edges edges, Edges edgesBuffer, rt::NativeArray<int> neighbors,
                                        const rt::JobHandle& dependency = {});
}  // namespace MeshHelper::EdgeHelper

namespace MeshHelper::SurfaceHelper {
// For each cell of a grid over the unit square, column by column, finds the first triangle over its middle and writes
// (triangle, u, v), or (-1, 0, 0).
struct ComputeSurfaceJob2D {
  rt::NativeArray<rt::Vector2> positions;
  rt::NativeArray<int> indices;
  rt::NativeArray<rt::Vector3> surface;
  int width, height;
  void Execute(int index) const;
};
// Runs that job with `indexMap` as its surface.
void ComputeSurface(rt::NativeArray<rt::Vector2> positions, rt::NativeArray<int> indices, int width, int height,
                    rt::NativeArray<rt::Vector3> indexMap);
}  // namespace MeshHelper::SurfaceHelper

}  // namespace Corvane::Shape
