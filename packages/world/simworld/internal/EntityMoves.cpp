#include "world/simworld/internal/EntityMoves.h"

#include "engine/core/text/Format.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/drag/internal/DragHelpers.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/EntityWrapper.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/controllers/EntityTransformController.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/EntityBags.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/serializing/DataBagData.h"
#include "world/simworld/slots/SlotConf.h"
#include "world/simworld/stage/StageEntitiesProcessor.h"
#include "world/simworld/stage/StageRegistry.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using Children = EntityData::ChildLinks;

void EmitWithId(const rt::Ref<SWEntity>& listener, std::string_view eventName, const rt::Ref<SWEntity>& child) {
  if (listener) EntitySignalHelper::EmitWithArg(listener->GetInstanceId(), eventName, child->GetInstanceIdAsString());
}

// What lies in the entity follows with it. A listener may end some of them, or move them on.
void SyncClocksAndRegions(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& parent) {
  std::vector<std::pair<rt::Ref<SWEntity>, rt::Ref<SWEntity>>> all{{entity, parent}};
  for (size_t i = 0; i < all.size(); ++i)
    for (const rt::Ref<SWEntity>& content : EntityMoves::ContentsOf(all[i].first))
      all.emplace_back(content, rt::Ref(all[i].first));
  for (const auto& [each, above] : all)
    if (!each->GetDestroyed() && EntityExtensions::GetParentId(each) == (above ? above->GetInstanceId() : 0))
      EntityRelationship::SyncTimeZoneAndLogicRegion(each, above);
}

// Under this name the properties of a saved entity count which of its parts have left, and under that one whether it
// has left its place in the scene. No property has such a name.
std::string CounterOf(const std::string& entityId) { return "left: " + entityId; }
const std::string kHasLeft = "has left";
// A data bag is shared by copies in several scenes, and each has its own place.
std::string PlaceCounterOf(const rt::Ref<SWEntity>& entity) {
  return EntityExtensions::IsRootOfDataBag(entity) ? kHasLeft + " " + std::to_string(entity->GetPresetId()) : kHasLeft;
}

int32_t CountOf(const rt::Ref<EntityData>& data, const std::string& counter) {
  const rt::Ref<EntityPropertyData> saved = data->GetPropertyData();
  const auto counters = saved ? saved->GetIntProps() : nullptr;
  int32_t count = 0;
  if (counters) counters->TryGetValue(counter, count);
  return count;
}

void Count(const rt::Ref<EntityData>& data, const std::string& counter) {
  if (!data->GetPropertyData()) data->SetPropertyData(rt::New<EntityPropertyData>());
  const rt::Ref<EntityPropertyData> saved = data->GetPropertyData();
  if (!saved->GetIntProps()) saved->SetIntProps(rt::New<Keelmoor::Dictionary<std::string, int32_t>>());
  saved->GetIntProps()->Set(counter, CountOf(data, counter) + 1);
}

rt::Ref<SWEntity> FindAbove(const rt::Ref<SWEntity>& entity) {
  const rt::Ref<rt::Transform> above = entity->GetTransform()->GetParent();
  return above ? above->GetComponentInParent<SWEntity>(true) : nullptr;
}

bool IsWrapper(const rt::Ref<SWEntity>& entity) {
  return entity->entityConf && entity->entityConf->GetSection<EntityWrapperConf>();
}

// Returns what hangs right in the entity, and in none of its slots.
std::vector<rt::Ref<SWEntity>> PartsOf(const rt::Ref<SWEntity>& whole) {
  std::vector<rt::Ref<SWEntity>> parts = whole->GetComponentsInChildren<SWEntity>(true);
  std::erase_if(parts, [&](const rt::Ref<SWEntity>& part) {
    return part->GetDestroyed() || EntityExtensions::GetParentId(part) != 0 || FindAbove(part) != whole;
  });
  return parts;
}

// Removes the saved parts that the predicate names from a fresh copy of a template.
template <class F>
void DropParts(const rt::Ref<SWEntity>& whole, const F& hasLeft) {
  for (const rt::Ref<SWEntity>& part : PartsOf(whole))
    EntityExtensions::IsPersistenceOn(part) && hasLeft(part) ? part->SelfDestruct() : DropParts(part, hasLeft);
}

rt::Ref<EntityTransformData> PlaceOf(const rt::Ref<SWEntity>& entity) {
  const auto place = rt::New<EntityTransformData>();
  place->SetTransform(entity->GetTransform(), false);
  return place;
}

