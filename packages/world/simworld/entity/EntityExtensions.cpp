/*
 * Answers questions about an entity from its configuration, its data and its colliders, and moves
 * it or resets its local transform. The readers of data go through DataOf and those of the
 * persistence mode through ModeOf, so both groups put up with a missing entity. Placement builds
 * on GetBounds: GetPlaceOffset combines that box with GetReach. GotoPosition wraps MoveInTime,
 * adds saving on success and hands the task to the entity.
 */
#include "world/simworld/entity/EntityExtensions.h"

#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "scripting/quilox/lib/logics/InstructionsRunner.h"
#include "scripting/quilox/lib/motions/TypedMotions.h"
#include "scripting/quilox/value-sources/MemberSources.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/LogicRegionMan.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/controllers/EntityLayerController.h"
#include "world/simworld/entity/controllers/EntityTransformController.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/entity/running-tasks/RunningTaskMan.h"
#include "world/simworld/settings/PhysicsSettings.h"
#include "world/simworld/stage/StageRegistry.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using PersistenceMode = EntityPersistenceConf::Mode;

void Require(const rt::Ref<SWEntity>& ent) {
  if (!ent) throw rt::ArgumentNullException("ent");
}

// Any missing link, from the entity to its persistenceConf, counts as Off, so callers need no
// checks of their own.
PersistenceMode ModeOf(const rt::Ref<SWEntity>& ent) {
  const bool hasConf = ent && ent->entityConf && ent->entityConf->persistenceConf;
  return hasConf ? ent->entityConf->persistenceConf->mode : PersistenceMode::Off;
}

// Walks down from `thing` and grows `bounds` by each collider of the wanted sort. `bounds` stays
// empty until the first match, which is how GetBounds knows that there was none.
void AddColliders(const rt::Ref<rt::Transform>& thing, bool areTriggers, std::optional<rt::Bounds>& bounds) {
  for (const rt::Ref<rt::Collider>& collider : thing->GetComponents<rt::Collider>()) {
    if (collider->GetIsTrigger() != areTriggers) continue;
    // The box starts as the first collider's own. Growing a default box instead would pull in the
    // world's origin: a collider from x 4 to 6 would give 0 to 6.
    if (!bounds) bounds = collider->GetBounds();
    bounds->Encapsulate(collider->GetBounds());
  }
  // An inactive child, or one that is an entity itself, is left out with everything below it.
  // `thing` is not tested, so an entity can be measured by its own colliders.
  for (const rt::Ref<rt::Transform>& part : thing->GetChildren())
    if (part->GetSceneObject()->GetActiveSelf() && !part->GetComponent<SWEntity>())
      AddColliders(part, areTriggers, bounds);
}

rt::Ref<EntityData> DataOf(const rt::Ref<SWEntity>& ent) { return ent ? ent->GetEntityData() : nullptr; }

}  // namespace

bool EntityExtensions::IsPersistenceOn(const rt::Ref<SWEntity>& ent) { return ModeOf(ent) != PersistenceMode::Off; }

// A static entity is no root, even in DataBag mode.
bool EntityExtensions::IsRootOfDataBag(const rt::Ref<SWEntity>& ent) {
  return ModeOf(ent) == PersistenceMode::DataBag && !ent->GetIsStatic();
}

StageEntityKind EntityExtensions::GetStageEntityKind(const rt::Ref<SWEntity>& ent) {
  Require(ent);
  return ent->GetIsSceneEntity() ? StageEntityKind::Preset : StageEntityKind::Common;
}

uint32_t EntityExtensions::GetParentId(const rt::Ref<SWEntity>& ent) {
  const rt::Ref<EntityData> data = DataOf(ent);
  return data ? data->parentInfo.parentId : 0;
}

RecordText EntityExtensions::GetStageName(const rt::Ref<SWEntity>& ent) {
  const rt::Ref<EntityData> data = DataOf(ent);
  return data ? data->stageInfo.stageName : std::nullopt;
}

// Tells two cases apart: without data there is no answer, while data with an empty region name
// mean the default region.
RecordText EntityExtensions::GetLogicRegion(const rt::Ref<SWEntity>& ent) {
  const rt::Ref<EntityData> data = DataOf(ent);
  if (!data) return std::nullopt;
  return OrEmpty(data->logicRegionName).empty() ? LogicRegionNames::Default : *data->logicRegionName;
}

rt::Ref<SimWorldStage> EntityExtensions::GetStage(const rt::Ref<SWEntity>& ent) {
  const rt::Ref<StageRegistry> stages = SimWorldMan::GetStageRegistry();
  return stages ? stages->GetStageOrDefault(OrEmpty(GetStageName(ent))) : nullptr;
}

int EntityExtensions::GetRaycastableLayer(const rt::Ref<SWEntity>& ent) {
  Require(ent);
  const auto conf = ent->entityConf->GetSection<EntityLayerConf>();
  // The number in customLayer counts only while its flag is set. Otherwise the raycast priority is
  // added to the first interactable layer: a start of 10 and a priority of value 2 give 12.
  if (conf && conf->useCustomLayer) return conf->customLayer;
  return PhysicsSettings::GetCurrent()->startLayerInteractable + int(ent->entityConf->raycastPriority);
}

int EntityExtensions::GetNonRaycastableLayer(const rt::Ref<SWEntity>& ent) {
  Require(ent);
  const auto conf = ent->entityConf->GetSection<EntityLayerConf>();
  if (conf && conf->useCustomIgnoreLayer) return conf->customIgnoreLayer;
  return PhysicsSettings::GetCurrent()->layerIgnoreRaycast;
}

