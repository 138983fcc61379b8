/*
 * Steps a triangle mesh as a graph of jobs that gathers displacements before it moves a vertex.
 * Solve turns velocities into displacements, lets edges and areas write corrections to separate
 * arrays, and adds them up scaled by what the step can bear. Apply then moves the vertices and
 * turns the displacements back into velocities. So one Apply with the same deltaTime has to follow
 * each Solve, and jobs must be complete before Setup or Dispose frees the arrays they share.
 */
#include "rendering/corvane/physics/SoftBody2D.h"

#include "rendering/corvane/core/NativeArrayExtension.h"
#include "rendering/corvane/math/Triangle.h"

namespace Corvane::Physics {

constexpr auto kPersistent = rt::Allocator::Persistent;

static Math::Triangle2D TriangleOf(const SoftBody2D& body, int t) {
  return {body.vertices[body.indices[3 * t]], body.vertices[body.indices[3 * t + 1]],
          body.vertices[body.indices[3 * t + 2]]};
}

void SoftBody2D::Initialize(std::span<const rt::Vector2> restVertices, std::span<const int> triangles) {
  // The new array is filled before the old one is disposed, so the spans may point into the body's
  // present arrays.
  std::exchange(originVertices, rt::NativeArray<rt::Vector2>(restVertices, kPersistent)).Dispose();
  std::exchange(indices, rt::NativeArray<int>(triangles, kPersistent)).Dispose();
  Setup();
}

// The result is the last pair seen with a smaller x, so a later search still meets the whole run
// of an equal x, but not one of a smaller x. With the list 0 1, 1 2, adding 0 2 from 0 gives 0 1,
// 0 2, 1 2 and returns 0. Looking for 1 2 from there finds it and returns 2.
int SoftBody2D::WriteEdgeIndex(std::vector<int>& list, int start, int x, int y) {
  rt::CheckRange(start, 0, list.size());
  int at = start;
  for (; at + 1 < std::ssize(list) && list[at] <= x; at += 2) {
    if (list[at] < x) start = at;
    if (list[at] == x && list[at + 1] == y) return start;
  }
  list.insert(list.begin() + at, {x, y});
  return start;
}

void SoftBody2D::Setup() {
  ReleaseDerived();
  int count = originVertices.GetLength(), triangles = indices.GetLength() / 3;
  vertices = {originVertices, kPersistent};
  velocities = {count, kPersistent};
  for (auto* array : {&dynamics, &dynamicWeights, &weights, &m_CurrentWeights}) *array = {count, kPersistent};
  std::ranges::fill(dynamics, 1);
  std::ranges::fill(dynamicWeights, 1);
  areas = {triangles, kPersistent};
  m_OriginSumArea = 0;
  std::vector<int> pairs;
  for (int t = 0; t < triangles; ++t) {
    // The small addition keeps a flat triangle's area from being zero, by which the next lines
    // divide.
    m_OriginSumArea += areas[t] = TriangleOf(*this, t).GetArea() + 1e-6f;
    std::array corners{indices[3 * t], indices[3 * t + 1], indices[3 * t + 2]};
    std::ranges::sort(corners);
    // A triangle of area 0.5 adds 3 / 0.5 = 6 to the inverse mass of its corners.
    for (int corner : corners) weights[corner] += 3 / areas[t];
    int start = 0;
    // Sorted corners give a shared edge the same pair in both triangles. The pairs come with x
    // ascending, as the passed-on start requires.
    for (auto [a, b] : {std::pair{0, 1}, {0, 2}, {1, 2}}) start = WriteEdgeIndex(pairs, start, corners[a], corners[b]);
  }
  edges = {pairs, kPersistent};
  edgeLengths = {edges.GetLength() / 2, kPersistent};
  for (int e = 0; e < edgeLengths.GetLength(); ++e)
    edgeLengths[e] = Distance(vertices[edges[2 * e]], vertices[edges[2 * e + 1]]);
  m_EdgeDeltas = {edges.GetLength(), kPersistent};
  m_AreaDeltas = {indices.GetLength(), kPersistent};
  m_SumArea = {1, kPersistent};
  // LimitCorrections takes a zero here as a sign that it has no estimate yet.
  m_BearablePart = {1, kPersistent};
  m_Response = {count, kPersistent};
  m_StiffestMotion = {count, kPersistent};
  // The start is uneven on purpose: vertices 0, 1 and 2 get (-6, -5), (1, 0) and (-5, 5). If they
  // all moved alike, no edge or area would change and the iteration would have nothing to grow.
  for (int i = 0; i < count; ++i) m_StiffestMotion[i] = {float(i * 7 % 13 - 6), float(i * 5 % 11 - 5)};
}

// Each job has its own copy of the body, so the coefficients are those of this moment.
rt::JobHandle SoftBody2D::Solve(float deltaTime, const rt::JobHandle& dependency) const {
  if (!(deltaTime > 0) || !vertices.IsCreated()) return dependency;
  auto prepared =
      Core::ScheduleParallel([*this, deltaTime](int i) { Prepare(i, deltaTime); }, vertices.GetLength(), dependency);
  auto edgesSolved =
      Core::ScheduleParallel([*this, deltaTime](int e) { SolveEdge(e, deltaTime); }, edgeLengths.GetLength(), prepared);
  auto summed = rt::Schedule([*this] { ComputeArea(); }, prepared);
  auto areasSolved =
      Core::ScheduleParallel([*this, deltaTime](int t) { SolveArea(t, deltaTime); }, areas.GetLength(), summed);
  // This can run beside the edge and area jobs, because it reads the shape at rest and the current
  // weights but neither velocities nor corrections. EndSolve waits for all three.
  auto limited = rt::Schedule([*this, deltaTime] { LimitCorrections(deltaTime); }, prepared);
  return rt::Schedule([*this] { EndSolve(); }, rt::JobHandle::Combine(edgesSolved, areasSolved, limited));
}

void SoftBody2D::Prepare(int i, float deltaTime) const {
  Math::Segment2D leash{vertices[i], originVertices[i]};
  // The vertex has weight 1 and its origin 0, so only the vertex is pulled. Its own weight plays
  // no part: one with a dynamic weight of 0 is still drawn home.
  leash.ToLength(0, 1, 0, originCompilance, deltaTime);
  velocities[i] = velocities[i] * deltaTime + (leash.A - vertices[i]);
  m_CurrentWeights[i] = weights[i] * dynamicWeights[i];
}

void SoftBody2D::SolveEdge(int e, float deltaTime) const {
  int a = edges[2 * e], b = edges[2 * e + 1];
  Math::Segment2D edge{vertices[a], vertices[b]};
  edge.ToLength(edgeLengths[e], m_CurrentWeights[a], m_CurrentWeights[b], edgeCompilance, deltaTime);
  m_EdgeDeltas[2 * e] = edge.A - vertices[a];
  m_EdgeDeltas[2 * e + 1] = edge.B - vertices[b];
}

void SoftBody2D::ComputeArea() const {
  m_SumArea[0] = 0;
  for (int t = 0; t < areas.GetLength(); ++t) m_SumArea[0] += TriangleOf(*this, t).GetArea();
}

void SoftBody2D::SolveArea(int t, float deltaTime) const {
  auto weight = [&](int k) { return m_CurrentWeights[indices[3 * t + k]]; };
  Math::Triangle2D before = TriangleOf(*this, t), after = before;
  // A squeezed body makes its triangles aim above their areas at rest. With a total of 4 at rest
  // and 2 now, one of 0.5 aims at 1. Without a positive total, the corrections below become zero
  // instead of keeping those of the last step.
  if (m_SumArea[0] > 0)
    after.ToArea(areas[t] * (m_OriginSumArea / m_SumArea[0]), weight(0), weight(1), weight(2), areaCompilance,
                 deltaTime);
  for (int k = 0; k < 3; ++k) m_AreaDeltas[3 * t + k] = after[k] - before[k];
}

// How the corners of a triangle at rest change its area.
std::array<rt::Vector2, 3> SoftBody2D::RestAreaGradients(int t) const {
  const auto corner = [&](int k) { return originVertices[indices[3 * t + k % 3]]; };
  const rt::Vector2 first = corner(1) - corner(0), second = corner(2) - corner(0);
  // The sign follows the winding, so a gradient points to where the area grows. For (0, 0), (1,
  // 0), (0, 1) the first is (-0.5, -0.5), and moving that corner by (-0.2, 0) adds 0.1.
  const float half = first.x * second.y < first.y * second.x ? -0.5f : 0.5f;
  std::array<rt::Vector2, 3> gradients;
  for (int k = 0; k < 3; ++k) {
    const rt::Vector2 opposite = corner(k + 2) - corner(k + 1);
    gradients[k] = rt::Vector2{-opposite.y, opposite.x} * half;
  }
  return gradients;
}

float SoftBody2D::AreaChange(int t, const std::array<rt::Vector2, 3>& gradients,
                             const rt::NativeArray<rt::Vector2>& motion) const {
  float change = 0;
  for (int k = 0; k < 3; ++k) change += Dot(motion[indices[3 * t + k]], gradients[k]);
  return change;
}

// Every edge and triangle corrects its corners as if it were alone. Where many meet, the sum overshoots, and when it
// does so by more than the damping takes away, each step swings wider than the last. The overshoot is the largest
// eigenvalue of the corrections around the shape at rest. Power iteration finds it, and a step refines the last result.
void SoftBody2D::LimitCorrections(float deltaTime) const {
  constexpr int kFirstRounds = 30;
  const float perStep = 1 / (deltaTime * deltaTime);
  const auto& motion = m_StiffestMotion;
  const auto& weight = m_CurrentWeights;
  float stiffness = 0;
  for (int round = m_BearablePart[0] > 0 ? 1 : kFirstRounds; round > 0; --round) {
    std::ranges::fill(m_Response, rt::Vector2());
    for (int e = 0; e < edgeLengths.GetLength(); ++e) {
      const int a = edges[2 * e], b = edges[2 * e + 1];
      const float sum = weight[a] + weight[b] + edgeCompilance * perStep;
      if (!(edgeLengths[e] > 0 && sum > 0)) continue;
      const rt::Vector2 along = (originVertices[a] - originVertices[b]) / edgeLengths[e];
      // With weights 6 and 6 and no compliance, ends that part by 1 get a response of 0.5 each. It
      // is the motion that a correction takes away, hence the opposite sign to the one in
      // SolveEdge.
      const rt::Vector2 change = along * (Dot(motion[a] - motion[b], along) / sum);
      m_Response[a] += change * weight[a];
      m_Response[b] -= change * weight[b];
    }
    // When the body swells, each triangle is to become smaller by its share.
    float swelling = 0;
    for (int t = 0; t < areas.GetLength(); ++t) swelling += AreaChange(t, RestAreaGradients(t), motion);
    for (int t = 0; t < areas.GetLength(); ++t) {
      const int* corners = &indices[3 * t];
      const std::array gradients = RestAreaGradients(t);
      // This is SolveArea's goal to first order. If a body of area 4 swells by 0.8, a triangle of
      // 0.5 is to shrink by 0.5 / 4 * 0.8 = 0.1.
      const float change = AreaChange(t, gradients, motion) + areas[t] / m_OriginSumArea * swelling;
      float sum = areaCompilance * perStep;
      for (int k = 0; k < 3; ++k) sum += weight[corners[k]] * gradients[k].SqrMagnitude();
      if (!(sum > 0)) continue;
      for (int k = 0; k < 3; ++k) m_Response[corners[k]] += gradients[k] * (change / sum * weight[corners[k]]);
    }
    float before = 0, after = 0;
    for (int i = 0; i < weight.GetLength(); ++i) {
      if (!(weight[i] > 0)) continue;
      before += motion[i].SqrMagnitude() / weight[i];
      after += m_Response[i].SqrMagnitude() / weight[i];
    }
    if (!(after > 0)) {  // Nothing is free to move, so the first estimate is still to be made.
      m_BearablePart[0] = 0;
      return;
    }
    stiffness = std::sqrt(after / before);
    // Scaling to length 1 keeps the numbers in range over many steps, since the next step goes on
    // from this motion.
    for (int i = 0; i < weight.GetLength(); ++i) motion[i] = m_Response[i] / std::sqrt(after);
  }
  const float pullToOrigin = 1 / (1 + originCompilance * perStep);
  // The body is a little stiffer while it is out of shape, which only damping takes the energy of. Where something
  // presses on it, it must not overshoot at all, or it would tremble there.
  const float margin = rt::Lerp(0.1f, 0.25f, 5 * damping);
  // A step that keeps 1 - damping of its displacement stays bounded while the total pull is below
  // 4 - 2 * damping, and the origin uses up part of that. Without damping, with an origin
  // compliance of 0.001 and steps of 1/60, the pull is 1 / 4.6 = 0.217, so 0.1 * 3.783 = 0.378 is
  // bearable. A stiffness of 1.5 then leaves a part of about 0.25.
  const float bearable = margin * (4 - 2 * rt::Clamp01(damping) - pullToOrigin);
  m_BearablePart[0] = stiffness > bearable ? bearable / stiffness : 1;
}

// This runs as one job, because edges and triangles that share a vertex add to the same element.
void SoftBody2D::EndSolve() const {
  const float part = m_BearablePart[0];
  for (int k = 0; k < edges.GetLength(); ++k) velocities[edges[k]] += m_EdgeDeltas[k] * part;
  for (int k = 0; k < indices.GetLength(); ++k) velocities[indices[k]] += m_AreaDeltas[k] * part;
}

// Without any, the smallest push would grow until it tears the body apart.
constexpr float kLeastDamping = 0.05f;

rt::JobHandle SoftBody2D::Apply(float deltaTime, const rt::JobHandle& dependency) const {
  if (!(deltaTime > 0)) return dependency;
  auto move = [vertices = vertices, velocities = velocities,
               velocityFactor = rt::Clamp01(1 - std::max(damping, kLeastDamping)) / deltaTime](int i) {
    vertices[i] += velocities[i];
    velocities[i] *= velocityFactor;
  };
  return Core::ScheduleParallel(move, vertices.GetLength(), dependency);
}

// The origin vertices and indices stay, as Setup rebuilds the rest from them.
void SoftBody2D::ReleaseDerived() {
  NativeArrayExtension::Release(vertices, velocities, dynamics, edges, areas, edgeLengths, weights, dynamicWeights,
                                m_EdgeDeltas, m_AreaDeltas, m_SumArea, m_CurrentWeights, m_StiffestMotion, m_Response,
                                m_BearablePart);
}

void SoftBody2D::Dispose() {
  NativeArrayExtension::Release(originVertices, indices);
  ReleaseDerived();
}

}  // namespace Corvane::Physics