// Spawns what the link leads to where it was in another thing. Returns false for one that must not be made.
bool SpawnOut(EntityChildData& link, const rt::Ref<EntityTransformData>& thing, const std::string& stageName) {
  EntitySpawnOptions options;
  options.specifyStage = stageName;
  options.ignoreDataBagHashCode = true;
  const rt::Ref<EntityTransformData> in = link.GetTransform();
  if (thing && in)
    options.transformData = rt::New<EntityTransformData>(
        thing->GetPosition() + thing->GetRotation() * (thing->GetScale() * in->GetPosition()),
        thing->GetRotation() * in->GetRotation(), in->GetScale());
  const rt::Ref<EntitySpawner> spawner = SimWorldMan::GetEntitySpawner();
  const rt::Ref<SWEntity> toy = link.GetEntityData()
                                    ? spawner->SpawnByData(link.GetEntityData(), options)
                                    : spawner->SpawnByDataBagPointer(link.GetDataBagPointer(), options);
  if (toy && toy->GetEntityData()->GetCurrentState() == EntityStates::Parented) LayDown(toy);
  return !!toy;
}

// Sets down the saved parts of an entity: those that belong to it, or those that stand for themselves.
void SetDownParts(const rt::Ref<SWEntity>& whole, bool belonging) {
  for (const rt::Ref<SWEntity>& part : PartsOf(whole)) {
    if (!EntityExtensions::IsPersistenceOn(part)) {
      SetDownParts(part, belonging);
    } else if (!!EntityMoves::FindWhole(part) == belonging) {
      EntityMoves::TakeOut(part);
      if (part->GetEntityData() && part->GetEntityData()->GetCurrentState() == EntityStates::Settle) LayDown(part);
    }
  }
}

// What waits in a wrapper of the scene has records there too. They go and come back with that of the wrapper.
void RemoveFromStage(const rt::Ref<SWEntity>& entity, const rt::Ref<SimWorldStage>& stage) {
  if (!stage || !stage->GetSerializer()) return;
  stage->GetSerializer()->RemoveEntity(entity);
  for (const rt::Ref<SWEntity>& part : PartsOf(entity))
    if (part->GetIsSceneEntity() && part->GetEntityData()) RemoveFromStage(part, stage);
}
void AddToStage(const rt::Ref<SWEntity>& entity, IStageSerializer& stored) {
  stored.AddEntity(entity);
  for (const rt::Ref<SWEntity>& part : PartsOf(entity))
    if (part->GetIsSceneEntity() && part->GetEntityData() && stored.IsEntityDeleted(part->GetPresetId()))
      AddToStage(part, stored);
}

}  // namespace

void EntityMoves::FillLink(EntityChildData& link, const rt::Ref<SWEntity>& entity) {
  const std::optional<DataBagPointerData> pointer = EntityBags::GetPointer(entity);
  const rt::Ref<EntityData> record = entity->GetEntityData();
  // An update may have ended the use of a bag.
  const auto formerBag = pointer ? nullptr : rt::Cast<DataBagData>(record->GetKmParent());
  link.SetEntityData(pointer ? nullptr : record);
  link.SetDataBagPointer(pointer.value_or(DataBagPointerData()));
  if (formerBag) formerBag->SetRootEntityData(nullptr);
}

rt::Ref<SWEntity> EntityMoves::FindWhole(const rt::Ref<SWEntity>& part) {
  const rt::Ref<SWEntity> above = EntityExtensions::GetParentId(part) == 0 ? FindAbove(part) : nullptr;
  if (!above) return nullptr;
  if (const rt::Ref<SWEntity> whole = FindWhole(above)) return whole;
  const bool belongs = !part->GetIsSceneEntity() || IsWrapper(above);
  return belongs && EntityExtensions::IsPersistenceOn(above) ? above : nullptr;
}

bool EntityMoves::IsWrapped(const rt::Ref<SWEntity>& entity) {
  for (rt::Ref<SWEntity> above = FindAbove(entity); above; above = FindAbove(above))
    if (IsWrapper(above)) return true;
  return false;
}