rt::Bounds EntityExtensions::GetBounds(const rt::Ref<rt::Component>& thing) {
  std::optional<rt::Bounds> bounds;
  AddColliders(thing->GetTransform(), false, bounds);
  // Triggers count only when no solid collider was found, so a wide trigger zone does not swell
  // the box of a solid thing.
  if (!bounds) AddColliders(thing->GetTransform(), true, bounds);
  return bounds.value_or(rt::Bounds{thing->GetTransform()->GetPosition(), {}});
}

float EntityExtensions::GetReach(const rt::Bounds& bounds, rt::Vector3 direction) {
  // Taking absolute values picks the corner that lies farthest that way, whatever the signs.
  // Extents (1, 2, 3) and direction (0.6, -0.8, 0) give 0.6 + 1.6 = 2.2. The direction must have
  // length 1 for the result to be a distance.
  return rt::Dot({std::abs(direction.x), std::abs(direction.y), std::abs(direction.z)}, bounds.extents);
}

bool EntityExtensions::IsDragged(const rt::Ref<rt::SceneObject>& object) {
  // Begins with the object itself and climbs through its parents. A parent that is no entity, or
  // has no data, does not end the climb.
  for (rt::Ref<rt::Transform> place = object ? object->GetTransform() : nullptr; place; place = place->GetParent()) {
    const rt::Ref<EntityData> data = DataOf(place->GetComponent<SWEntity>());
    if (data && data->GetCurrentState() == EntityStates::Drag) return true;
  }
  return false;
}

float EntityExtensions::GetPlaceOffset(const rt::Ref<SWEntity>& ent, const rt::RayHit& hitInfo) {
  return GetPlaceOffset(ent, hitInfo.normal);
}

float EntityExtensions::GetPlaceOffset(const rt::Ref<SWEntity>& ent, rt::Vector3 normal) {
  Require(ent);
  const rt::Bounds bounds = GetBounds(ent);
  // The second term corrects for a pivot outside the middle. For a box 2 high on a floor, a pivot
  // at the bottom gives 1 - 1 = 0, one in the middle 1 - 0 = 1, and one at the top 1 + 1 = 2.
  return GetReach(bounds, normal) - rt::Dot(normal, bounds.center - ent->GetTransform()->GetPosition());
}

rt::Ref<RunningTask> EntityExtensions::MoveInTime(const rt::Ref<rt::Transform>& transform, rt::Vector3 position,
                                                  float duration) {
  auto place = rt::New<::Quillfox::CompValVector3RefType>();
  place->targetObject = transform;
  place->propertyName = "position";
  auto motion = rt::New<::Quillfox::Lib::IN_MotionVector>();
  motion->method = ::Quillfox::Lib::IN_MotionBase::Method::FromTo;
  motion->duration = ::Quillfox::VRef::Basic::Float(duration);
  // The start is read now, at the call, and not when the motion first runs.
  motion->from = ::Quillfox::VRef::Basic::Vector3(transform->GetPosition());
  motion->to = ::Quillfox::VRef::Basic::Vector3(position);
  motion->result = rt::New<::Quillfox::Vector3Ref>(place);
  const auto runner = ::Quillfox::Lib::InstructionsRunner::GetUnit(rt::Ref<rt::Component>(transform));
  const auto task = rt::New<RunningTaskQuilox>(kMoveTask, runner->AddInstruction(motion));
  // One that is completed early has not come there yet.
  task->AddFinishCallback([transform, position] { if (transform) transform->SetPosition(position); },
                          RunningTask::CallbackPolicy::OnSucess);
  return task;
}

rt::Ref<RunningTask> EntityExtensions::GotoPosition(const rt::Ref<SWEntity>& ent, rt::Vector3 position, float duration,
                                                    bool regulatePivot) {
  Require(ent);
  const auto regulation = ent->entityConf->GetSection<TransformRegulationConf>();
  // Without a TransformRegulationConf the position is used as given, even when regulatePivot is
  // set.
  if (regulatePivot && regulation) position = regulation->GetPosition(position);

  auto task = MoveInTime(ent->GetTransform(), position, duration);
  // The callback holds the entity weakly, so it does not keep it alive, and it saves nothing if
  // the entity is gone by then.
  task->AddFinishCallback([weak = rt::WeakRef(ent)] {
    if (const rt::Ref<SWEntity> moved = weak.Lock()) EntityTransformExtensions::SaveTransform(moved);
  }, RunningTask::CallbackPolicy::OnSucess);
  // Tasks are matched by name, and MoveInTime names each of its tasks kMoveTask; that shared name
  // is what makes a new move displace the old one.
  RunningTaskExtensions::AddRunningTask(ent, task, RunningTask::AddPolicy::OverrideSameName);
  return task;
}

void EntityExtensions::ResetTransform(const rt::Ref<SWEntity>& ent, ResetTransformPolicy policy) {
  if (!ent) return;
  // Made once and shared by the entities that have no section of their own, so it must stay
  // read-only.
  static const rt::Ref<TransformRegulationConf> usual = rt::New<TransformRegulationConf>();
  const auto own = ent->entityConf->GetSection<TransformRegulationConf>();
  const TransformRegulationConf& values = own ? *own : *usual;
  const rt::Ref<rt::Transform>& transform = ent->GetTransform();
  // The three flags work independently: a policy of Position and Scale leaves the rotation as it
  // is. Unlike GotoPosition, this does not call SaveTransform.
  if (Has(policy, ResetTransformPolicy::Position)) transform->SetLocalPosition(values.pivotOffset);
  if (Has(policy, ResetTransformPolicy::Rotation)) transform->SetLocalRotation(values.initRotation);
  if (Has(policy, ResetTransformPolicy::Scale)) transform->SetLocalScale(values.initScale);
}

}  // namespace Kestrum::Nimbo::SimWorld
