/*
 * Lets scripts cast rays and push rigid bodies, with variables as operands and results. A shared
 * base turns the ray's variables into query arguments, and two instructions built on it store the
 * nearest hit or a list of hits. The target test makes no query itself: while composing it creates
 * one of those two, shares its input variables with it and later compares what it stored with the
 * target. So composition must come before its evaluation, and the list cast must be initialised
 * before it runs. Forces take a separate path, through the component base that supplies the body.
 */
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "scripting/quilox/core/CompositeInstruction.h"
#include "scripting/quilox/lib/instructions/IN_ComponentBase.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"

// Rays and forces in three dimensions.
namespace Quillfox::Lib {

namespace {

using rt::RayHit;

// A null variable means that nobody wants this result. T is deduced from both arguments, so their
// types must agree exactly: an int for a FloatRef does not compile.
template <class T>
void SetIfGiven(const rt::Ref<VariableRef<T>>& variable, const T& value) {
  if (variable) variable->SetValue(value);
}

// Appends to the list that the variable holds at that moment and does not assign the variable, so
// a variable that is given must hold a list by then.
template <class T>
void AddItem(const rt::Ref<VariableRef<rt::Ref<List<T>>>>& variable, const T& item) {
  if (variable) variable->GetValue()->Add(item);
}

}  // namespace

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
  // Only a missing variable lifts the limit; a value of 0 is passed on as 0.
  float GetMaxDistance() { return maxDistance ? maxDistance->GetValue() : std::numeric_limits<float>::max(); }
  uint32_t GetLayers() {
    rt::Ref<List<int>> listed = layerMasks ? layerMasks->GetValue() : nullptr;
    // A missing variable, a null list and an empty list are treated alike, and the inverse flag is
    // not looked at for them.
    if (!listed || listed->GetCount() == 0) return rt::Physics::kDefaultRayLayers;
    uint32_t mask = 0;
    // Layers 0 and 3 give 1 | 8 = 9, and inverted every bit but those two. The & 31 keeps the
    // shift within the 32 bits, as a longer one would be undefined; layer 33 therefore counts as
    // layer 1.
    for (int layer : *listed) mask |= 1u << (layer & 31);
    return IsOn(inverseLayerMask) ? ~mask : mask;
  }
};
RT_CLASS(RaycastInstruction, RT_BASES(BasicInstruction), RT_FIELD(origin), RT_FIELD(direction),
         BY_REFERENCE(maxDistance), BY_REFERENCE(layerMasks), BY_REFERENCE(inverseLayerMask));

// Writes the nearest hit into the results that are given. A miss changes `resultHit` alone.
class IN_PhysicsRaycast : public RaycastInstruction {
  RT_OBJECT(IN_PhysicsRaycast)
  rt::Ref<BoolRef> resultHit;
  rt::Ref<TransformRef> resultTransform;
  rt::Ref<Vector3Ref> resultPoint, resultNormal;
  rt::Ref<FloatRef> resultDistance;
  rt::Ref<Vector2Ref> resultTexCoord, resultTexCoord2, resultLmCoord;
  rt::Ref<IntRef> resultTriIndex;

  EvalResult OnEvaluate(const TimeSession&) override {
    std::optional<RayHit> hit = rt::Physics::Raycast(GetRay(), GetMaxDistance(), GetLayers());
    resultHit->SetValue(hit.has_value());
    if (!hit) return EvalResult::Failed;
    // Written without a null test, like `resultHit`, so these two variables must be given.
    resultTransform->SetValue(hit->transform);
    SetIfGiven(resultPoint, hit->point);
    SetIfGiven(resultDistance, hit->distance);
    SetIfGiven(resultNormal, hit->normal);
    SetIfGiven(resultTexCoord, hit->textureCoord);
    SetIfGiven(resultTexCoord2, hit->textureCoord2);
    SetIfGiven(resultTriIndex, hit->triangleIndex);
    SetIfGiven(resultLmCoord, hit->lightmapCoord);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_PhysicsRaycast, RT_BASES(RaycastInstruction), OUTPUT(resultHit), OUTPUT(resultTransform),
         BY_REFERENCE(resultPoint), BY_REFERENCE(resultDistance), BY_REFERENCE(resultNormal),
         BY_REFERENCE(resultTexCoord), BY_REFERENCE(resultTexCoord2), BY_REFERENCE(resultTriIndex),
         BY_REFERENCE(resultLmCoord));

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