void EntityMoves::TakeOut(const rt::Ref<SWEntity>& part) {
  rt::Ref<SWEntity> whole = FindWhole(part);
  if (!whole) whole = FindAbove(part);
  while (whole && !EntityExtensions::IsPersistenceOn(whole)) whole = FindAbove(whole);
  part->GetTransform()->SetParent(nullptr);
  if (!EntityExtensions::IsPersistenceOn(part)) return;
  if (whole && whole->GetEntityData()) Count(whole->GetEntityData(), CounterOf(part->GetEntityId()));
  if (!part->GetEntityData()) return;
  if (part->GetIsSceneEntity()) LeaveScenePlace(part);
  EntityRelationship::SyncPersistenceRoot(part);
  // Its own template may not have what hangs in it.
  if (!IsWrapper(part)) SetDownParts(part, true);
}

void EntityMoves::SetDownRiders(const rt::Ref<SWEntity>& entity) { SetDownParts(entity, false); }

void EntityMoves::DropWhatHasLeft(const rt::Ref<SWEntity>& whole) {
  const rt::Ref<SimWorldStage> stage = EntityExtensions::GetStage(whole);
  if (!stage || whole->GetIsSceneEntity() || !EntityExtensions::IsPersistenceOn(whole)) return;
  const rt::Ref<EntityData> data = whole->GetEntityData();
  // An earlier version kept toys in others by links without a slot, and the scene's own ones without any.
  BringOut(*data, PlaceOf(whole), stage->GetStageName(), true);
  const bool isFromHere = stage->GetSerializer() && stage->GetSerializer()->IsEntityDeleted(whole->GetInstanceId());
  std::map<std::string, int32_t> found;
  DropParts(whole, [&](const rt::Ref<SWEntity>& part) {
    const std::string counter = CounterOf(part->GetEntityId());
    return (isFromHere && !IsWrapper(whole)) || found[counter]++ < CountOf(data, counter);
  });
}

void EntityMoves::BringOut(EntityData& record, const rt::Ref<EntityTransformData>& place, const std::string& stageName,
                           bool onlyLoose) {
  const rt::Ref<Children> children = record.GetChildren();
  if (!children) return;
  const auto& links = children->RetrieveSource()->items;
  for (const auto& [id, link] : std::vector(links.begin(), links.end())) {
    const bool isLoose = link->GetParent().ChildKind == EntityChildKind::None;
    if (onlyLoose && !isLoose) continue;
    // One that cannot be made stays stored, and the others come.
    LogFailure([&] {
      const rt::Ref<EntityData> data = EntityBags::Follow(*link);
      const rt::Ref<SWEntity> alive = FindAlive(id);
      if (alive && link->GetEntityData() && data != alive->GetEntityData()) BringOut(*data, PlaceOf(alive), stageName);
      if (!alive && !SpawnOut(*link, place, stageName)) return;
      if (isLoose && data) Count(&record, CounterOf(OrEmpty(data->GetIdentity().EntityId)));
      children->Remove(id);
    });
  }
}

void EntityMoves::LetGo(const rt::Ref<SWEntity>& whole, const IStageSerializer& stored) {
  for (const rt::Ref<SWEntity>& part : whole->GetComponentsInChildren<SWEntity>(true)) {
    const rt::Ref<EntityChildData> link = stored.GetEntityData(part->GetPresetId(), StageEntityKind::Preset);
    if (part == whole || !link || !part->GetTransform()->IsChildOf(whole->GetTransform())) continue;
    const rt::Ref<EntityData> record = EntityBags::Follow(*link);
    const bool wasTakenOut = record && CountOf(record, PlaceCounterOf(part)) > 0;
    if (wasTakenOut || !IsWrapped(part)) part->GetTransform()->SetParent(nullptr);
  }
}

void EntityMoves::LeaveScenePlace(const rt::Ref<SWEntity>& entity) {
  const std::string counter = PlaceCounterOf(entity);
  if (!FindAbove(entity) && CountOf(entity->GetEntityData(), counter) == 0) Count(entity->GetEntityData(), counter);
}

void EntityMoves::ReturnToLastPlace(const rt::Ref<SWEntity>& entity) {
  if (!entity->GetIsSceneEntity() || EntityExtensions::GetParentId(entity) != 0 ||
      CountOf(entity->GetEntityData(), PlaceCounterOf(entity)) == 0)
    return;
  const rt::Ref<SimWorldStage> stage = EntityExtensions::GetStage(entity);
  const auto link = stage && stage->GetSerializer() ? stage->GetSerializer()->GetEntityData(entity) : nullptr;
  if (!link || !link->GetTransform()) return;
  if (FindAbove(entity)) entity->GetTransform()->SetParent(nullptr);
  // Its size is still that of the scene, where it may lie in a group with a scale.
  entity->GetTransform()->SetPositionAndRotation(link->GetTransform()->GetPosition(),
                                                 link->GetTransform()->GetRotation());
}

