/*
 * Carries an entity's position, rotation and scale between the scene and its saved link. Saving
 * runs once at initialization and again on the state changes listed in OnStateTransition, or when
 * called from outside. An entity with a parent id is saved in local space in the link its parent
 * holds, and one without in world space in the link from the stage's serializer. InitializeByData
 * goes the other way and has to be told which of the two spaces the data is in.
 */
#include "world/simworld/entity/controllers/EntityTransformController.h"

#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/stage/SimWorldStage.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityTransformController, RT_BASES(EntityControllerBase));
RT_CLASS(TransformRegulationConf, RT_BASES(EntityConfCreateController<EntityTransformController>), STOWBIN_RECORD,
         STOWBIN_TAG(IEntityConfSection, 12), STOWBIN_FIELD(0, initRotation), STOWBIN_FIELD(1, initScale),
         STOWBIN_FIELD(2, pivotOffset));

using ::Quillfox::SignalBus;

EntityTransformController::EntityTransformController(const rt::Ref<SWEntity>& entity)
    : EntityControllerBase(entity),
      _entData(entity->GetEntityData()),
      _firstPlace(entity->GetTransform()->GetPosition()) {
  // SaveTransform uses the data without a check, so a controller must not come into being without
  // it.
  if (!_entData) throw rt::NullReferenceException("EntityData");
}

void EntityTransformController::OnSelfInitialized() {
  // The topic contains the instance id, so the handler is meant for this entity's transitions
  // alone. It is bound through a weak reference, and OnDispose takes the probe back.
  SignalBus::Probe<EntityStateTransitionSignal>(
      EntitySignalHelper::BuildTopic(GetOwnerEntity()->GetInstanceId(), CommonEventNames::StateTransition), this,
      {rt::WeakRef(this), &EntityTransformController::OnStateTransition});
  SaveTransform();
}

void EntityTransformController::OnStateTransition(const ::Quillfox::SignalTopicInfo&,
                                                  const EntityStateTransitionSignal& signal) {
  if (signal.IsInState(EntityStates::Drop) || signal.IsInState(EntityStates::Settle) ||
      signal.IsInState(EntityStates::Disabled))
    SaveTransform();
}

void EntityTransformController::SaveTransform() {
  const rt::Ref<SWEntity> entity = GetOwnerEntity();
  if (!EntityExtensions::IsPersistenceOn(entity) || entity->GetDestroyed()) return;
  // An id of 0 means that there is no parent. Any other id settles the matter here, and a failure
  // below the parent doesn't fall back to the stage.
  if (const uint32_t parentId = _entData->parentInfo.parentId; parentId != 0) return SaveBelowParent(entity, parentId);
  const rt::Ref<SimWorldStage> stage = EntityExtensions::GetStage(entity);
  if (!stage || !stage->GetSerializer()) return;
  const rt::Ref<EntityChildData> link = stage->GetSerializer()->GetEntityData(entity);
  // Without a stage, a serializer or a link there is nowhere to write, and the call ends without a
  // log entry.
  if (!link) return;
  GetOrMakeTransform(*link)->SetTransform(entity->GetTransform(), false);
  // One that has only sunk to its ground still follows its author, who may move it in the next version.
  constexpr float kSinking = 0.01f;
  // The distance is taken from the place at construction, not from the last save, so small moves
  // add up: three of 0.004 in one direction make 0.012 and pass the limit, while a single one
  // doesn't.
  if (entity->GetIsSceneEntity() && !entity->GetIsStatic() &&
      rt::Distance(entity->GetTransform()->GetPosition(), _firstPlace) > kSinking)
    EntityMoves::LeaveScenePlace(entity);
}

void EntityTransformController::SaveBelowParent(const rt::Ref<SWEntity>& entity, uint32_t parentId) {
  const rt::Ref<SWEntity> parent = SimWorldMan::GetEntityRegistry()->GetEntity(parentId);
  if (!parent || !parent->GetEntityData()) {
    const std::string id(SimWorldUtil::InstanceIdToSpan(parentId));
    return GetWorldLogger()->Error(entity, "{0}的父实体{1}不存在", entity, id);
  }
  rt::Ref<EntityChildData> link;
  // A new record has no child collection. The link then stays null, and the error below covers
  // this as well as a missing entry.
  if (const auto children = parent->GetEntityData()->GetChildren())
    children->TryGetValue(entity->GetInstanceId(), link);
  if (!link) return GetWorldLogger()->Error(entity, "实体{0}不存在名为{1}的子实体", parent, entity);
  // Local values stay right when the parent moves, so the child needn't be saved again for that.
  GetOrMakeTransform(*link)->SetTransform(entity->GetTransform(), true);
}

rt::Ref<EntityTransformData> EntityTransformController::GetOrMakeTransform(EntityChildData& link) {
  // The new record is attached through the link's setter before it is filled, so the values that
  // follow are set on a record the link already holds.
  if (!link.GetTransform()) link.SetTransform(rt::New<EntityTransformData>());
  return link.GetTransform();
}

void EntityTransformController::InitializeByData(const rt::Ref<EntityTransformData>& transformData,
                                                 bool useLocalSpace) {
  if (!transformData) return;
  const rt::Ref<rt::Transform> transform = GetOwnerEntity()->GetTransform();
  if (useLocalSpace) {
    transform->SetLocalPosition(transformData->GetPosition());
    transform->SetLocalRotation(transformData->GetRotation());
  } else {
    transform->SetPositionAndRotation(transformData->GetPosition(), transformData->GetRotation());
  }
  // The scale is local in both cases, just as EntityTransformData::SetTransform stores it.
  transform->SetLocalScale(transformData->GetScale());
}

void EntityTransformController::OnDispose() {
  SignalBus::UnProbe(rt::Ref<Plainkit::IDestroyable>(this));
  EntityControllerBase::OnDispose();
}

void EntityTransformExtensions::SaveTransform(const rt::Ref<SWEntity>& ent) {
  // An entity without this controller is passed over, but the reference itself must not be null.
  if (const auto controller = ent->GetController<EntityTransformController>()) controller->SaveTransform();
}

}  // namespace Kestrum::Nimbo::SimWorld
