#include "scripting/quilox/lib/instructions/PhysicsInstructions.h"

#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib {

RT_CLASS(RaycastInstruction, RT_BASES(BasicInstruction), RT_FIELD(origin), RT_FIELD(direction),
         BY_REFERENCE(maxDistance), BY_REFERENCE(layerMasks), BY_REFERENCE(inverseLayerMask));
RT_CLASS(IN_PhysicsRaycast, RT_BASES(RaycastInstruction), OUTPUT(resultHit), OUTPUT(resultTransform),
         BY_REFERENCE(resultPoint), BY_REFERENCE(resultDistance), BY_REFERENCE(resultNormal),
         BY_REFERENCE(resultTexCoord), BY_REFERENCE(resultTexCoord2), BY_REFERENCE(resultTriIndex),
         BY_REFERENCE(resultLmCoord));
RT_CLASS(IN_PhysicsRaycastAll, RT_BASES(RaycastInstruction), BY_REFERENCE(maxHitsCount), OUTPUT(hitsCount),
         OUTPUT(resultTransforms), BY_REFERENCE(resultPoints), BY_REFERENCE(resultDistances),
         BY_REFERENCE(resultNormals), BY_REFERENCE(resultTexCoords), BY_REFERENCE(resultTexCoord2s),
         BY_REFERENCE(resultTriIndcies), BY_REFERENCE(resultLmCoords));
RT_CLASS(IN_PhysicsRaycastHit, RT_BASES(CompositeInstruction), RT_BASES(IReevaluable), RT_FIELD(raycastAll),
         RT_FIELD(origin), RT_FIELD(direction), RT_FIELD(target), OUTPUT(result), BY_REFERENCE(maxDistance),
         BY_REFERENCE(layerMasks), BY_REFERENCE(inverseLayerMask));
RT_CLASS(IN_RigidbodyBase, RT_BASES(IN_ComponentBase));
RT_CLASS(IN_RigidbodyAddForce, RT_BASES(IN_RigidbodyBase), RT_FIELD(force), RT_FIELD(mode));

namespace {

using rt::RayHit;

template <class T>
void SetIfGiven(const rt::Ref<VariableRef<T>>& variable, const T& value) {
  if (variable) variable->SetValue(value);
}

template <class T>
void AddItem(const rt::Ref<VariableRef<rt::Ref<List<T>>>>& variable, const T& item) {
  if (variable) variable->GetValue()->Add(item);
}

}  // namespace

float RaycastInstruction::GetMaxDistance() {
  return maxDistance ? maxDistance->GetValue() : std::numeric_limits<float>::max();
}

uint32_t RaycastInstruction::GetLayers() {
  rt::Ref<List<int>> listed = layerMasks ? layerMasks->GetValue() : nullptr;
  if (!listed || listed->GetCount() == 0) return rt::Physics::kDefaultRayLayers;
  uint32_t mask = 0;
  for (int layer : *listed) mask |= 1u << (layer & 31);
  return IsOn(inverseLayerMask) ? ~mask : mask;
}

EvalResult IN_PhysicsRaycast::OnEvaluate(const TimeSession&) {
  std::optional<RayHit> hit = rt::Physics::Raycast(GetRay(), GetMaxDistance(), GetLayers());
  resultHit->SetValue(hit.has_value());
  if (!hit) return EvalResult::Failed;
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

void IN_PhysicsRaycastAll::OnInitialize(const InitializeContext&, bool) {
  int wanted = maxHitsCount ? maxHitsCount->GetValue() : 0;
  _hitLimit = wanted > 0 ? std::min(wanted, 50) : SIZE_MAX;
  if (wanted > 0) _hits.reserve(_hitLimit);
}

EvalResult IN_PhysicsRaycastAll::OnEvaluate(const TimeSession&) {
  // Taken out, since a listener of a result may run this instruction again.
  std::vector<RayHit> hits = std::move(_hits);
  rt::Physics::RaycastInto(hits, _hitLimit, GetRay(), GetMaxDistance(), GetLayers());
  hitsCount->SetValue(int(hits.size()));
  auto clear = [](const auto&... lists) { ((lists ? Fields::ClearList(lists) : void()), ...); };
  clear(resultTransforms, resultPoints, resultDistances, resultNormals, resultTexCoords, resultTexCoord2s,
        resultTriIndcies, resultLmCoords);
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
  hits.clear();
  _hits = std::move(hits);
  return Fields::SuccessIf(hitsCount->GetValue() > 0);
}

void IN_PhysicsRaycastHit::StartComposition() {
  if (raycastAll) {
    auto all = rt::New<IN_PhysicsRaycastAll>();
    all->hitsCount = VRef::Basic::Int(0);
    all->resultTransforms = VRef::Basic::TransformList(NewList<rt::Ref<rt::Transform>>());
    _innerIns = all;
  } else {
    auto nearest = rt::New<IN_PhysicsRaycast>();
    nearest->resultHit = VRef::Basic::Bool(false);
    nearest->resultTransform = VRef::Basic::Transform(nullptr);
    _innerIns = nearest;
  }
  _innerIns->origin = origin;
  _innerIns->direction = direction;
  _innerIns->maxDistance = maxDistance;
  _innerIns->layerMasks = layerMasks;
  _innerIns->inverseLayerMask = inverseLayerMask;
  AddInstruction(_innerIns, StageFlag::All, StageFlag::None);
}

EvalResult IN_PhysicsRaycastHit::OnEvaluate(const TimeSession&) {
  rt::Ref<rt::Transform> sought = target->GetValue();
  if (auto all = rt::Cast<IN_PhysicsRaycastAll>(_innerIns))
    return Fields::Answer(result, all->resultTransforms->GetValue()->IndexOf(sought) >= 0);
  auto nearest = rt::Cast<IN_PhysicsRaycast>(_innerIns);
  return Fields::Answer(result, nearest->resultHit->GetValue() && nearest->resultTransform->GetValue() == sought);
}

EvalResult IN_RigidbodyAddForce::OnExecute(rt::RigidBody& body) {
  body.AddForce(force->GetValue(), mode);
  return EvalResult::Success;
}

}  // namespace Quillfox::Lib
