#pragma once
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "scripting/quilox/core/CompositeInstruction.h"
#include "scripting/quilox/lib/instructions/IN_ComponentBase.h"

// Rays and forces in three dimensions.
namespace Quillfox::Lib {

// The base of the instructions that cast a ray. They fail when it hits nothing.
class RaycastInstruction : public BasicInstruction {
  RT_OBJECT(RaycastInstruction)
  rt::Ref<Vector3Ref> origin, direction;
  rt::Ref<FloatRef> maxDistance;  // Without it the ray has no end.
  // The numbers of the layers to hit. Without any, all are hit but the one that ignores rays.
  rt::Ref<IntListRef> layerMasks;
  rt::Ref<BoolRef> inverseLayerMask;  // Hits all but the listed layers.

 protected:
  RaycastInstruction() = default;
  rt::Ray GetRay() { return {origin->GetValue(), direction->GetValue()}; }
  float GetMaxDistance();
  uint32_t GetLayers();
};

// Writes the nearest hit into the results that are given. A miss changes `resultHit` alone.
class IN_PhysicsRaycast : public RaycastInstruction {
  RT_OBJECT(IN_PhysicsRaycast)
  rt::Ref<BoolRef> resultHit;
  rt::Ref<TransformRef> resultTransform;
  rt::Ref<Vector3Ref> resultPoint, resultNormal;
  rt::Ref<FloatRef> resultDistance;
  rt::Ref<Vector2Ref> resultTexCoord, resultTexCoord2, resultLmCoord;
  rt::Ref<IntRef> resultTriIndex;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Refills the lists that are given with one entry for each hit. All have the same order, which is not by distance.
class IN_PhysicsRaycastAll : public RaycastInstruction {
  RT_OBJECT(IN_PhysicsRaycastAll)
  rt::Ref<IntRef> maxHitsCount;  // Read at the initialisation. Above 0 it limits the hits, to 50 at most.
  rt::Ref<IntRef> hitsCount;
  rt::Ref<TransformListRef> resultTransforms;  // Unlike the others, it must hold a list.
  rt::Ref<Vector3ListRef> resultPoints, resultNormals;
  rt::Ref<FloatListRef> resultDistances;
  rt::Ref<Vector2ListRef> resultTexCoords, resultTexCoord2s, resultLmCoords;
  rt::Ref<IntListRef> resultTriIndcies;

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;

 private:
  std::vector<rt::RayHit> _hits;  // Empty between evaluations; only its room is kept.
  size_t _hitLimit = 0;
};

// Tells whether the ray hits `target`: first, or with `raycastAll` anywhere on its way.
class IN_PhysicsRaycastHit : public CompositeInstruction, public virtual IReevaluable {
  RT_OBJECT(IN_PhysicsRaycastHit)
  bool raycastAll = false;
  rt::Ref<Vector3Ref> origin, direction;
  rt::Ref<TransformRef> target;
  rt::Ref<BoolRef> result;
  rt::Ref<FloatRef> maxDistance;
  rt::Ref<IntListRef> layerMasks;
  rt::Ref<BoolRef> inverseLayerMask;

  bool GetCanReevaluate() const override { return true; }
  std::pair<rt::Ref<IReevaluable>, EvalResult> Reevaluate(const TimeSession& time) override {
    return {this, ConditionBehavior::StandardizeReevaluate(this, time)};
  }

 protected:
  void StartComposition() override;
  EvalResult OnEvaluate(const TimeSession&) override;

 private:
  rt::Ref<RaycastInstruction> _innerIns;
};

class IN_RigidbodyBase : public IN_ComponentBase<rt::RigidBody> {
  RT_OBJECT(IN_RigidbodyBase)
 protected:
  EvalResult Execute(rt::RigidBody& body) final { return OnExecute(body); }
  virtual EvalResult OnExecute(rt::RigidBody& body) = 0;
};

class IN_RigidbodyAddForce : public IN_RigidbodyBase {
  RT_OBJECT(IN_RigidbodyAddForce)
  rt::Ref<Vector3Ref> force;
  rt::ForceMode mode = rt::ForceMode::Force;

 protected:
  EvalResult OnExecute(rt::RigidBody& body) override;
};

}  // namespace Quillfox::Lib
