#include "play/mini-parts/FlexContainerSimulator.h"

#include <mutex>

#include "engine/math/Polygon.h"
#include "engine/tasks/Threads.h"
#include "rendering/corvane/math/Segment.h"
#include "rendering/corvane/mesh/TrianglulationMesh.h"

namespace App::Main::TinyModule {
namespace {

constexpr float kSmallestTriangle = 0.01f;
constexpr float kSamePlace = 0.0001f;

int FindNearest(const std::vector<rt::Vector2>& vertices, rt::Vector2 point) {
  int nearest = 0;
  for (int i = 1; i < std::ssize(vertices) && Distance(vertices[nearest], point) >= 0.000001f; ++i)
    if (Distance(vertices[i], point) < Distance(vertices[nearest], point)) nearest = i;
  return nearest;
}

}  // namespace

struct FlexContainerSimulator::Plan {
  std::vector<rt::Vector2> vertices;
  std::vector<int> indices;
  std::vector<int> indexMap;
};

// What the simulator shares with its workers.
struct FlexContainerSimulator::Body {
  std::recursive_mutex finishing;  // A worker holds it until its callback has returned. It is taken before `mutex`.
  std::mutex mutex;
  Corvane::Physics::SoftBody2D core;
  std::vector<int> IndexMap;  // each anchor's vertex
  bool isReady = false, isDisposed = false;
};

FlexContainerSimulator::FlexContainerSimulator(const std::vector<Config>& configs,
                                               std::vector<rt::Ref<rt::CircleCollider2D>> babyColliders)
    : _anchors(configs), _colliders(std::move(babyColliders)), _body(std::make_shared<Body>()) {
  std::erase_if(_anchors, [](const Config& config) { return !config.trs; });
}

std::vector<rt::Vector2> FlexContainerSimulator::GetOutline() const {
  std::vector<rt::Vector2> outline;
  for (const Config& anchor : _anchors) outline.push_back(anchor.trs->GetPosition().XY());
  return outline;
}

void FlexContainerSimulator::Intialize(int samples, rt::Action<> callback, rt::CancelToken token) {
  auto makePlan = [samples, outline = GetOutline()] {
    // Anchors at one place share a vertex: triangles without an area would tear the body apart.
    Plan plan;
    std::vector<rt::Vector2> corners;
    for (rt::Vector2 anchor : outline) {
      if (corners.empty() || Distance(corners[FindNearest(corners, anchor)], anchor) > kSamePlace)
        corners.push_back(anchor);
      plan.indexMap.push_back(FindNearest(corners, anchor));
    }
    Corvane::Shape::TrianglulationMesh mesh(corners);
    for (int i = 0; i < samples; ++i) mesh.Subdivide(kSmallestTriangle);
    mesh.GetVertices(plan.vertices);
    mesh.GetIndices(plan.indices);
    return plan;
  };
  Build(makePlan, callback, token);
}

void FlexContainerSimulator::Intialize(const rt::Ref<rt::MeshFilter>& baseMesh, rt::Action<> callback,
                                       rt::CancelToken token) {
  const rt::Mesh& mesh = *baseMesh->mesh;
  if (mesh.GetVertexCount() == 0) throw rt::ArgumentException("The mesh has no vertices", "baseMesh");
  auto makePlan = [vertices = mesh.GetVertices(), indices = mesh.GetTriangles(),
                   toWorld = baseMesh->GetTransform()->GetLocalToWorldMatrix(), outline = GetOutline()] {
    Plan plan{.indices = indices};
    for (rt::Vector3 vertex : vertices) plan.vertices.push_back(toWorld.MultiplyPoint3x4(vertex).XY());
    for (rt::Vector2 anchor : outline) plan.indexMap.push_back(FindNearest(plan.vertices, anchor));
    return plan;
  };
  Build(makePlan, callback, token);
}

void FlexContainerSimulator::Build(std::function<Plan()> makePlan, rt::Action<> callback, rt::CancelToken token) {
  auto work = [body = _body, anchors = _anchors, makePlan, callback] {
    const Plan plan = makePlan();
    std::lock_guard finishing(body->finishing);
    std::unique_lock lock(body->mutex);
    if (body->isDisposed) return;
    body->isReady = false;
    body->core.Initialize(plan.vertices, plan.indices);
    body->IndexMap = plan.indexMap;
    for (size_t i = 0; i < anchors.size(); ++i) {
      body->core.dynamicWeights[plan.indexMap[i]] = anchors[i].weight;
      body->core.dynamics[plan.indexMap[i]] = anchors[i].dynamic;
    }
    body->isReady = true;
    lock.unlock();
    if (callback) callback();
  };
  rt::RunOnWorker(std::move(work), token).Forget();
}

void FlexContainerSimulator::Simulate(float deltaTime) {
  std::lock_guard lock(_body->mutex);
  if (!_body->isReady) throw rt::InvalidOperationException("The container has no body");
  if (!std::isfinite(deltaTime)) throw rt::ArgumentOutOfRangeException("deltaTime");
  const float step = 1.0f / float(_fps);
  _timer += deltaTime;
  if (_timer < step) return;

  Corvane::Physics::SoftBody2D& core = _body->core;
  core.areaCompilance = _areaCompilance;
  core.edgeCompilance = _edgeCompilance;
  core.originCompilance = _originCompilance;
  core.damping = _damping;
  for (size_t i = 0; i < _anchors.size(); ++i)
    if (_anchors[i].trs) core.vertices[_body->IndexMap[i]] = _anchors[i].trs->GetPosition().XY();
  std::vector<rt::Vector2> outline;
  for (int vertex : _body->IndexMap) outline.push_back(core.vertices[vertex]);
  _circles.clear();
  for (const auto& collider : _colliders) {
    if (!collider || !collider->IsActiveAndEnabled()) continue;
    const rt::Transform& place = *collider->GetTransform();
    const rt::Vector3 center = place.TransformPoint({collider->offset.x, collider->offset.y, 0});
    // One that a quick finger has torn out may come back in.
    if (!rt::Surrounds(outline, center.XY())) continue;
    _circles.push_back({center.x, center.y, collider->radius * std::abs(place.GetLossyScale().x)});
  }

  rt::JobHandle steps;
  for (; _timer > step; _timer -= step) steps = core.Apply(step, ScheduleCollisions(core.Solve(step, steps)));
  steps.Complete();
  for (size_t i = 0; i < _anchors.size(); ++i) {
    rt::Vector2 vertex = core.vertices[_body->IndexMap[i]];
    if (const auto& anchor = _anchors[i].trs) anchor->SetPosition({vertex.x, vertex.y, anchor->GetPosition().z});
  }
}

// Lets no part of the outline come nearer to a circle than its edge. An outline that was only pushed out once it lay
// inside would tremble.
rt::JobHandle FlexContainerSimulator::ScheduleCollisions(const rt::JobHandle& dependency) const {
  auto collide = [this] {
    const auto& core = _body->core;
    // A pinned anchor holds its vertex, also away from where that was at rest.
    for (int vertex : _body->IndexMap)
      if (core.dynamicWeights[vertex] == 0) core.velocities[vertex] = {};
    for (size_t i = 0; i < _anchors.size(); ++i) {
      const int a = _body->IndexMap[i], b = _body->IndexMap[(i + 1) % _anchors.size()];
      const Corvane::Math::Segment2D piece{core.vertices[a], core.vertices[b]};
      for (rt::Vector3 circle : _circles) {
        const float along = rt::Clamp01(piece.GetNormalizedProjectedLength(circle.XY())), back = 1 - along;
        const rt::Vector2 away = Lerp(piece.A, piece.B, along) - circle.XY();
        const float distance = away.Magnitude();
        const rt::Vector2 motion = Lerp(core.velocities[a], core.velocities[b], along);
        const float missing = circle.z - distance - Dot(motion, away) / distance;
        if (!(missing > 0)) continue;
        // The nearer end takes more of it.
        const rt::Vector2 push = away * (missing / distance / (along * along + back * back));
        core.velocities[a] += push * (back * core.dynamicWeights[a]);
        core.velocities[b] += push * (along * core.dynamicWeights[b]);
      }
    }
  };
  return rt::Schedule(collide, dependency);
}

void FlexContainerSimulator::Dispose() {
  std::lock_guard finishing(_body->finishing);
  std::lock_guard lock(_body->mutex);
  _body->core.Dispose();
  _body->IndexMap.clear();
  _body->isReady = false;
  _body->isDisposed = true;
}

Corvane::Physics::SoftBody2D FlexContainerSimulator::GetCore() const {
  std::lock_guard lock(_body->mutex);
  return _body->core;
}

}  // namespace App::Main::TinyModule
