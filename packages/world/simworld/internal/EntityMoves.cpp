#include "world/simworld/internal/EntityMoves.h"

#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/Utilities.h"
#include "world/simworld/entity/EntityEventNames.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityProvider.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/controllers/EntityTransformController.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/EntityBags.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/slots/SlotConf.h"
#include "world/simworld/stage/StageEntitiesProcessor.h"
#include "world/simworld/stage/StageRegistry.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using Children = EntityData::ChildLinks;

rt::Ref<Children> ChildrenOf(const rt::Ref<SWEntity>& parent) {
  return parent && parent->GetEntityData() ? parent->GetEntityData()->GetChildren() : nullptr;
}

void EmitWithId(const rt::Ref<SWEntity>& listener, std::string_view eventName, const rt::Ref<SWEntity>& child) {
  if (listener) EntitySignalHelper::EmitWithArg(listener->GetInstanceId(), eventName, child->GetInstanceIdAsString());
}

void RemoveFromChildren(const rt::Ref<SWEntity>& parent, const rt::Ref<SWEntity>& child) {
  if (const rt::Ref<Children> children = ChildrenOf(parent)) children->Remove(child->GetInstanceId());
}

// Returns what lies in the entity's slots.
std::vector<rt::Ref<SWEntity>> ContentsOf(const rt::Ref<SWEntity>& entity) {
  std::vector<rt::Ref<SWEntity>> contents;
  for (const rt::Ref<Slots::SlotConf>& slot : OrEmpty(Slots::InputSlotExtensions::GetSlots(entity))) {
    const auto conf = slot ? rt::Cast<Slots::ISlotIOConfTransform>(slot->ioConf) : nullptr;
    const rt::Ref<rt::Transform> container = conf ? conf->GetContainerTransform() : nullptr;
    if (!container) continue;
    for (const rt::Ref<SWEntity>& each : TransformEntityEnumerable(container))
      if (EntityExtensions::GetParentId(each) == entity->GetInstanceId()) contents.push_back(each);
  }
  return contents;
}

// What lies in the entity follows with it.
void SyncClockAndRegion(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& parent) {
  EntityRelationship::SyncTimeZoneAndLogicRegion(entity, parent);
  for (const rt::Ref<SWEntity>& content : ContentsOf(entity)) SyncClockAndRegion(content, entity);
}

// Under this name the properties of a saved entity count which of its parts have left, and under that one whether it
// has left its place in the scene. No property has such a name.
std::string CounterOf(const rt::Ref<SWEntity>& part) { return "left: " + part->GetEntityId(); }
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

// Returns what hangs in the entity and in none of its slots, as the template or the scene has it there.
std::vector<rt::Ref<SWEntity>> PartsOf(const rt::Ref<SWEntity>& whole) {
  std::vector<rt::Ref<SWEntity>> parts = whole->GetComponentsInChildren<SWEntity>(true);
  std::erase_if(parts, [&](const rt::Ref<SWEntity>& part) {
    return part->GetDestroyed() || EntityExtensions::GetParentId(part) != 0 || FindAbove(part) != whole;
  });
  return parts;
}

// How many parts have left a copy of their whole, by their counters.
using PartsGone = std::map<std::string, int32_t>;

// Tells whether one more part like this one had left the last copy than have been found so far.
bool HadLeft(const rt::Ref<SWEntity>& part, const rt::Ref<EntityData>& wholeData, PartsGone& found) {
  const std::string counter = CounterOf(part);
  if (found[counter] >= CountOf(wholeData, counter)) return false;
  ++found[counter];
  return true;
}

// Tells whether the part of a scene's entity has a record that sends it elsewhere.
bool IsElsewhere(const rt::Ref<SWEntity>& part, const IStageSerializer& stored) {
  const auto link = stored.GetEntityData(part->GetPresetId(), StageEntityKind::Preset);
  if (!link) return stored.IsEntityDeleted(part->GetPresetId());
  const rt::Ref<EntityData> record = EntityBags::Follow(*link);
  return !record || CountOf(record, PlaceCounterOf(part)) > 0;
}

