#pragma once
#include "engine/jobs/Jobs.h"
#include "engine/jobs/NativeArray.h"
#include "engine/math/Vector.h"

namespace Corvane::Physics {

// Triangles that try to keep their places, edges and areas. A step is a chain of jobs, into which the caller can put
// its own. Copies share the arrays, and exactly one of them is disposed. A body that is too fine and stiff for the
// length of a step becomes a little softer than its settings say; otherwise it would fly apart. It still can where a
// step is more than twice as long as the next.
//
//   body.Apply(dt, ScheduleCollisions(body.velocities, body.Solve(dt))).Complete();
class SoftBody2D {
 public:
  rt::NativeArray<rt::Vector2> originVertices, vertices;
  rt::NativeArray<rt::Vector2> velocities;  // Between Solve and Apply these are the step's displacements.
  rt::NativeArray<float> dynamics;          // It is the caller's; no step reads it.
  rt::NativeArray<int> indices, edges;
  rt::NativeArray<float> areas, edgeLengths;  // These are the values at rest.
  // Each vertex has an inverse mass and a factor on it; with 0, edges and areas do not move the vertex.
  rt::NativeArray<float> weights, dynamicWeights;
  float areaCompilance = 0, edgeCompilance = 0, originCompilance = 0, damping = 0;

  void Initialize(std::span<const rt::Vector2> restVertices, std::span<const int> triangles);
  // Builds everything else from `originVertices` and `indices`.
  void Setup();
  // A step without time does nothing.
  [[nodiscard]] rt::JobHandle Solve(float deltaTime, const rt::JobHandle& dependency = {}) const;
  [[nodiscard]] rt::JobHandle Apply(float deltaTime, const rt::JobHandle& dependency = {}) const;
  void Dispose();

  // Adds a missing pair to a list of pairs that is sorted by x. Returns where a search for a later pair can start.
  static int WriteEdgeIndex(std::vector<int>& list, int start, int x, int y);

 private:
  void ReleaseDerived();
  void Prepare(int vertex, float deltaTime) const;
  void SolveEdge(int edge, float deltaTime) const;
  void ComputeArea() const;
  void SolveArea(int triangle, float deltaTime) const;
  std::array<rt::Vector2, 3> RestAreaGradients(int triangle) const;
  float AreaChange(int triangle, const std::array<rt::Vector2, 3>& gradients,
                   const rt::NativeArray<rt::Vector2>& motion) const;
  void LimitCorrections(float deltaTime) const;
  void EndSolve() const;

  rt::NativeArray<rt::Vector2> m_EdgeDeltas, m_AreaDeltas;
  rt::NativeArray<float> m_SumArea, m_CurrentWeights;
  // The motion against which edges and areas are stiffest, what they make of it, and the part of their corrections
  // that a step can bear.
  rt::NativeArray<rt::Vector2> m_StiffestMotion, m_Response;
  rt::NativeArray<float> m_BearablePart;
  float m_OriginSumArea = 0;
};

// The points of an outline. Copies share them, and exactly one is disposed.
class PointCollider {
 public:
  PointCollider(int capacity, rt::Allocator allocator) : m_Points(capacity, allocator) {}
  int GetPointCount() const { return m_Points.GetLength(); }
  rt::Vector2 GetPoint(int index) const { return m_Points[index]; }
  void SetPoint(int index, rt::Vector2 point) { m_Points[index] = point; }
  void Dispose() { m_Points.Dispose(); }

 private:
  rt::NativeArray<rt::Vector2> m_Points;
};
struct EdgeCollider : PointCollider {
  using PointCollider::PointCollider;
};
struct PolygonCollider : PointCollider {
  using PointCollider::PointCollider;
};

namespace PhysicsCore2D {
// Edge colliders pass through each other: this changes neither.
inline void Collide(const EdgeCollider& first, float firstWeight, const EdgeCollider& second, float secondWeight) {}
}  // namespace PhysicsCore2D

}  // namespace Corvane::Physics
