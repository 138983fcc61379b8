#pragma once
#include "play/rope/VerletRope.h"

namespace Kestrum::Nimbo::Rope {

// Moves the points of the rope that owns it, on the main thread.
class VerletRopeSimulationMono : public rt::Object, public IVerletRopeSimulation {
  RT_LOCAL_OBJECT(VerletRopeSimulationMono, IVerletRopeSimulation)
  explicit VerletRopeSimulationMono(VerletRope& owner) : _verletRope(owner) {}

  rt::Vector3 GetPosition(int index) const override;
  void CreateRope(std::span<const rt::Vector3> list) override;
  void CreateRope(int length, rt::Vector3 startPosition) override;
  void Simulate(float deltaTime) override;
  void OnDispose() override {}

 private:
  void FitLength();
  void KeepMomentum();
  void ApplyForces(float deltaTime);
  void ApplyControlPoints();
  void KeepDistances();
  bool IsTiedTo(const rt::Collider& collider) const;
  void Collide();

  VerletRope& _verletRope;
  std::vector<RopeSegment> _ropeSegments;
  std::vector<rt::Ref<rt::Collider>> _colliders;
  bool _isAttachStartPoint = false, _isAttachEndPoint = false;
};

}  // namespace Kestrum::Nimbo::Rope