rt::Ref<SWEntity> EntityMoves::FindEntity(uint32_t instanceId) {
  const rt::Ref<EntityRegistry> registry = SimWorldMan::GetEntityRegistry();
  return registry && instanceId != 0 ? registry->GetEntity(instanceId) : nullptr;
}

rt::Ref<SWEntity> EntityMoves::FindAlive(uint32_t instanceId) {
  const rt::Ref<SWEntity> found = FindEntity(instanceId);
  for (rt::Ref<SWEntity> each = found; each; each = FindAbove(each))
    if (each->GetDestroyed()) return nullptr;
  return found;
}

bool EntityMoves::IsHeld(const rt::Ref<SWEntity>& entity) {
  return EntityRelationship::IsMoving(entity) ||
         (EntityExtensions::GetParentId(entity) != 0 && entity->GetTransform()->GetParent());
}

rt::Ref<Slots::ISlotIOConf> EntityMoves::FindSlot(const rt::Ref<SWEntity>& entity) {
  const EntityParentRefInfo& place = entity->GetEntityData()->parentInfo;
  const auto slot = Slots::InputSlotExtensions::GetSlotData(FindEntity(place.parentId), place.parentData.SlotIndex);
  return slot ? slot->ioConf : nullptr;
}

rt::Ref<SWEntity> EntityMoves::FindParent(const rt::Ref<SWEntity>& entity) {
  const uint32_t parentId = EntityExtensions::GetParentId(entity);
  return parentId != 0 ? FindEntity(parentId) : FindAbove(entity);
}

std::vector<rt::Ref<SWEntity>> EntityMoves::ContentsOf(const rt::Ref<SWEntity>& entity) {
  std::vector<rt::Ref<SWEntity>> contents;
  for (const rt::WeakRef<SWEntity>& each : entity->GetPlace().held)
    if (const rt::Ref<SWEntity> content = each.Lock(); Plainkit::IsValid(content)) contents.push_back(content);
  return contents;
}

rt::Ref<EntityData> EntityMoves::NewDataOf(const rt::Ref<SWEntity>& entity) {
  return rt::New<EntityData>(entity->GetInstanceId(), entity->GetEntityId(), entity->GetVariantId());
}

void EntityMoves::SetParentInfo(const rt::Ref<SWEntity>& entity, const EntityParentRefInfo& link) {
  EntityParentRefInfo& place = entity->GetEntityData()->parentInfo;
  if (const rt::Ref<SWEntity> parent = FindEntity(place.parentId))
    std::erase_if(parent->GetPlace().held, [&](const rt::WeakRef<SWEntity>& each) {
      const rt::Ref<SWEntity> held = each.Lock();
      return !held || held == entity;
    });
  place = link;
  entity->GetPlace().destination = nullptr;
  if (const rt::Ref<SWEntity> parent = FindEntity(place.parentId)) parent->GetPlace().held.push_back(entity);
}

void EntityMoves::SetStage(const rt::Ref<SWEntity>& entity, const RecordText& stageName) {
  // A stage that ends takes its entities along, so what hangs in them or stands on them goes where they go.
  for (const rt::Ref<SWEntity>& each : entity->GetComponentsInChildren<SWEntity>(true)) {
    if (!each->GetEntityData() || each->GetDestroyed()) continue;
    each->GetEntityData()->stageInfo.stageName = stageName;
    StageEntitiesProcessor::GetInstance()->RefreshEntity(each);
    for (const rt::Ref<SWEntity>& content : ContentsOf(each))
      if (!content->GetTransform()->IsChildOf(entity->GetTransform())) SetStage(content, stageName);
  }
}

void EntityMoves::RecordBelowParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& parent) {
  if (!EntityExtensions::IsPersistenceOn(entity)) return;
  if (!EntityExtensions::IsPersistenceOn(parent)) {
    throw rt::InvalidOperationException(
        rt::Format("无法将一个开启数据保存的Entity:{0}放在一个未开启数据保存的Entity:{1}下", entity, parent));
  }
  const rt::Ref<EntityData> data = parent->GetEntityData();
  if (!data) return;
  if (!data->GetChildren()) data->SetChildren(rt::New<Keelmoor::Dictionary<uint32_t, rt::Ref<EntityChildData>>>());
  const rt::Ref<Children> children = data->GetChildren();
  rt::Ref<EntityChildData> link;
  const bool isNew = !children->TryGetValue(entity->GetInstanceId(), link);
  if (isNew) link = rt::New<EntityChildData>();
  link->SetParent(entity->GetEntityData()->parentInfo.parentData);
  // A link is complete before it is saved.
  FillLink(*link, entity);
  if (isNew) children->Set(entity->GetInstanceId(), link);
}

