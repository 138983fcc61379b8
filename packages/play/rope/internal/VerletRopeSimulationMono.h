#pragma once
#include "play/rope/VerletRope.h"

namespace Kestrum::Nimbo::Rope {

// Moves the points of the rope that owns it, on the main thread.
class VerletRopeSimulationMono : public rt::Object, public IVerletRopeSimulation {
  RT_LOCAL_OBJECT(VerletRopeSimulationMono, IVerletRopeSimulation)
  explicit VerletRopeSimulationMono(VerletRope& owner) : _verletRope(owner) {}

  rt::Vector3 GetPosition(int index) override;
  void CreateRope(std::span<const rt::Vector3> list) override;
  void CreateRope(int length, rt::Vector3 startPosition) override;
  void Simulate(float deltaTime) override;
  void OnDispose() override {}

 private:
  float CountPieces() const { return std::max(float(_ropeSegments.size()) - 1, 1.0f); }
  // Returns where that end is pinned, if it is.
  std::optional<rt::Vector3> FindHook(AttachMode end) const;
  void FitLength();
  // A hook drags a swinging rope by a small way at once, and carries it along beyond that: it would whip across the
  // screen. One that does not swing yet is always carried. Where a rope does not fit as it is, it hangs anew.
  void ComeToHooks();
  // Lets it hang still from one hook or two.
  void Hang(std::optional<rt::Vector3> start, std::optional<rt::Vector3> end);
  // Returns the place so far below. What the rope collides with is in the way: the rest of the way goes aside, and
  // down where that slopes. `side` is 1 or -1, and changes for that.
  rt::Vector3 FindBelow(rt::Vector3 point, float drop, float& side) const;
  // Whether nothing that it collides with cuts a rope there.
  bool HasRoom(std::span<const RopeSegment> points) const;

  void Move(float deltaTime);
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