PartsGone FindPartsElsewhere(const rt::Ref<SWEntity>& whole, const IStageSerializer& stored) {
  PartsGone found;
  for (const rt::Ref<SWEntity>& part : PartsOf(whole))
    if (IsElsewhere(part, stored)) ++found[CounterOf(part)];
  return found;
}

// What the scene had in an entity that is somewhere else now, below an object that is switched off.
struct KeptParts {
  uint32_t wholeId;
  rt::WeakRef<rt::SceneObject> holder;
  PartsGone gone;  // those that the scene had in it too
};
std::vector<KeptParts> keptParts;
const rt::StateReset reset([] { keptParts.clear(); }, rt::Until::ProcessEnds);

// It stands where the whole does, and ends with the stage.
rt::Ref<rt::SceneObject> MakeHolder(const rt::Ref<rt::Transform>& whole, const rt::Ref<SimWorldStage>& stage) {
  const auto holder = rt::New<rt::SceneObject>("parts of " + whole->GetSceneObject()->GetName());
  holder->SetActive(false);
  holder->GetTransform()->SetParent(whole, false);
  holder->GetTransform()->SetParent(stage->GetTransform());
  return holder;
}

void RemoveFromStage(const rt::Ref<SWEntity>& entity, const rt::Ref<SimWorldStage>& stage) {
  if (stage && stage->GetSerializer()) stage->GetSerializer()->RemoveEntity(entity);
}

// Returns where a part is, as seen from its whole.
rt::Ref<EntityTransformData> PlaceIn(const rt::Ref<SWEntity>& whole, const rt::Ref<SWEntity>& part) {
  rt::Ref<rt::Transform> at = part->GetTransform();
  const auto place = rt::New<EntityTransformData>(at->GetLocalPosition(), at->GetLocalRotation(), at->GetLocalScale());
  while ((at = at->GetParent()) != whole->GetTransform()) {
    place->SetPosition(at->GetLocalPosition() + at->GetLocalRotation() * (at->GetLocalScale() * place->GetPosition()));
    place->SetRotation(at->GetLocalRotation() * place->GetRotation());
    place->SetScale(at->GetLocalScale() * place->GetScale());
  }
  return place;
}

// Records the part below its whole, by a link without a slot. The next copy of that brings it along.
void RecordInWhole(const rt::Ref<SWEntity>& part, const rt::Ref<SWEntity>& whole) {
  EntityMoves::RecordBelowParent(part, whole);
  rt::Ref<EntityChildData> link;
  if (const auto children = ChildrenOf(whole); children && children->TryGetValue(part->GetInstanceId(), link))
    link->SetTransform(PlaceIn(whole, part));
}

// What came with the template of another entity has no record at first.
void RecordIfNew(const rt::Ref<SWEntity>& part) {
  const rt::Ref<SWEntity> whole = EntityExtensions::GetParentId(part) == 0 ? EntityMoves::FindWhole(part) : nullptr;
  if (!whole || EntityMoves::IsBelowParent(part, whole)) return;
  const rt::Ref<SimWorldStage> stage = EntityExtensions::GetStage(part);
  const bool isOnStage = stage && stage->GetSerializer() && stage->GetSerializer()->GetEntityData(part);
  if (!isOnStage) RecordInWhole(part, whole);
}

void RecordNewParts(const rt::Ref<SWEntity>& whole) {
  for (const rt::Ref<SWEntity>& part : PartsOf(whole)) {
    if (!part->GetEntityData() || !EntityExtensions::IsPersistenceOn(part)) continue;
    RecordIfNew(part);
    RecordNewParts(part);
  }
}