  void OnInitialize(const InitializeContext&, bool) override {
    int wanted = maxHitsCount ? maxHitsCount->GetValue() : 0;
    // 20 stays 20 and 80 becomes 50, while 0, a negative number or a missing variable leaves the
    // hits unlimited. Later changes of the variable have no effect until the next initialisation.
    _hitLimit = wanted > 0 ? std::min(wanted, 50) : SIZE_MAX;
    // Room is reserved for a real limit only, since reserving SIZE_MAX entries would throw.
    if (wanted > 0) _hits.reserve(_hitLimit);
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    // Taken out, since a listener of a result may run this instruction again.
    std::vector<RayHit> hits = std::move(_hits);
    rt::Physics::RaycastInto(hits, _hitLimit, GetRay(), GetMaxDistance(), GetLayers());
    hitsCount->SetValue(int(hits.size()));
    // Goes through the lists in the order given and skips null variables. The void() gives both
    // branches of the conditional the same type.
    auto clear = [](const auto&... lists) { ((lists ? Fields::ClearList(lists) : void()), ...); };
    clear(resultTransforms, resultPoints, resultDistances, resultNormals, resultTexCoords, resultTexCoord2s,
          resultTriIndcies, resultLmCoords);
    // The count is read again on each pass, as a listener may have changed it: with 5 hits and a
    // count lowered to 2, only hits 0 and 1 are stored. The first test keeps a raised count from
    // reading past the end.
    for (int i = 0; i < int(hits.size()) && i < hitsCount->GetValue(); ++i) {
      AddItem(resultTransforms, hits[i].transform);
      AddItem(resultPoints, hits[i].point);
      AddItem(resultDistances, hits[i].distance);
      AddItem(resultNormals, hits[i].normal);
      AddItem(resultTexCoords, hits[i].textureCoord);
      AddItem(resultTexCoord2s, hits[i].textureCoord2);
      AddItem(resultTriIndcies, hits[i].triangleIndex);
      AddItem(resultLmCoords, hits[i].lightmapCoord);
    }
    // Clearing keeps the capacity, so handing the vector back spares the next run an allocation.
    hits.clear();
    _hits = std::move(hits);
    // Judged by the variable, not by the number of hits found, so a listener's change counts here
    // too.
    return Fields::SuccessIf(hitsCount->GetValue() > 0);
  }

 private:
  std::vector<rt::RayHit> _hits;  // Empty between evaluations; only its room is kept.
  // Holds 0 only until OnInitialize sets it to 1 to 50, or to SIZE_MAX for no limit.
  size_t _hitLimit = 0;
};
RT_CLASS(IN_PhysicsRaycastAll, RT_BASES(RaycastInstruction), BY_REFERENCE(maxHitsCount), OUTPUT(hitsCount),
         OUTPUT(resultTransforms), BY_REFERENCE(resultPoints), BY_REFERENCE(resultDistances),
         BY_REFERENCE(resultNormals), BY_REFERENCE(resultTexCoords), BY_REFERENCE(resultTexCoord2s),
         BY_REFERENCE(resultTriIndcies), BY_REFERENCE(resultLmCoords));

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
  // Names itself as the object to ask again and borrows the routine of ConditionBehavior, which is
  // not a base of this class.
  std::pair<rt::Ref<IReevaluable>, EvalResult> Reevaluate(const TimeSession& time) override {
    return {this, ConditionBehavior::StandardizeReevaluate(this, time)};
  }

  // `raycastAll` is read here alone, so changing it afterwards does not swap the inner
  // instruction.
  void StartComposition() override {
    if (raycastAll) {
      auto all = rt::New<IN_PhysicsRaycastAll>();
      // The inner instruction writes these two without a null test, so it gets private variables,
      // the second with a list already in it.
      all->hitsCount = VRef::Basic::Int(0);
      all->resultTransforms = VRef::Basic::TransformList(NewList<rt::Ref<rt::Transform>>());
      _innerIns = all;
    } else {
      auto nearest = rt::New<IN_PhysicsRaycast>();
      nearest->resultHit = VRef::Basic::Bool(false);
      nearest->resultTransform = VRef::Basic::Transform(nullptr);
      _innerIns = nearest;
    }
    // The variables themselves are shared, not their present values, so the inner cast sees later
    // changes to them.
    _innerIns->origin = origin;
    _innerIns->direction = direction;
    _innerIns->maxDistance = maxDistance;
    _innerIns->layerMasks = layerMasks;
    _innerIns->inverseLayerMask = inverseLayerMask;
    AddInstruction(_innerIns, StageFlag::All, StageFlag::None);
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<rt::Transform> sought = target->GetValue();
    // The type of the inner instruction tells which cast was composed. The list is emptied on each
    // run, so after a miss nothing is found in it.
    if (auto all = rt::Cast<IN_PhysicsRaycastAll>(_innerIns))
      return Fields::Answer(result, all->resultTransforms->GetValue()->IndexOf(sought) >= 0);
    auto nearest = rt::Cast<IN_PhysicsRaycast>(_innerIns);
    // The hit flag must be tested as well: a miss leaves the transform of an earlier hit in place,
    // and before the first hit it is null, which would equal a null target.
    return Fields::Answer(result, nearest->resultHit->GetValue() && nearest->resultTransform->GetValue() == sought);
  }

 private:
  rt::Ref<RaycastInstruction> _innerIns;
};
RT_CLASS(IN_PhysicsRaycastHit, RT_BASES(CompositeInstruction), RT_BASES(IReevaluable), RT_FIELD(raycastAll),
         RT_FIELD(origin), RT_FIELD(direction), RT_FIELD(target), OUTPUT(result), BY_REFERENCE(maxDistance),
         BY_REFERENCE(layerMasks), BY_REFERENCE(inverseLayerMask));

// Fixes the component type to RigidBody; derived instructions supply Execute.
class IN_RigidbodyBase : public IN_ComponentBase<rt::RigidBody> {
  RT_OBJECT(IN_RigidbodyBase)
};
RT_CLASS(IN_RigidbodyBase, RT_BASES(IN_ComponentBase));

class IN_RigidbodyAddForce : public IN_RigidbodyBase {
  RT_OBJECT(IN_RigidbodyAddForce)
  rt::Ref<Vector3Ref> force;
  // A plain field, not a variable, so scripts cannot bind it to a changing value as they can
  // `force`.
  rt::ForceMode mode = rt::ForceMode::Force;

  EvalResult Execute(rt::RigidBody& body) override {
    body.AddForce(force->GetValue(), mode);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_RigidbodyAddForce, RT_BASES(IN_RigidbodyBase), RT_FIELD(force), RT_FIELD(mode));

}  // namespace Quillfox::Lib
