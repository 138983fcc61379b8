#include "play/rope/VerletRope.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/Time.h"
#include "play/rope/internal/VerletRopeSimulationMono.h"

namespace Kestrum::Nimbo::Rope {

RT_CLASS(RopeSegment, RT_FIELD(posNow), RT_FIELD(posOld));
RT_CLASS(VerletRopeAttach, RT_FIELD(controlPoint), RT_FIELD(attachMode));
RT_CLASS(IVerletRopeForce);
RT_CLASS(IVerletRopeSimulation);
RT_CLASS(VerletRope, RT_BASES(rt::Behaviour), RT_FIELD(_updateMode), RT_FIELD(ropeSegLen), RT_FIELD(segmentLength),
         RT_FIELD(solverIterations), RT_FIELD(constraintErrorValue), RT_FIELD(worldForces), RT_FIELD(isEnableCollision),
         RT_FIELD(collisionRadius), RT_FIELD(collisionLayerMask), RT_FIELD(collisionIterations),
         RT_FIELD(_verletRopeAttaches).Hidden().With(rt::Serialized),
         RT_FIELD(_presetDatas).Hidden().With(rt::Serialized));
RT_CLASS(UnderwaterDampingForce, RT_BASES(rt::Behaviour, IVerletRopeForce), RT_FIELD(waterSurface));

namespace {

// Returns where a rope that hangs between two hooks is after a share of its length: the share of the straight way from
// hook to hook, and how deep it is below that.
std::pair<float, float> HangBetween(rt::Vector3 hooks, float length, float share) {
  if (hooks.SqrMagnitude() >= length * length) return {share, 0.0f};
  // A catenary y = scale * cosh(x / scale), which runs from `start` over two halves.
  const double level = std::max(std::hypot(hooks.x, hooks.z), length * 0.002f);
  const double steepness = std::max(std::sqrt(length * length - hooks.y * hooks.y) / level, 1.000001);
  double half = 10;
  for (int i = 0; i < 40; ++i) half -= (std::sinh(half) - steepness * half) / (std::cosh(half) - steepness);
  const double start = std::atanh(hooks.y / length) - half, scale = level / (2 * half);
  const double place = std::asinh(std::sinh(start) + share * length / scale), way = (place - start) / (2 * half);
  return {float(way), float(hooks.y * way - scale * (std::cosh(place) - std::cosh(start)))};
}

}  // namespace

IVerletRopeSimulation& VerletRope::GetSimulation() {
  if (!_simulation) {
    _simulation = rt::New<VerletRopeSimulationMono>(*this);
    if (_presetDatas.empty())
      _simulation->CreateRope(segmentLength, {});
    else
      CreateRope(_presetDatas);
  }
  if (_state != State::Swings) ComeToHooks();
  return *_simulation;
}

void VerletRope::ComeToHooks() {
  const auto start = FindPin(AttachMode::AttachStart), end = FindPin(AttachMode::AttachEnd);
  if (!start && !end) return;
  const rt::Vector3 first = _simulation->GetPosition(0), last = _simulation->GetPosition(segmentLength - 1);
  const rt::Vector3 way = start ? *start - first : *end - last;
  const bool reachesEnd = !start || !end || Distance(last + way, *end) <= ropeSegLen;
  const bool keepsShape = std::exchange(_state, State::Lies) == State::Lies && reachesEnd;
  if (keepsShape && way.SqrMagnitude() < 1e-8f) return;
  std::vector<rt::Vector3> points;
  for (int i = 0; i < segmentLength; ++i) points.push_back(_simulation->GetPosition(i) + way);
  _simulation->CreateRope(keepsShape && HasRoom(points) ? points : Hang());
}

void VerletRope::CreateRope(int length, rt::Vector3 startPosition) {
  GetSimulation().CreateRope(length, startPosition);
  _state = State::Hangs;
}

void VerletRope::CreateRope(std::span<const rt::Vector3> arrays) {
  GetSimulation().CreateRope(arrays);
  _state = State::Lies;
}

void VerletRope::OnCreated() {
  if (!_presetDatas.empty()) GetSimulation();
}

bool VerletRope::HasRoom(std::span<const rt::Vector3> points) const {
  for (size_t i = 1; isEnableCollision && i < points.size(); ++i) {
    const rt::Vector3 way = points[i] - points[i - 1];
    if (rt::Physics::Raycast(rt::Ray::Towards(points[i - 1], way), way.Magnitude(), uint32_t(collisionLayerMask)))
      return false;
  }
  return true;
}

float VerletRope::FindRoom(rt::Vector3 point, float most) const {
  if (!isEnableCollision) return most;
  const auto ground =
      rt::Physics::Raycast({point, -rt::Vector3::Up()}, most + collisionRadius, uint32_t(collisionLayerMask));
  return ground ? std::min(std::max(ground->distance - collisionRadius, 0.0f), most) : most;
}

std::vector<rt::Vector3> VerletRope::HangFrom(rt::Vector3 hold, int count) const {
  std::vector<rt::Vector3> points;
  for (int i = 0; i < count; ++i) {
    points.push_back(hold);
    const float drop = FindRoom(hold, ropeSegLen);
    hold += {std::sqrt(ropeSegLen * ropeSegLen - drop * drop), -drop, 0};
  }
  return points;
}

std::vector<rt::Vector3> VerletRope::Hang() const {
  const auto start = FindPin(AttachMode::AttachStart), end = FindPin(AttachMode::AttachEnd);
  std::vector<rt::Vector3> points;
  if (!start || !end) {
    points = HangFrom(start ? *start : *end, segmentLength);
    if (end) std::ranges::reverse(points);
    return points;
  }
  const int pieces = std::max(segmentLength - 1, 1);
  std::vector<rt::Vector3> taut;
  for (int i = 0; i < segmentLength; ++i) {
    const auto [way, drop] = HangBetween(*end - *start, ropeSegLen * float(pieces), float(i) / float(pieces));
    taut.push_back(rt::Lerp(*start, *end, way));
    points.push_back(taut[i] - rt::Vector3::Up() * drop);
  }
  if (HasRoom(points)) return points;
  for (int i = 0; i < segmentLength; ++i)
    points[i] = taut[i] - rt::Vector3::Up() * FindRoom(taut[i], taut[i].y - points[i].y);
  return points;
}

std::optional<rt::Vector3> VerletRope::FindPin(AttachMode end) const {
  std::optional<rt::Vector3> pin;
  for (const VerletRopeAttach& attach : _verletRopeAttaches)
    if (attach.attachMode == end && attach.controlPoint) pin = attach.controlPoint->GetPosition();
  return pin;
}

void VerletRope::OnPhysicsStep() {
  if (_updateMode == UpdateMode::PhysicsStep) Simulate(rt::Time::GetPhysicsStep());
}

void VerletRope::OnDisabled() {
  if (_state == State::Swings) _state = State::Lies;
}

void VerletRope::OnDestroyed() {
  if (_simulation) _simulation->OnDispose();
  _forces.clear();
}

void VerletRope::Simulate(float deltaTime) {
  rt::Ref self(this);
  IVerletRopeSimulation& simulation = GetSimulation();
  _state = State::Swings;
  simulation.Simulate(deltaTime);
}

int VerletRope::GetIndex(float percent) const {
  if (!(percent > 0)) return 0;
  return percent >= 1 ? segmentLength - 1 : rt::ToInt(float(segmentLength) * percent);
}

rt::Vector3 VerletRope::GetPosition(float percent) {
  if (segmentLength <= 0) {
    rt::LogError("点的列表不能为空");
    return {};
  }
  if (!(percent > 0 && percent < 1)) return GetPositionByIndex(GetIndex(percent));
  float place = float(segmentLength - 1) * percent;
  int before = rt::ToInt(place);
  return rt::Lerp(GetPositionByIndex(before), GetPositionByIndex(before + 1), place - float(before));
}

rt::Vector3 VerletRope::GetPositionByIndex(int index) {
  const auto pin = index == 0                   ? FindPin(AttachMode::AttachStart)
                   : index == segmentLength - 1 ? FindPin(AttachMode::AttachEnd)
                                                : std::nullopt;
  return pin ? *pin : GetSimulation().GetPosition(index);
}

std::vector<VerletRopeAttach>::iterator VerletRope::FindAttach(int index) {
  if (index < 0 || index >= std::ssize(_verletRopeAttaches)) throw rt::ArgumentOutOfRangeException("index");
  return _verletRopeAttaches.begin() + index;
}

void VerletRope::RemoveAttachPoint(const VerletRopeAttach& attach) {
  auto found = std::ranges::find(_verletRopeAttaches, attach);
  if (found != _verletRopeAttaches.end()) _verletRopeAttaches.erase(found);
}

void VerletRope::AddForce(const rt::Ref<IVerletRopeForce>& provider) {
  if (std::find(_forces.begin(), _forces.end(), provider) == _forces.end()) _forces.push_back(provider);
}

rt::Vector3 UnderwaterDampingForce::GetForce(RopeSegment ropeSegment, rt::Vector3 force) {
  return -force * std::max(waterSurface - ropeSegment.posNow.y, 0.0f);
}

void UnderwaterDampingForce::OnCreated() {
  if (auto rope = GetComponent<VerletRope>()) rope->AddForce(rt::Ref(this));
}

void UnderwaterDampingForce::OnDestroyed() {
  if (auto rope = GetComponent<VerletRope>()) rope->RemoveForce(rt::Ref(this));
}

}  // namespace Kestrum::Nimbo::Rope