// Where the scene has the entity, the stage keeps what the scene has in it, too.
void AddToStage(const rt::Ref<SWEntity>& entity, IStageSerializer& stored) {
  stored.AddEntity(entity);
  if (!entity->GetIsSceneEntity()) return;
  for (const rt::Ref<SWEntity>& part : PartsOf(entity)) {
    const bool wasAway = part->GetEntityData() && EntityMoves::IsBelowParent(part, entity);
    if (!wasAway || !part->GetIsSceneEntity() || !stored.IsEntityDeleted(part->GetPresetId())) continue;
    AddToStage(part, stored);
    RemoveFromChildren(entity, part);
  }
}

// Puts the part to which the link leads into a fresh copy of its whole, unless that came with one like it.
void BringPart(EntityChildData& link, const rt::Ref<rt::Transform>& whole, std::vector<rt::Ref<SWEntity>>& fresh) {
  const rt::Ref<EntityData> record = EntityBags::Follow(link);
  if (!record) return;
  const EntityIdentityData identity = record->GetIdentity();
  const rt::Vector3 place = whole->TransformPoint(link.GetTransform()->GetPosition());
  // There may be several like it.
  std::ranges::sort(fresh, {}, [&](const rt::Ref<SWEntity>& part) {
    return rt::Distance(part->GetTransform()->GetPosition(), place);
  });
  const auto same = std::ranges::find_if(fresh, [&](const rt::Ref<SWEntity>& part) { return identity.Matches(part); });
  rt::Ref<SWEntity> part;
  if (same != fresh.end()) {
    part = *same;
    fresh.erase(same);
  } else {
    part = SimWorldMan::GetEntityProvider()->LoadEntity(OrEmpty(identity.EntityId), OrEmpty(identity.VariantId));
    part->GetTransform()->SetParent(whole, false);
    part->GetTransform()->SetLocalScale(link.GetTransform()->GetScale());
  }
  part->GetTransform()->SetPositionAndRotation(place, whole->GetRotation() * link.GetTransform()->GetRotation());
  if (link.GetEntityData()) part->SetEntityData(record);
}

}  // namespace

void EntityMoves::FillLink(EntityChildData& link, const rt::Ref<SWEntity>& entity) {
  const std::optional<DataBagPointerData> pointer = EntityBags::GetPointer(entity);
  link.SetEntityData(pointer ? nullptr : entity->GetEntityData());
  link.SetDataBagPointer(pointer.value_or(DataBagPointerData()));
}

rt::Ref<SWEntity> EntityMoves::FindWhole(const rt::Ref<SWEntity>& part) {
  const rt::Ref<SWEntity> whole = FindAbove(part);
  if (!whole || !EntityExtensions::IsPersistenceOn(whole)) return nullptr;
  return !whole->GetIsSceneEntity() || IsBelowParent(part, whole) ? whole : nullptr;
}

void EntityMoves::LeaveWhole(const rt::Ref<SWEntity>& part) {
  const rt::Ref<SWEntity> whole = FindAbove(part);
  part->GetTransform()->SetParent(nullptr);
  if (!whole || !part->GetEntityData() || !EntityExtensions::IsPersistenceOn(part)) return;
  const rt::Ref<EntityData> data = part->GetEntityData();
  if (part->GetIsSceneEntity() && CountOf(data, PlaceCounterOf(part)) == 0) Count(data, PlaceCounterOf(part));
  // A data bag is shared with the copies in other scenes, which have parts of their own.
  const bool hasOtherCopies = whole->GetIsSceneEntity() && EntityExtensions::IsRootOfDataBag(whole);
  if (whole->GetEntityData() && EntityExtensions::IsPersistenceOn(whole) && !hasOtherCopies) {
    RecordIfNew(whole);
    Count(whole->GetEntityData(), CounterOf(part));
  }
  EntityRelationship::SyncPersistenceRoot(part);
  RemoveFromChildren(whole, part);
  // Its own template may not have what hung in it.
  RecordNewParts(part);
}

