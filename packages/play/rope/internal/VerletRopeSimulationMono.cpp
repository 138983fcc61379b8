#include "play/rope/internal/VerletRopeSimulationMono.h"

#include "engine/tasks/Time.h"

namespace Kestrum::Nimbo::Rope {
namespace {
constexpr size_t kMostColliders = 8;  // around one point
constexpr float kStray = 0.001f;
constexpr float kMostDragged = 0.15f;  // in one step, as a share of the rope's length
constexpr float kNear = 1e-4f;
constexpr int kStepsToRest = 50;
}  // namespace

rt::Vector3 VerletRopeSimulationMono::GetPosition(int index) {
  ComeToHooks();
  const int last = static_cast<int>(_ropeSegments.size()) - 1;
  if (index < 0 || index > last) return {};
  const auto hook = index == 0      ? FindHook(AttachMode::AttachStart)
                    : index == last ? FindHook(AttachMode::AttachEnd)
                                    : std::nullopt;
  return hook.value_or(_ropeSegments[index].posNow);
}

void VerletRopeSimulationMono::CreateRope(std::span<const rt::Vector3> list) {
  _ropeSegments.clear();
  for (rt::Vector3 position : list) _ropeSegments.push_back({position, position});
  _verletRope.segmentLength = static_cast<int>(list.size());
  _verletRope._state = VerletRope::State::Lies;
}

void VerletRopeSimulationMono::CreateRope(int length, rt::Vector3 startPosition) {
  if (length < 0) throw rt::ArgumentOutOfRangeException("length");
  std::vector<rt::Vector3> points;
  float side = 1;
  for (; length > 0; --length, startPosition = FindBelow(startPosition, _verletRope.ropeSegLen, side))
    points.push_back(startPosition);
  CreateRope(points);
  _verletRope._state = VerletRope::State::Hangs;
}

void VerletRopeSimulationMono::Simulate(float deltaTime) {
  ComeToHooks();
  _verletRope._state = VerletRope::State::Swings;
  Move(deltaTime);
}

std::optional<rt::Vector3> VerletRopeSimulationMono::FindHook(AttachMode end) const {
  std::optional<rt::Vector3> hook;
  for (const VerletRopeAttach& attach : _verletRope._verletRopeAttaches)
    if (attach.attachMode == end && attach.controlPoint) hook = attach.controlPoint->GetPosition();
  return hook;
}

void VerletRopeSimulationMono::FitLength() {
  const size_t count = std::max(_verletRope.segmentLength, 0);
  if (_ropeSegments.size() > count) _ropeSegments.resize(count);
  float side = 1;
  while (_ropeSegments.size() < count) {
    const RopeSegment end = _ropeSegments.empty() ? RopeSegment() : _ropeSegments.back();
    const rt::Vector3 place = FindBelow(end.posNow, _verletRope.ropeSegLen, side);
    _ropeSegments.push_back({place, place - (end.posNow - end.posOld)});
  }
}

void VerletRopeSimulationMono::ComeToHooks() {
  FitLength();
  const auto start = FindHook(AttachMode::AttachStart), end = FindHook(AttachMode::AttachEnd);
  if (_ropeSegments.empty() || !(start || end)) return;
  using enum VerletRope::State;
  const VerletRope::State state = _verletRope._state;
  const float length = _verletRope.ropeSegLen * CountPieces(), dragged = state == Swings ? length * kMostDragged : 0;
  const auto beyondDrag = [&](rt::Vector3 way) {
    return way * std::max(1 - dragged / std::max(way.Magnitude(), kNear), 0.0f);
  };
  const rt::Vector3 first = _ropeSegments.front().posNow, last = _ropeSegments.back().posNow;
  const rt::Vector3 startWay = beyondDrag(start ? *start - first : *end - last),
                    endWay = end ? beyondDrag(*end - last) : startWay;
  const float farthest = std::max(startWay.Magnitude(), endWay.Magnitude()), apart = Distance(startWay, endWay);
  if (state != Hangs && farthest <= kNear) return;

  std::vector<RopeSegment> carried = _ropeSegments;
  for (size_t i = 0; i < carried.size(); ++i) {
    const rt::Vector3 way = Lerp(startWay, endWay, float(i) / CountPieces());
    carried[i] = {carried[i].posNow + way, carried[i].posOld + way};
  }
  const bool keepsShape = state != Hangs && apart <= (state == Swings ? length / 2 : _verletRope.ropeSegLen);
  // One that swings is dragged past what is in its way, and one that may lie over a wheel is not taken off it.
  const float pulled = length * (state == Swings ? 0.5f : _verletRope.isEnableCollision ? kMostDragged : 0);
  if (keepsShape && HasRoom(carried))
    _ropeSegments = carried;
  else if (state == Hangs || std::max(farthest, apart) > pulled)
    Hang(start, end);
}

void VerletRopeSimulationMono::Hang(std::optional<rt::Vector3> start, std::optional<rt::Vector3> end) {
  if (start && end) {
    const float length = _verletRope.ropeSegLen * CountPieces();
    const float slack = std::sqrt(std::max(length * length - (*end - *start).SqrMagnitude(), 0.0f));
    for (size_t i = 0; i < _ropeSegments.size(); ++i) {
      float way = float(i) / CountPieces(), side = 1;
      const rt::Vector3 place = FindBelow(Lerp(*start, *end, way), slack * std::min(way, 1 - way), side);
      _ropeSegments[i] = {place, place};
    }
  } else {
    CreateRope(_verletRope.segmentLength, start ? *start : *end);
    if (end) std::ranges::reverse(_ropeSegments);
  }
  // It swings out unseen, and loses a tenth of its momentum in each step.
  _verletRope._state = VerletRope::State::Swings;
  for (int step = 0; step < kStepsToRest; ++step) {
    Move(rt::Time::GetPhysicsStep());
    for (RopeSegment& point : _ropeSegments) point.posOld = Lerp(point.posOld, point.posNow, 0.1f);
  }
  _verletRope._state = VerletRope::State::Lies;
}

rt::Vector3 VerletRopeSimulationMono::FindBelow(rt::Vector3 point, float drop, float& side) const {
  const VerletRope& rope = _verletRope;
  const rt::Vector3 pull = rope.worldForces.Normalized(), down = pull == rt::Vector3() ? -rt::Vector3::Up() : pull;
  const auto ground = rope.isEnableCollision ? rt::Physics::Raycast({point, down}, drop + rope.collisionRadius,
                                                                    uint32_t(rope.collisionLayerMask))
                                             : std::nullopt;
  if (!ground) return point + down * drop;
  const float free = std::min(ground->distance - rope.collisionRadius, drop);
  const rt::Vector3 aside = Cross(ground->normal, rt::Vector3::Forward()).Normalized();
  if (Dot(aside, down) * side < -kNear) side = -side;
  return point + down * free + aside * (side * (drop - free));
}

bool VerletRopeSimulationMono::HasRoom(std::span<const RopeSegment> points) const {
  for (size_t i = 1; _verletRope.isEnableCollision && i < points.size(); ++i) {
    const rt::Vector3 from = points[i - 1].posNow, way = points[i].posNow - from;
    if (rt::Physics::Raycast(rt::Ray::Towards(from, way), way.Magnitude(), uint32_t(_verletRope.collisionLayerMask)))
      return false;
  }
  return true;
}

void VerletRopeSimulationMono::Move(float deltaTime) {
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
