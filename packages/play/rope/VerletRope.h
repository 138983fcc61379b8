#pragma once
#include "engine/physics/Physics.h"
#include "engine/scene/Behaviour.h"

// A rope as a chain of points in the world, which keep their momentum and their distances. All its lengths are the
// world's, whatever its object's scale. It draws nothing: see RopeDrawers.h.
//
//   auto rope = object->AddComponent<VerletRope>();
//   rope->CreateRope(20, hook->GetPosition());
//   rope->AddAttachPoint({hook, AttachMode::AttachStart});
namespace Kestrum::Nimbo::Rope {

enum class UpdateMode { PhysicsStep, Manual };
RT_ENUM(UpdateMode, PhysicsStep, Manual)
enum class AttachMode { AttachStart, AttachEnd };
RT_ENUM(AttachMode, AttachStart, AttachEnd)

struct RopeSegment {
  RT_RECORD(RopeSegment)
  rt::Vector3 posNow, posOld;
};

// Pins one end of the rope to a transform.
struct VerletRopeAttach {
  RT_RECORD(VerletRopeAttach)
  rt::Ref<rt::Transform> controlPoint;
  AttachMode attachMode = AttachMode::AttachStart;
  bool operator==(const VerletRopeAttach&) const = default;
};

class IVerletRopeForce : public rt::Interface {
 public:
  RT_INTERFACE(IVerletRopeForce)
  // Returns what is to be added to `force`, the sum of all earlier forces on that point.
  virtual rt::Vector3 GetForce(RopeSegment ropeSegment, rt::Vector3 force) = 0;
};

class IVerletRopeSimulation : public rt::Interface {
 public:
  RT_INTERFACE(IVerletRopeSimulation)
  // Returns zero for an index that no point has.
  virtual rt::Vector3 GetPosition(int index) = 0;
  virtual void CreateRope(std::span<const rt::Vector3> list) = 0;
  virtual void CreateRope(int length, rt::Vector3 startPosition) = 0;
  virtual void Simulate(float deltaTime) = 0;
  virtual void OnDispose() = 0;
};

class VerletRope : public rt::Behaviour {
  RT_OBJECT(VerletRope)
  UpdateMode _updateMode = UpdateMode::PhysicsStep;
  float ropeSegLen = 0.12f;              // between two neighbours at rest
  int segmentLength = 30;                // the number of points; a change adds or takes away some at the end
  int solverIterations = 50;             // More of them make the rope stretch less.
  float constraintErrorValue = 0.0001f;  // Neighbours whose squared distance is at most this are left alone.
  rt::Vector3 worldForces{0, -9.8f, 0};
  // To be set before the first step: what hangs in the ground by then stays there.
  bool isEnableCollision = false;
  float collisionRadius = 0.1f;
  // What the game moves along with the rope, as a sweet on its end, belongs in none of these layers: it would push the
  // rope about for ever.
  int collisionLayerMask = static_cast<int>(rt::Physics::kDefaultRayLayers);
  int collisionIterations = 1;

  void Simulate(float deltaTime);
  // These build the points anew and at rest, and set `segmentLength`. The first hangs the rope from its control points,
  // as a new one does without it, or else from there: points that lie in one place would never part.
  void CreateRope(int length, rt::Vector3 startPosition = {}) { GetSimulation().CreateRope(length, startPosition); }
  void CreateRope(std::span<const rt::Vector3> arrays) { GetSimulation().CreateRope(arrays); }

  // `percent` runs from 0 at the first point to 1 at the last.
  int GetIndex(float percent) const;
  rt::Vector3 GetPosition(float percent);
  // A pinned end is where its control point is now, also when that has moved since the last step: reading brings the
  // rope there first, for a game may ask right after it has made or moved it.
  rt::Vector3 GetPositionByIndex(int index) { return GetSimulation().GetPosition(index); }

  // An index that no control point has is an ArgumentOutOfRangeException.
  rt::Ref<rt::Transform> GetAttachPoint(int index) { return FindAttach(index)->controlPoint; }
  void SetAttachPoint(int index, const VerletRopeAttach& attach) { *FindAttach(index) = attach; }
  void AddAttachPoint(const VerletRopeAttach& attach) { _verletRopeAttaches.push_back(attach); }
  void RemoveAttachPoint(int index) { _verletRopeAttaches.erase(FindAttach(index)); }
  void RemoveAttachPoint(const VerletRopeAttach& attach);

  const std::vector<rt::Ref<IVerletRopeForce>>& GetVerletRopeForces() const { return _forces; }
  // One that is there already is not added again.
  void AddForce(const rt::Ref<IVerletRopeForce>& provider);
  void RemoveForce(rt::Ref<IVerletRopeForce> provider) { std::erase(_forces, provider); }

 protected:
  void OnCreated() override { GetSimulation(); }
  void OnPhysicsStep() override;
  void OnDisabled() override;
  void OnDestroyed() override;

 private:
  friend class VerletRopeSimulationMono;
  // Makes it and the points at the first call.
  IVerletRopeSimulation& GetSimulation();
  std::vector<VerletRopeAttach>::iterator FindAttach(int index);

  std::vector<VerletRopeAttach> _verletRopeAttaches;
  std::vector<rt::Ref<IVerletRopeForce>> _forces;
  std::vector<rt::Vector3> _presetDatas;  // where the points begin; without any, the rope hangs still
  rt::Ref<IVerletRopeSimulation> _simulation;
  // Until its first step it hangs, or lies as its points were given. One that was hidden lies as it was by then.
  enum class State { Hangs, Lies, Swings } _state = State::Hangs;
};

// Works against the forces on the points of the rope beside it that lie under water, the more the deeper they are, down
// to a depth of 0.9.
class UnderwaterDampingForce : public rt::Behaviour, public IVerletRopeForce {
  RT_OBJECT(UnderwaterDampingForce)
  float waterSurface = 0;  // its y in the world
  rt::Vector3 GetForce(RopeSegment ropeSegment, rt::Vector3 force) override;

 protected:
  // Switched off, it keeps its place among the forces: it works against those before it.
  void OnCreated() override;
  void OnDestroyed() override;
};

}  // namespace Kestrum::Nimbo::Rope