void EntityMoves::DropPartsThatLeft(const rt::Ref<SWEntity>& whole) {
  const rt::Ref<EntityData> data = whole->GetEntityData();
  if (!data->GetPropertyData() || !data->GetPropertyData()->GetIntProps()) return;
  // A data bag is shared with copies elsewhere, and what has left those is still here.
  if (whole->GetIsSceneEntity() && EntityExtensions::IsRootOfDataBag(whole)) return;
  // In a scene, each part has a record that tells where it is. But the whole may have been elsewhere meanwhile, with
  // others in their place.
  const rt::Ref<SimWorldStage> stage = EntityExtensions::GetStage(whole);
  const rt::Ref<IStageSerializer> stored = whole->GetIsSceneEntity() && stage ? stage->GetSerializer() : nullptr;
  PartsGone found = stored ? FindPartsElsewhere(whole, *stored) : PartsGone();
  for (const rt::Ref<SWEntity>& part : PartsOf(whole))
    if (!(stored && IsElsewhere(part, *stored)) && HadLeft(part, data, found)) part->SelfDestruct();
}

void EntityMoves::BringParts(const rt::Ref<SWEntity>& whole) {
  const rt::Ref<Children> children = ChildrenOf(whole);
  if (!children || whole->GetIsSceneEntity()) return;
  std::vector<rt::Ref<SWEntity>> fresh = PartsOf(whole);
  const auto& links = children->RetrieveSource()->items;
  for (const auto& [id, link] : std::vector(links.begin(), links.end())) {
    if (link->GetParent().ChildKind != EntityChildKind::None) continue;
    if (FindAlive(id))
      children->Remove(id);  // it is somewhere else, and this link is from an older save
    else
      LogFailure([&] { BringPart(*link, whole->GetTransform(), fresh); });
  }
}

void EntityMoves::KeepParts(const rt::Ref<SWEntity>& whole, const rt::Ref<SimWorldStage>& stage) {
  const IStageSerializer& stored = *stage->GetSerializer();
  const rt::Ref<rt::Transform> place = whole->GetTransform();
  KeptParts kept{whole->GetPresetId(), {}, FindPartsElsewhere(whole, stored)};
  const std::vector<rt::Ref<SWEntity>> parts = whole->GetComponentsInChildren<SWEntity>(true);
  auto hasRecord = [&](const rt::Ref<SWEntity>& part) {
    return !!stored.GetEntityData(part->GetPresetId(), StageEntityKind::Preset);
  };
  for (const rt::Ref<SWEntity>& part : parts)
    if (part != whole && hasRecord(part) && IsElsewhere(part, stored)) part->GetTransform()->SetParent(nullptr);
  rt::Ref<rt::SceneObject> holder;
  for (const rt::Ref<SWEntity>& part : parts) {
    if (part == whole || !part->GetTransform()->IsChildOf(place)) continue;
    if (hasRecord(part)) {
      if (!holder) holder = MakeHolder(place, stage);
      part->GetTransform()->SetParent(holder->GetTransform());
    } else if (stored.IsEntityDeleted(part->GetPresetId())) {
      KeepParts(part, stage);  // it has gone another way than the whole
    }
  }
  if (!holder) return;
  kept.holder = holder;
  std::erase_if(keptParts, [](const KeptParts& each) { return !each.holder.Lock(); });
  keptParts.push_back(std::move(kept));
  const rt::Ref<SWEntity> elsewhere = FindEntity(whole->GetPresetId());
  if (elsewhere && elsewhere->GetLifeTimeState() == EntityLifeTimeState::DoneInitialize) TakeKeptParts(elsewhere);
}