void EntityMoves::RecordOnStage(const rt::Ref<SWEntity>& entity, const rt::Ref<SimWorldStage>& stage) {
  if (!stage || !stage->GetSerializer() || !EntityExtensions::IsPersistenceOn(entity)) return;
  // What came with a template has no record.
  if (FindWhole(entity) && !entity->GetIsSceneEntity()) return;
  if (StageRegistry::CanLinkToStage(entity, stage, true)) AddToStage(entity, *stage->GetSerializer());
}

void EntityMoves::MoveTo(const rt::Ref<SWEntity>& entity, const Place& to) {
  const rt::Ref<EntityData> data = entity->GetEntityData();
  const EntityParentRefInfo from = data->parentInfo;
  const EntityParentRefInfo link =
      to.parent ? EntityParentRefInfo{to.parent->GetInstanceId(), to.parentData} : EntityParentRefInfo();
  const bool hadParent = from.parentId != 0;
  const rt::Ref<SWEntity> oldParent = FindEntity(from.parentId);
  const RecordText oldStage = data->stageInfo.stageName;
  RecordText newStage = EntityExtensions::GetStageName(to.parent);
  if (to.stage) newStage = to.stage->GetStageName();
  const bool changesStage = oldStage != newStage;

  // The new link is written before the old one goes: whenever the app ends, one of them is there.
  SetParentInfo(entity, link);
  try {
    to.parent ? RecordBelowParent(entity, to.parent) : RecordOnStage(entity, to.stage);
  } catch (...) {
    SetParentInfo(entity, from);
    throw;
  }
  const rt::Ref<Children> formerLinks = oldParent ? oldParent->GetEntityData()->GetChildren() : nullptr;
  if (formerLinks) formerLinks->Remove(entity->GetInstanceId());
  if (EntityExtensions::IsPersistenceOn(entity) && (to.parent || changesStage))
    RemoveFromStage(entity, SimWorldMan::GetStageRegistry()->GetStage(OrEmpty(oldStage)));
  if (changesStage) SetStage(entity, newStage);
  // The new link does not say yet where the entity stands.
  if (to.parent || to.stage) EntityTransformExtensions::SaveTransform(entity);

  // All is in place before anybody hears of it: a listener may fail, or move the entity on.
  const uint32_t id = entity->GetInstanceId();
  auto tellOfLeaving = [&] {
    EntitySignalHelper::Emit(id, CommonEventNames::OnDettach);
    EmitWithId(oldParent, CommonEventNames::OnChildDettach, entity);
  };
  if (to.parent || hadParent) {
    SyncClocksAndRegions(entity, to.parent);
    if (to.parent && oldParent) tellOfLeaving();
    EntitySignalHelper::Emit(id, CommonEventNames::OnParentChange, EntityParentChangeSignal{from, link});
    if (!to.parent) tellOfLeaving();
  }
  if (to.parent) {
    EntitySignalHelper::Emit(id, CommonEventNames::OnAttach);
    EmitWithId(to.parent, CommonEventNames::OnChildAttach, entity);
  }
  if (changesStage && (to.parent || to.stage))
    EntitySignalHelper::Emit(id, CommonEventNames::OnStageChange, EntityStageChangeSignal{{oldStage}, {newStage}});

  // A slot may give a state that says nothing of the body.
  const auto body = entity->GetController<LifeLikeRigidbodyController>();
  if (body && IsHeld(entity)) body->FollowState();
  if (!hadParent || !to.stage || entity->GetDestroyed() || data->parentInfo.parentId != 0) return;
  // One that has still the state of its slot would hang where that was.
  const auto slot = Slots::InputSlotExtensions::GetSlotData(oldParent, from.parentData.SlotIndex);
  const RecordText& state = data->GetCurrentState();
  if (state == EntityStates::Parented || (slot && slot->ioConf && state == slot->ioConf->GetStateOnPlaced()))
    LayDown(entity);
}

}  // namespace Kestrum::Nimbo::SimWorld
