/*
 * Holds a rope's settings, attachments and forces, and leaves the motion to a simulation object
 * that is created when first needed. Physics steps drive it in one update mode; otherwise Simulate
 * has to be called. Drawers ask for places along the rope by a share between 0 and 1. A force
 * component on the same object adds itself to the rope when created and leaves it when destroyed.
 */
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

// The share of a force that water takes away. All of it or more would lift a rope into a knot.
constexpr float kMostLift = 0.9f;

// Preset segments, if there are some, take precedence over a fresh rope of segmentLength segments.
IVerletRopeSimulation& VerletRope::GetSimulation() {
  if (!_simulation) {
    _simulation = rt::New<VerletRopeSimulationMono>(*this);
    if (_presetDatas.empty())
      _simulation->CreateRope(segmentLength, {});
    else
      _simulation->CreateRope(_presetDatas);
  }
  return *_simulation;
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
  // Keeps the rope alive until the step is over, even if something in it drops the last other
  // reference.
  rt::Ref self(this);
  GetSimulation().Simulate(deltaTime);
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
  // Counts the gaps, not the segments: with 10 segments 0.5 gives 4.5, halfway between 4 and 5.
  // The share is below 1 here, which leaves room for the neighbour.
  float place = float(segmentLength - 1) * percent;
  int before = rt::ToInt(place);
  return rt::Lerp(GetPositionByIndex(before), GetPositionByIndex(before + 1), place - float(before));
}

std::vector<VerletRopeAttach>::iterator VerletRope::FindAttach(int index) {
  if (index < 0 || index >= std::ssize(_verletRopeAttaches)) throw rt::ArgumentOutOfRangeException("index");
  return _verletRopeAttaches.begin() + index;
}

void VerletRope::RemoveAttachPoint(const VerletRopeAttach& attach) {
  // Removes the first equal entry; without one nothing happens.
  auto found = std::ranges::find(_verletRopeAttaches, attach);
  if (found != _verletRopeAttaches.end()) _verletRopeAttaches.erase(found);
}

void VerletRope::AddForce(const rt::Ref<IVerletRopeForce>& provider) {
  if (std::find(_forces.begin(), _forces.end(), provider) == _forces.end()) _forces.push_back(provider);
}

rt::Vector3 UnderwaterDampingForce::GetForce(RopeSegment ropeSegment, rt::Vector3 force) {
  if (!IsActiveAndEnabled()) return {};
  // The share grows with depth: 0.5 below the surface takes away half the force, 0.9 or more takes
  // nine tenths, and above the water it is zero.
  return -force * std::clamp(waterSurface - ropeSegment.posNow.y, 0.0f, kMostLift);
}

void UnderwaterDampingForce::OnCreated() {
  if (auto rope = GetComponent<VerletRope>()) rope->AddForce(rt::Ref(this));
}

void UnderwaterDampingForce::OnDestroyed() {
  if (auto rope = GetComponent<VerletRope>()) rope->RemoveForce(rt::Ref(this));
}

}  // namespace Kestrum::Nimbo::Rope