void EntityMoves::TakeKeptParts(const rt::Ref<SWEntity>& whole) {
  if (whole->GetIsSceneEntity()) return;
  const auto kept = std::ranges::find(keptParts, whole->GetInstanceId(), &KeptParts::wholeId);
  if (kept == keptParts.end()) return;
  const rt::Ref<rt::SceneObject> holder = kept->holder.Lock();
  PartsGone found = std::move(kept->gone);
  keptParts.erase(kept);
  if (!holder) return;
  std::vector<rt::Ref<SWEntity>> fresh = PartsOf(whole);
  holder->GetTransform()->SetParent(whole->GetTransform(), false);
  holder->GetTransform()->SetLocalPosition({});
  holder->GetTransform()->SetLocalRotation(rt::Quaternion::Identity());
  holder->GetTransform()->SetLocalScale(rt::Vector3::One());
  for (const rt::Ref<rt::Transform>& part : std::vector(holder->GetTransform()->GetChildren())) {
    const rt::Ref<SWEntity> entity = part->GetComponent<SWEntity>();
    // The one that came with the template was taken out in its place, where the scene was not there.
    if (HadLeft(entity, whole->GetEntityData(), found)) continue;
    rt::Ref<rt::Transform> place = whole->GetTransform();
    // It has a record, and the one that came with the template has none.
    const auto same = std::ranges::find(fresh, entity->GetEntityId(), &SWEntity::GetEntityId);
    if (same != fresh.end()) {
      place = (*same)->GetTransform()->GetParent();
      (*same)->SelfDestruct();
      fresh.erase(same);
    }
    part->SetParent(place);
  }
  rt::Destroy(holder);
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

rt::Ref<SWEntity> EntityMoves::FindHolder(const rt::Ref<SWEntity>& entity) {
  const uint32_t parentId = EntityExtensions::GetParentId(entity);
  return parentId != 0 ? FindEntity(parentId) : FindAbove(entity);
}

rt::Ref<EntityData> EntityMoves::NewDataOf(const rt::Ref<SWEntity>& entity) {
  return rt::New<EntityData>(entity->GetInstanceId(), entity->GetEntityId(), entity->GetVariantId());
}

bool EntityMoves::IsBelowParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& parent) {
  const rt::Ref<Children> children = ChildrenOf(parent);
  return children && children->ContainsKey(entity->GetInstanceId());
}

void EntityMoves::SetStage(const rt::Ref<SWEntity>& entity, const RecordText& stageName) {
  const RecordText former = std::exchange(entity->GetEntityData()->stageInfo.stageName, stageName);
  StageEntitiesProcessor::GetInstance()->RefreshEntity(entity);
  // A stage that ends takes its entities along, so what lies in them goes where they go.
  for (const rt::Ref<SWEntity>& content : ContentsOf(entity)) SetStage(content, stageName);
  if (former == stageName || OrEmpty(former).empty()) return;
  const rt::Ref<SimWorldStage> from = SimWorldMan::GetStageRegistry()->GetStage(*former);
  const rt::Ref<IStageSerializer> stored = from ? from->GetSerializer() : nullptr;
  for (const rt::Ref<SWEntity>& part : PartsOf(entity)) {
    if (!part->GetEntityData() || EntityExtensions::GetStageName(part) != former) continue;
    if (stored && stored->GetEntityData(part)) {
      // An entity that is not saved has no place for the record.
      if (!EntityExtensions::IsPersistenceOn(entity)) continue;
      RecordInWhole(part, entity);
      stored->RemoveEntity(part);
    }
    SetStage(part, stageName);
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
  RecordIfNew(parent);
  data->TryInitChildren();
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
  if (!stage || !stage->GetSerializer() || !EntityExtensions::IsPersistenceOn(entity) || FindWhole(entity)) return;
  // The record of one that is there already may have gone into a data bag since.
  const bool isThere = stage->GetSerializer()->GetEntityData(entity) && !EntityExtensions::IsRootOfDataBag(entity);
  if (!isThere && StageRegistry::CanLinkToStage(entity, stage, true)) AddToStage(entity, *stage->GetSerializer());
}

void EntityMoves::EnterParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& parent,
                              EntityParentData parentData) {
  const rt::Ref<EntityData> data = entity->GetEntityData();
  const EntityParentRefInfo from = data->parentInfo;
  const RecordText oldStage = data->stageInfo.stageName;
  const rt::Ref<SWEntity> oldParent = FindEntity(from.parentId);

  // The new link is written before the old one goes: whenever the app ends, one of them is there.
  data->parentInfo = {parent->GetInstanceId(), parentData};
  try {
    RecordBelowParent(entity, parent);
  } catch (...) {
    data->parentInfo = from;
    throw;
  }
  const EntityParentRefInfo to = data->parentInfo;
  RemoveFromChildren(oldParent, entity);
  if (EntityExtensions::IsPersistenceOn(entity)) RemoveFromStage(entity, EntityExtensions::GetStage(entity));
  const RecordText newStage = EntityExtensions::GetStageName(parent);
  if (oldStage != newStage) SetStage(entity, newStage);

  // All is in place before anybody hears of it: a listener may fail, or move the entity on.
  SyncClockAndRegion(entity, parent);
  if (oldParent) {
    EntitySignalHelper::Emit(entity->GetInstanceId(), CommonEventNames::OnDettach);
    EmitWithId(oldParent, CommonEventNames::OnChildDettach, entity);
  }
  EntitySignalHelper::Emit(entity->GetInstanceId(), CommonEventNames::OnParentChange,
                           EntityParentChangeSignal{from, to});
  EntitySignalHelper::Emit(entity->GetInstanceId(), CommonEventNames::OnAttach);
  EmitWithId(parent, CommonEventNames::OnChildAttach, entity);

  if (oldStage != newStage)
    EntitySignalHelper::Emit(entity->GetInstanceId(), CommonEventNames::OnStageChange,
                             EntityStageChangeSignal{{oldStage}, {newStage}});
}

