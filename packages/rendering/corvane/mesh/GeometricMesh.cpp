/*
 * Answers ray, containment, edge and grid questions about indexed triangles without changing them.
 * Containment is decided from six ray casts, each a linear walk over the triangles. Edge
 * neighbours take two steps: the edges are listed with their ends in ascending order, then a
 * parallel merge sort brings equal edges side by side, where they are linked. The asynchronous
 * variants chain their jobs on the given dependency, so their arrays must live until the returned
 * handle completes.
 */
#include "rendering/corvane/mesh/GeometricMesh.h"

#include "rendering/corvane/core/NativeArrayExtension.h"
#include "rendering/corvane/math/Triangle.h"

namespace Corvane::Shape {

bool GeometricMesh::Raycast(const rt::Ray& ray, float& hitDistance, rt::Vector3& hitNormal, int& triangleIndex) const {
  hitDistance = std::numeric_limits<float>::max();
  hitNormal = rt::Vector3::Up();
  triangleIndex = -1;
  for (int i = 0; i + 2 < m_Indices.GetLength(); i += 3) {
    Math::Triangle triangle{m_Vertices[m_Indices[i]], m_Vertices[m_Indices[i + 1]], m_Vertices[m_Indices[i + 2]]};
    float distance;
    // On equal distances the earlier triangle stays.
    if (!triangle.Raycast(ray, distance) || distance >= hitDistance) continue;
    hitDistance = distance;
    hitNormal = triangle.GetNormal().Normalized();
    triangleIndex = i / 3;
  }
  return triangleIndex != -1;
}

// A ray that leaves from within meets a normal that points along with it, so the dot product is
// positive. Four of the six rays must agree, so a point inside still passes when two of them slip
// out through gaps.
bool GeometricMesh::Contain(rt::Vector3 point, float minDistance) const {
  static constexpr rt::Vector3 m_Directions[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
  int fromWithin = 0;
  for (rt::Vector3 direction : m_Directions) {
    float distance;
    rt::Vector3 normal;
    int triangle;
    if (!Raycast({point, direction}, distance, normal, triangle)) continue;
    if (distance < minDistance) return false;
    fromWithin += Dot(direction, normal) > 0;
  }
  return fromWithin > 3;
}

namespace MeshHelper::EdgeHelper {

// Leaves out the edge's number, so that one edge listed by two triangles compares as equal.
static std::pair<int, int> EndsOf(rt::Vector3Int edge) { return {edge.x, edge.y}; }

Edges GetEdges(rt::NativeArray<int> indices, rt::Allocator allocator) {
  Edges edges(indices.GetLength() / 3 * 3, allocator);
  InitializeEdgesAsync(indices, edges).Complete();
  return edges;
}

rt::JobHandle InitializeEdgesAsync(rt::NativeArray<int> indices, Edges edges, const rt::JobHandle& dependency) {
  int triangles = indices.GetLength() / 3;
  rt::CheckRange(0, 3 * triangles, edges.GetLength());
  auto listEdges = [=](int t) {
    for (int k = 0; k < 3; ++k) {
      // Triangle 2 with the vertices 7, 4, 9 gives (4, 7, 6), (4, 9, 7) and (7, 9, 8).
      auto [low, high] = std::minmax(indices[3 * t + k], indices[3 * t + (k + 1) % 3]);
      edges[3 * t + k] = {low, high, 3 * t + k};
    }
  };
  return Core::ScheduleParallel(listEdges, triangles, dependency);
}

rt::NativeArray<int> ComputeEdgeNeighbors(Edges edges, rt::Allocator allocator) {
  rt::ScopedArray neighbors(rt::NativeArray<int>(edges.GetLength(), allocator));
  // 12 edges are padded to 16, so the buffer gets 32 places: one half to read and one to write in
  // each pass.
  rt::ScopedArray<rt::Vector3Int> buffer(2 * static_cast<int>(std::bit_ceil(edges.size())));
  ComputeEdgeNeighborsAsync(edges, buffer, neighbors).Complete();
  return neighbors.Keep();
}

rt::JobHandle ComputeEdgeNeighborsAsync(Edges edges, Edges buffer, rt::NativeArray<int> neighbors,
                                        const rt::JobHandle& dependency) {
  int count = edges.GetLength(), padded = static_cast<int>(std::bit_ceil(edges.size()));
  if (count < 2 || buffer.GetLength() / 2 < padded) throw rt::IndexOutOfRangeException();
  rt::JobHandle last = NativeArrayExtension::SetValuesAsync(neighbors, 0, count, -1, dependency);
  // The padding sorts behind the real edges, whose vertex numbers are smaller, so `link` can stop
  // at `count`.
  last = rt::JobHandle::Combine(
      last, NativeArrayExtension::CopyAsync(edges, buffer, dependency),
      NativeArrayExtension::SetValuesAsync(buffer, count, padded - count, {INT32_MAX, 0, 0}, dependency));
  // The halves swap roles after each pass. The jobs copy these pointers, so a swap does not
  // disturb a pass already scheduled.
  rt::Vector3Int *read = buffer.data(), *write = read + padded;
  for (int run = 1; run < padded; run *= 2, std::swap(read, write)) {
    auto mergeRuns = [=](int i) {
      const rt::Vector3Int* left = read + 2 * i * run;
      std::ranges::merge(left, left + run, left + run, left + 2 * run, write + 2 * i * run, {}, EndsOf, EndsOf);
    };
    last = Core::ScheduleParallel(mergeRuns, padded / (2 * run), last);
  }
  // Each edge writes only its own entry, so that three triangles at one edge cause no race.
  auto link = [=](int i) {
    for (int other : {i - 1, i + 1}) {
      if (other >= 0 && other < count && EndsOf(read[other]) == EndsOf(read[i])) neighbors[read[i].z] = read[other].z;
    }
  };
  return Core::ScheduleParallel(link, count, last);
}

}  // namespace MeshHelper::EdgeHelper

void MeshHelper::SurfaceHelper::ComputeSurfaceJob2D::Execute(int index) const {
  // In a grid 4 wide and 2 high, index 5 is column 2, row 1, with its middle at (0.625, 0.75).
  rt::Vector2 point{(index / height + 0.5f) / width, (index % height + 0.5f) / height};
  surface[index] = {-1, 0, 0};
  for (int t = 0; t < indices.GetLength() / 3; ++t) {
    Math::Triangle2D triangle{positions[indices[3 * t]], positions[indices[3 * t + 1]], positions[indices[3 * t + 2]]};
    if (!triangle.Contain(point)) continue;
    rt::Vector2 local = triangle.ToLocal(point);
    surface[index] = {float(t), local.x, local.y};
    return;
  }
}

void MeshHelper::SurfaceHelper::ComputeSurface(rt::NativeArray<rt::Vector2> positions, rt::NativeArray<int> indices,
                                               int width, int height, rt::NativeArray<rt::Vector3> indexMap) {
  // The product is taken in 64 bits, so that this check also proves that the int product below
  // fits.
  rt::CheckRange(0, int64_t{width} * height, indexMap.GetLength());
  Core::RunParallel(ComputeSurfaceJob2D{positions, indices, indexMap, width, height}, width * height);
}

}  // namespace Corvane::Shape
