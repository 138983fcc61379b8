#include "play/rope/internal/VerletRopeSimulationMono.h"

namespace Kestrum::Nimbo::Rope {
namespace {
constexpr size_t kMostColliders = 8;  // around one point
constexpr float kStray = 0.001f;
}  // namespace

rt::Vector3 VerletRopeSimulationMono::GetPosition(int index) const {
  if (index < 0 || index >= _verletRope.segmentLength || _ropeSegments.empty()) return {};
  // New points hang down from the end: in one place they would never part.
  const int last = static_cast<int>(_ropeSegments.size()) - 1, below = std::max(index - last, 0);
  const rt::Vector3 end = _ropeSegments[index - below].posNow;
  return below > 0 ? _verletRope.HangFrom(end, below + 1).back() : end;
}

void VerletRopeSimulationMono::CreateRope(std::span<const rt::Vector3> list) {
  _ropeSegments.clear();
  for (rt::Vector3 position : list) _ropeSegments.push_back({position, position});
  _verletRope.segmentLength = static_cast<int>(list.size());
}

void VerletRopeSimulationMono::CreateRope(int length, rt::Vector3 startPosition) {
  if (length < 0) throw rt::ArgumentOutOfRangeException("length");
  CreateRope(_verletRope.HangFrom(startPosition, length));
}

void VerletRopeSimulationMono::Simulate(float deltaTime) {
  FitLength();
  KeepMomentum();
  ApplyForces(deltaTime);
  if (_ropeSegments.empty()) return;
  for (int i = 0; i < _verletRope.solverIterations; ++i) {
    ApplyControlPoints();
    KeepDistances();
  }
  ApplyControlPoints();
  for (int i = 0; _verletRope.isEnableCollision && i < _verletRope.collisionIterations; ++i) Collide();
}

void VerletRopeSimulationMono::FitLength() {
  const size_t count = std::max(_verletRope.segmentLength, 0);
  if (_ropeSegments.size() > count) _ropeSegments.resize(count);
  while (_ropeSegments.size() < count) {
    const RopeSegment end = _ropeSegments.empty() ? RopeSegment() : _ropeSegments.back();
    const rt::Vector3 place = GetPosition(static_cast<int>(_ropeSegments.size()));
    _ropeSegments.push_back({place, place - (end.posNow - end.posOld)});
  }
}

void VerletRopeSimulationMono::KeepMomentum() {
  for (size_t i = 0; i < _ropeSegments.size(); ++i) {
    RopeSegment& point = _ropeSegments[i];
    const rt::Vector3 velocity = point.posNow - std::exchange(point.posOld, point.posNow);
    if (i == 0) continue;  // It has no momentum.
    // Every second point strays a little from its way: in an exact line, a rope would stand on its folds for ever.
    point.posNow += velocity + Cross(velocity, rt::Vector3::Forward()) * (i % 2 ? kStray : -kStray);
  }
}

// A provider may change both lists.
void VerletRopeSimulationMono::ApplyForces(float deltaTime) {
  const auto& providers = _verletRope.GetVerletRopeForces();
  for (size_t i = 0; i < _ropeSegments.size(); ++i) {
    const RopeSegment point = _ropeSegments[i];
    rt::Vector3 force = _verletRope.worldForces;
    for (size_t p = 0; p < providers.size(); ++p)
      if (rt::Ref<IVerletRopeForce> provider = providers[p]) force += provider->GetForce(point, force);
    if (i < _ropeSegments.size()) _ropeSegments[i].posNow += force * (deltaTime * deltaTime);
  }
}

void VerletRopeSimulationMono::ApplyControlPoints() {
  _isAttachStartPoint = _isAttachEndPoint = false;
  for (const VerletRopeAttach& attach : _verletRope._verletRopeAttaches) {
    bool isStart = attach.attachMode == AttachMode::AttachStart;
    (isStart ? _isAttachStartPoint : _isAttachEndPoint) = true;
    if (attach.controlPoint)
      (isStart ? _ropeSegments.front() : _ropeSegments.back()).posNow = attach.controlPoint->GetPosition();
  }
}

void VerletRopeSimulationMono::KeepDistances() {
  const float rest = _verletRope.ropeSegLen, least = std::max(_verletRope.constraintErrorValue, 0.0f);
  for (size_t i = 0; i + 1 < _ropeSegments.size(); ++i) {
    rt::Vector3 &a = _ropeSegments[i].posNow, &b = _ropeSegments[i + 1].posNow;
    rt::Vector3 way = a - b;
    float squared = way.SqrMagnitude();
    if (squared <= least || squared == rest * rest) continue;
    float length = std::sqrt(squared);
    rt::Vector3 half = way * ((length - rest) / length * 0.5f);
    a -= half;
    b += half;
  }
}

// The rope begins inside that, and is to come out on its own way.
bool VerletRopeSimulationMono::IsTiedTo(const rt::Collider& collider) const {
  return std::ranges::any_of(_verletRope._verletRopeAttaches, [&](const VerletRopeAttach& attach) {
    if (!attach.controlPoint || !attach.controlPoint->IsChildOf(collider.GetTransform())) return false;
    return collider.ClosestPoint(attach.controlPoint->GetPosition()) == attach.controlPoint->GetPosition();
  });
}

void VerletRopeSimulationMono::Collide() {
  const float radius = _verletRope.collisionRadius;
  for (size_t i = _isAttachStartPoint; i + _isAttachEndPoint < _ropeSegments.size(); ++i) {
    rt::Vector3& point = _ropeSegments[i].posNow;
    const rt::Vector3 before = point;
    rt::Physics::OverlapSphereInto(_colliders, kMostColliders, before, radius, _verletRope.collisionLayerMask);
    for (const rt::Ref<rt::Collider>& collider : _colliders) {
      rt::Vector3 outside = point, closest = collider->ClosestPoint(outside);
      if (closest == outside) {
        if (IsTiedTo(*collider)) continue;
        // It goes out on the side where it has come in. One that was inside before stays until it is pulled out.
        outside = _ropeSegments[i].posOld, closest = collider->ClosestPoint(outside);
      } else if ((closest - before).SqrMagnitude() >= radius * radius) {
        continue;
      }
      // Not back to where it was: a tight rope slides over what it lies on.
      const rt::Vector3 out = (outside - closest).Normalized();
      point += out * (radius - Dot(point - closest, out));
    }
  }
  _colliders.clear();
}

}  // namespace Kestrum::Nimbo::Rope