void EntityMoves::EnterStage(const rt::Ref<SWEntity>& entity, const rt::Ref<SimWorldStage>& stage, bool hadParent) {
  const rt::Ref<EntityData> data = entity->GetEntityData();
  const bool isSaved = EntityExtensions::IsPersistenceOn(entity);
  const EntityParentRefInfo from = data->parentInfo;
  const RecordText oldStage = data->stageInfo.stageName;
  const RecordText newStage = stage ? RecordText(stage->GetStageName()) : std::nullopt;
  const bool changesStage = oldStage != newStage;

  // As above: first the new link, then the old ones go, then the events.
  if (isSaved && stage && stage->GetSerializer() && (changesStage || hadParent))
    AddToStage(entity, *stage->GetSerializer());
  const rt::Ref<SWEntity> oldParent = hadParent ? FindEntity(from.parentId) : nullptr;
  if (isSaved) RemoveFromChildren(oldParent, entity);
  if (hadParent) data->parentInfo = {};
  if (changesStage) {
    if (isSaved && !OrEmpty(oldStage).empty())
      RemoveFromStage(entity, SimWorldMan::GetStageRegistry()->GetStage(*oldStage));
    SetStage(entity, newStage);
  }
  // The new link does not say yet where on the stage it stands.
  if (isSaved && stage) EntityTransformExtensions::SaveTransform(entity);

  if (hadParent) {
    SyncClockAndRegion(entity, nullptr);
    EntitySignalHelper::Emit(entity->GetInstanceId(), CommonEventNames::OnParentChange,
                             EntityParentChangeSignal{from, {}});
    EntitySignalHelper::Emit(entity->GetInstanceId(), CommonEventNames::OnDettach);
    EmitWithId(oldParent, CommonEventNames::OnChildDettach, entity);
  }
  if (changesStage && !OrEmpty(newStage).empty())
    EntitySignalHelper::Emit(entity->GetInstanceId(), CommonEventNames::OnStageChange,
                             EntityStageChangeSignal{{oldStage}, {newStage}});
}

}  // namespace Kestrum::Nimbo::SimWorld
