/*
 * Steps a body of tetrahedra by moving positions first and deriving velocities from them last.
 * Initialize records the values at rest and the slots for corrections. MoveVertices saves the old
 * positions and moves on, the two solvers pull edges and volumes back towards rest, and
 * UpdateVertices turns the total change into velocity. Both solvers compute their corrections in
 * parallel from unchanged positions, and ApplyMeans moves the vertices afterwards.
 */
#include "rendering/corvane/physics/SoftBody.h"

#include "rendering/corvane/core/NativeArrayExtension.h"
#include "rendering/corvane/math/Segment.h"

namespace Corvane::Physics {

constexpr auto kPersistent = rt::Allocator::Persistent;

void SoftBody::Initialize(const Shape::TetrahedronMesh& source) {
  // The clone is made before Dispose, so the source may be the body's own mesh.
  Shape::TetrahedronMesh copy = source.Clone();
  Dispose();
  mesh = copy;
  int count = mesh.GetNumVertices();
  tetrahedronVolumes = {mesh.GetNumTetrahedrons(), kPersistent};
  Core::RunParallel([this](int t) { tetrahedronVolumes[t] = mesh.GetVolume(t); }, mesh.GetNumTetrahedrons());
  tetrahedronWeights = {count, kPersistent};
  for (int k = 0; k < 4 * mesh.GetNumTetrahedrons(); ++k) {
    // A vertex shared by two tetrahedra of volume 2 gets 4 / 2 + 4 / 2 = 4. Flat ones add nothing,
    // which avoids a division by zero.
    if (float volume = tetrahedronVolumes[k / 4]; volume > 0) tetrahedronWeights[mesh.indices[k]] += 4 / volume;
  }
  ComputeIndexMap(mesh.indices, tetrahedronVertexIndices, tetrahedronNumVertices, tetrahedronIndexMap);
  tetrahedronEdgeLengths = {mesh.GetNumEdges(), kPersistent};
  Core::RunParallel([this](int e) { tetrahedronEdgeLengths[e] = mesh.GetEdgeLength(e); }, mesh.GetNumEdges());
  ComputeIndexMap(mesh.edgeIndices, tetrahedronEdgeVertexIndices, tetrahedronEdgeNumVertices, tetrahedronEdgeIndexMap);
  isFixed = {count, kPersistent};
  velocities = {count, kPersistent};
  previousVertices = {mesh.vertices, kPersistent};
  originVertices = {mesh.vertices, kPersistent};
}

// Indices 0, 2, 2, 1 give the counts 1, 1, 2 and the first slots 0, 1, 2. The map is then 0, 2, 3,
// 1, or has 2 and 3 swapped, as the threads decide the order within a vertex.
void SoftBody::ComputeIndexMap(rt::NativeArray<int> indices, rt::NativeArray<int>& vertexIndices,
                               rt::NativeArray<int>& numVertices, rt::NativeArray<int>& indexMap) const {
  vertexIndices = {mesh.GetNumVertices(), kPersistent};
  numVertices = {mesh.GetNumVertices(), kPersistent};
  indexMap = {indices.GetLength(), kPersistent};
  Core::RunParallel([&](int k) { indexMap[k] = rt::AtomicAdd(numVertices[indices[k]], 1); }, indices.GetLength());
  std::exclusive_scan(numVertices.begin(), numVertices.end(), vertexIndices.begin(), 0);
  Core::RunParallel([&](int k) { indexMap[k] += vertexIndices[indices[k]]; }, indices.GetLength());
}

// isFixed must not change between this and UpdateVertices. A pinned vertex keeps an old
// previousVertices here, and if it were free there, the difference would count as speed.
void SoftBody::MoveVertices(float deltaTime) {
  auto move = [&](int i) {
    if (isFixed[i] == 1) return;
    previousVertices[i] = mesh.vertices[i];
    mesh.vertices[i] += (velocities[i] + gravity * deltaTime) * deltaTime;
  };
  Core::RunParallel(move, mesh.GetNumVertices());
}

void SoftBody::SolveTetrahedronEdges(float deltaTime) {
  if (!(deltaTime > 0)) return;
  rt::ScopedArray<rt::Vector3> corrections(mesh.edgeIndices.GetLength());
  auto solve = [&](int e) {
    int a = mesh.edgeIndices[2 * e], b = mesh.edgeIndices[2 * e + 1];
    Math::Segment edge{mesh.vertices[a], mesh.vertices[b]};
    edge.ToLength(tetrahedronEdgeLengths[e], GetWeight(a), GetWeight(b), edgeCompilance, deltaTime);
    corrections[tetrahedronEdgeIndexMap[2 * e]] = edge.A - mesh.vertices[a];
    corrections[tetrahedronEdgeIndexMap[2 * e + 1]] = edge.B - mesh.vertices[b];
  };
  Core::RunParallel(solve, mesh.GetNumEdges());
  ApplyMeans(corrections, tetrahedronEdgeVertexIndices, tetrahedronEdgeNumVertices);
}

void SoftBody::SolveTetrahedronVolumes(float deltaTime) {
  if (!(deltaTime > 0)) return;
  rt::ScopedArray<rt::Vector3> corrections(mesh.indices.GetLength());
  auto solve = [&](int t) {
    auto weight = [&](int k) { return GetWeight(mesh.indices[4 * t + k]); };
    rt::Vector4 weights{weight(0), weight(1), weight(2), weight(3)};
    // With four immovable corners there is nothing to solve. Their slots still count in the mean,
    // so they have to hold zero.
    if (weights == rt::Vector4()) return;
    Math::Tetrahedron before = mesh.GetTetrahedron(t), after = before;
    after.ToVolume(tetrahedronVolumes[t], weights, volumeCompilance, deltaTime);
    for (int k = 0; k < 4; ++k) corrections[tetrahedronIndexMap[4 * t + k]] = after[k] - before[k];
  };
  Core::RunParallel(solve, mesh.GetNumTetrahedrons());
  ApplyMeans(corrections, tetrahedronVertexIndices, tetrahedronNumVertices);
}

// The mean keeps a vertex where many edges meet from overshooting: pulls of 3, 0 and 0 move it by
// 1. A vertex without slots is skipped, as 0 / 0 would spoil its position.
void SoftBody::ApplyMeans(rt::NativeArray<rt::Vector3> corrections, rt::NativeArray<int> firstSlots,
                          rt::NativeArray<int> slotCounts) {
  auto apply = [&](int i) {
    const rt::Vector3* first = corrections.data() + firstSlots[i];
    if (int count = slotCounts[i]) mesh.vertices[i] += std::accumulate(first, first + count, rt::Vector3()) / count;
  };
  Core::RunParallel(apply, mesh.GetNumVertices());
}

// Corrections count as motion too. A change of 0.2 in a step of 0.1 with damping 0.1 gives 0.2 *
// 0.9 / 0.1 = 1.8.
void SoftBody::UpdateVertices(float deltaTime) {
  if (!(deltaTime > 0)) return;
  auto update = [&](int i) {
    // One that is let go starts from rest, not with the speed at which it was caught.
    velocities[i] = isFixed[i] == 1 ? rt::Vector3()
                                    : (mesh.vertices[i] - previousVertices[i]) * (1 - damping) / deltaTime;
  };
  Core::RunParallel(update, mesh.GetNumVertices());
}

void SoftBody::Dispose() {
  mesh.Dispose();
  NativeArrayExtension::Release(originVertices, previousVertices, velocities, isFixed);
  DisposeTetraheron();
}

// MoveVertices and UpdateVertices can still run after this, but the solvers need these arrays.
void SoftBody::DisposeTetraheron() {
  NativeArrayExtension::Release(tetrahedronEdgeNumVertices, tetrahedronEdgeVertexIndices, tetrahedronEdgeIndexMap,
                                tetrahedronEdgeLengths, tetrahedronNumVertices, tetrahedronVertexIndices,
                                tetrahedronIndexMap, tetrahedronVolumes, tetrahedronWeights);
}

}  // namespace Corvane::Physics
