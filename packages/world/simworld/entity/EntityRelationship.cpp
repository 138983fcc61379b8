/*
 * Carries out changes of an entity's parent or stage, and links new entities to the place that
 * their data or options name. A change of parent runs through Depart, which checks and empties the
 * old slot, then through the new parent's placement controller, and ends in Move::Arrive or
 * Move::TurnBack. The way to a stage is RemoveFromParentInternal. They share the entity's place:
 * `changes` tells which move is still current, `flight` is the running task, `destination` the
 * parent it heads for and `isEnding` bars new places. LoadData has to come before the rest, which
 * needs the entity's data.
 */
#include "world/simworld/entity/EntityRelationship.h"

#include "engine/core/text/Text.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/controllers/EntityTransformController.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/entity/running-tasks/RunningTaskMan.h"
#include "world/simworld/internal/EntityBags.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/serializing/EntityPersistenceController.h"
#include "world/simworld/slots/EntityPlacementController.h"
#include "world/simworld/stage/StageRegistry.h"
#include "world/simworld/time-zone/TimeZoneMember.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using EntityMoves::FindEntity;
using Slots::EntityPlacementController;

void Require(const rt::Ref<SWEntity>& entity, const char* name) {
  // An entity whose data has not been loaded yet counts as missing, so callers may read its data
  // without a further test.
  if (!entity || !entity->GetEntityData()) throw rt::ArgumentNullException(name);
}

// Ends the entity's way to a slot, or it would arrive there after the next change.
void EndFlight(const rt::Ref<SWEntity>& entity) {
  // Callers do this before they raise `changes`. A cancel callback that runs at once then still
  // finds its move the latest and can put the entity back, so the next step starts from the place
  // that the data names.
  if (const rt::Ref<RunningTask> flight = entity->GetPlace().flight.Lock()) flight->Cancel();
}

// An entity on its way from its old slot to a new one. Until it has arrived, its data names the old one.
class Move {
 public:
  // Raising the count makes earlier moves of this entity stale. If it was 4, this move keeps 5;
  // once another change makes it 6, Arrive and TurnBack of this one do nothing.
  Move(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& newParent, int slotIndex)
      : _entity(entity),
        _newParent(newParent),
        _slotIndex(slotIndex),
        _change(++entity->GetPlace().changes) {
    // Must be read before the entity leaves its slot, as TurnBack restores the transform from it.
    _oldPlace->SetTransform(entity->GetTransform(), true);
  }

  // Has to be called before Arrive and before the move is copied into a callback, since Depart can
  // only fill in 0.
  void SetSlot(int slotIndex) { _slotIndex = slotIndex; }
  void Arrive() const {
    const rt::Ref<SWEntity> entity = _entity.Lock(), newParent = _newParent.Lock();
    if (!IsLatest(entity)) return;
    // During the flight the new parent may have been destroyed, or put into this very entity.
    // Going on would then make a loop of parents, so the entity goes back.
    if (!newParent || newParent->GetDestroyed() || EntityRelationship::LiesIn(newParent, entity)) return TurnBack();
    EntityMoves::MoveTo(entity, {newParent, {_slotIndex, EntityChildKind::Slot}});
  }
  // Finds the way back from the entity's data, which still names the old place because only MoveTo
  // in Arrive changes it.
  void TurnBack() const {
    const rt::Ref<SWEntity> entity = _entity.Lock();
    if (!IsLatest(entity)) return;
    // Cleared first, or LiesIn would go on counting the entity as part of the parent that it does
    // not reach.
    entity->GetPlace().destination = nullptr;
    const EntityParentRefInfo place = entity->GetEntityData()->parentInfo;
    // Id 0 stands for no parent: there is no slot to return to, so the transform is only detached.
    if (place.parentId == 0) return entity->GetTransform()->SetParent(nullptr);
    const rt::Ref<SWEntity> parent = FindEntity(place.parentId);
    const auto slots = parent ? parent->GetController<EntityPlacementController>() : nullptr;
    // The last argument turns the slot's conditions off: the entity was there before and need not
    // qualify again.
    if (!slots ||
        !slots->DirectlyAddChildBySlotIndex(entity, place.parentData.SlotIndex, ResetTransformPolicy::Dont, false)) {
      // The old slot is gone too: the entity stays where it is, on its stage.
      return EntityMoves::MoveTo(entity, {.stage = EntityExtensions::GetStage(entity)});
    }
    // The slot was told to leave the transform alone, so the one kept at departure is applied here
    // and then saved.
    entity->GetController<EntityTransformController>()->InitializeByData(_oldPlace, true);
    EntityTransformExtensions::SaveTransform(entity);
  }

 private:
  bool IsLatest(const rt::Ref<SWEntity>& entity) const {
    return entity && !entity->GetDestroyed() && entity->GetPlace().changes == _change;
  }

  // Weak, so that the callbacks of a flight, which hold copies of the move, keep neither entity
  // alive.
  rt::WeakRef<SWEntity> _entity, _newParent;
  int _slotIndex;
  rt::Ref<EntityTransformData> _oldPlace = rt::New<EntityTransformData>();
  int32_t _change;
};

// Has the new parent take the entity, which goes back when that fails.
template <class F>
auto PlaceOrTurnBack(const Move& move, F place) {
  try {
    return place();
  } catch (...) {
    // By now the entity has left its old slot while its data still names it. Without this step, an
    // exception would leave the two at odds.
    move.TurnBack();
    throw;
  }
}

// Takes the entity out of its slot for a new parent, if that accepts it. Returns nothing where that is not to be done,
// with what to answer.
template <class F>
std::optional<Move> Depart(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& newParent, bool& answer,
                           F accepts) {
  Require(entity, "entity");
  Require(newParent, "newParent");
  // DestroyEntity has begun with this entity; `answer` stays false, so the caller reports a
  // refusal.
  if (entity->GetPlace().isEnding) return std::nullopt;
  // A child of this parent is done already, whatever slot was asked for: one in slot 1 that is to
  // go to slot 3 stays in slot 1, and the answer is true. For an entity in flight away from this
  // parent, the data still matches, and ending the flight is what calls it back.
  answer = entity->GetEntityData()->parentInfo.parentId == newParent->GetInstanceId();
  if (answer) {
    EndFlight(entity);
    return std::nullopt;
  }
  const auto slots = newParent->GetController<EntityPlacementController>();
  if (!slots) {
    GetWorldLogger()->Error(newParent, "目标父节点：{0}，没有EntityPlacementController，无法添加子实体：{1}。",
                            newParent, entity);
    return std::nullopt;
  }
  // Asked while nothing has been touched yet, so a refusal leaves the entity and even its running
  // flight as they were.
  if (!accepts(*slots)) return std::nullopt;
  EndFlight(entity);
  RunningTaskExtensions::CancelRunningTask(entity, EntityExtensions::kMoveTask);
  EntityMoves::SetDownRiders(entity);
  // Built before the removal, while the transform still shows the old place. The slot is not known
  // yet, and 0 only fills the gap until SetSlot.
  const Move move(entity, newParent, 0);
  bool removed = false;
  if (!EntityPlacementController::OperationalRemoveFromParent(entity, true, removed)) return std::nullopt;
  // Set only once the old slot has let go. From here LiesIn finds the entity in the new parent
  // too, though its data names the old one.
  entity->GetPlace().destination = newParent;
  return move;
}

// What becomes of the move when the new parent has chosen a slot, or none.
template <class T>
ResultWithOptionTask<bool> Follow(Move move, const rt::Ref<SWEntity>& entity, const ResultWithOptionTask<T>& placed,
                                  const rt::Ref<Slots::SlotConf>& slot) {
  // An error is only logged; whether there is a slot decides what happens next.
  if (!placed.GetError().IsNull()) GetWorldLogger()->Error(entity, placed.GetError()->ToString());
  if (slot.IsNull()) {
    move.TurnBack();
  } else {
    // The callbacks below copy the move, so the slot has to be in it before they are made.
    move.SetSlot(slot->index);
    using Policy = RunningTask::CallbackPolicy;
    placed.Then([move] { move.Arrive(); }, Policy::OnSucess);
    if (placed.GetHasTask() && !placed.GetTask()->GetIsFinished()) {
      // Keeps the task within reach of EndFlight, IsMoving and FinishMoves. A task that is already
      // finished needs neither this nor a way back.
      entity->GetPlace().flight = placed.GetTask();
      placed.GetTask()->AddFinishCallback([move] { move.TurnBack(); }, Policy::OnError | Policy::OnCancelled);
    }
  }
  // True means that a slot was chosen, not that the entity has arrived: that may wait for the
  // task.
  return {!slot.IsNull(), placed.GetTask()};
}

bool RemoveFromParentInternal(const rt::Ref<SWEntity>& entity, const rt::Ref<SimWorldStage>& targetStage,
                              bool noPopEffect) {
  Require(entity, "entity");
  // A null stage means that the entity leaves for no place at all. It skips this test, which is
  // how DestroyEntity can still take out an entity that it has marked as ending.
  if (targetStage && (entity->GetPlace().isEnding || !StageRegistry::CanLinkToStage(entity, targetStage, false)))
    return false;
  EndFlight(entity);
  if (!targetStage || EntityExtensions::GetStageName(entity) != targetStage->GetStageName())
    EntityMoves::SetDownRiders(entity);
  bool hadParent = false;
  if (!EntityPlacementController::OperationalRemoveFromParent(entity, noPopEffect, hadParent)) return false;
  // Makes a move that is still pending stale, so that a late callback can't undo the new place. A
  // removal that was refused returns earlier and leaves the count alone.
  ++entity->GetPlace().changes;
  EntityMoves::MoveTo(entity, {.stage = targetStage});
  return true;
}

}  // namespace

ResultWithOptionTask<bool> EntityRelationship::SetParent(const rt::Ref<SWEntity>& entity,
                                                         const rt::Ref<SWEntity>& newParent, const rt::Ray& ray,
                                                         const rt::RayHit& hitInfo) {
  bool answer = false;
  const std::optional<Move> move = Depart(
      entity, newParent, answer, [&](EntityPlacementController& slots) { return slots.CanAddChild(entity, hitInfo); });
  // Without a move there is no task either, and the answer stands alone: true for a child of this
  // parent already, false for a refusal.
  if (!move) return answer;
  const auto placed = PlaceOrTurnBack(
      *move, [&] { return newParent->GetController<EntityPlacementController>()->TryAddChild(entity, ray, hitInfo); });
  // The controller picks the slot from the ray's hit, and its result is that slot, or null when
  // none took the entity.
  return Follow(*move, entity, placed, placed.GetResult());
}

ResultWithOptionTask<bool> EntityRelationship::SetParent(const rt::Ref<SWEntity>& entity,
                                                         const rt::Ref<SWEntity>& newParent,
                                                         const rt::Ref<Slots::SlotConf>& slot, const rt::Ray& ray,
                                                         const rt::RayHit& hitInfo) {
  bool answer = false;
  const std::optional<Move> move = Depart(entity, newParent, answer, [&](EntityPlacementController& slots) {
    return slots.CanAddChild(entity, slot, true);
  });
  if (!move) return answer;
  const auto placed = PlaceOrTurnBack(*move, [&] {
    return newParent->GetController<EntityPlacementController>()->TryAddChild(entity, slot, ray, hitInfo);
  });
  // Here the controller only answers whether it took the entity, so the given slot stands in for
  // the result and Follow can treat both overloads alike.
  return Follow(*move, entity, placed, placed.GetResult() ? slot : nullptr);
}

bool EntityRelationship::DirectlySetParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& newParent,
                                           int slotIndex, ResetTransformPolicy policy, bool checkCondition) {
  bool answer = false;
  std::optional<Move> move = Depart(entity, newParent, answer, [&](EntityPlacementController& slots) {
    return slots.CanAddChild(entity, slotIndex, checkCondition);
  });
  if (!move) return answer;
  // Done before the new slot gets to reset the transform; with Dont, nothing is woken.
  if (policy != ResetTransformPolicy::Dont) LifeLikeEntityRigidbodyComponent::WakeUpWhatLiesOn(entity->GetTransform());
  const bool isPlaced = PlaceOrTurnBack(*move, [&] {
    return newParent->GetController<EntityPlacementController>()->DirectlyAddChildBySlotIndex(entity, slotIndex, policy,
                                                                                              checkCondition);
  });
  // Has to precede Arrive, which would otherwise write slot 0 into the data.
  move->SetSlot(slotIndex);
  isPlaced ? move->Arrive() : move->TurnBack();
  return isPlaced;
}

bool EntityRelationship::RemoveFromParent(const rt::Ref<SWEntity>& entity, bool noPopEffect) {
  return RemoveFromParent(entity, SimWorldMan::GetCurrentStage(), noPopEffect);
}

bool EntityRelationship::RemoveFromParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SimWorldStage>& targetStage,
                                          bool noPopEffect) {
  // Stopped here because RemoveFromParentInternal would take null as leaving every stage.
  if (!targetStage) throw rt::ArgumentNullException("targetStage");
  return RemoveFromParentInternal(entity, targetStage, noPopEffect);
}

bool EntityRelationship::RemoveFromParent(const rt::Ref<SWEntity>& entity, const std::string& targetStageName,
                                          bool noPopEffect) {
  // A name for which the registry has no stage gives null and so ends in the exception of the
  // overload above.
  return RemoveFromParent(entity, SimWorldMan::GetStageRegistry()->GetStage(targetStageName), noPopEffect);
}

bool EntityRelationship::GoToStage(const rt::Ref<SWEntity>& entity, const rt::Ref<SimWorldStage>& targetStage,
                                   bool allowBreakParent, bool noPopEffect) {
  Require(entity, "entity");
  const EntityParentRefInfo& parent = entity->GetEntityData()->parentInfo;
  // The data decides, so an entity in flight out of a slot still counts as having its old parent.
  if (parent.parentId != 0 && !allowBreakParent) {
    GetWorldLogger()->Error(entity, "当前不允许断开父节点，但Entity: {0} 当前存在父节点：{1}。", entity,
                            parent.ParentIdAsString());
    return false;
  }
  return RemoveFromParentInternal(entity, targetStage, noPopEffect);
}

bool EntityRelationship::IsMoving(const rt::Ref<SWEntity>& entity) {
  const rt::Ref<RunningTask> flight = entity->GetPlace().flight.Lock();
  // A task that has expired or finished counts as no move.
  return flight && !flight->GetIsFinished();
}

void EntityRelationship::FinishMoves(const std::vector<rt::Ref<SWEntity>>& entities) {
  for (const rt::Ref<SWEntity>& entity : entities) {
    const rt::Ref<RunningTask> flight = entity->GetPlace().flight.Lock();
    // Needs a living destination as well: TurnBack clears it, and it expires with its entity.
    if (flight && entity->GetPlace().destination.Lock()) LogFailure([&] { flight->Complete(); });
  }
}

// Climbs both ways at each step, by the recorded parent and by the destination. For a cup in a box
// that is flying to a cart, the cup leads to the box and the box's destination to the cart, so the
// cup lies in the cart. Null gives false. The climb ends only while parents form no loop, which
// the test in Arrive helps to keep.
bool EntityRelationship::LiesIn(rt::Ref<SWEntity> entity, const rt::Ref<SWEntity>& other) {
  if (!entity || entity == other) return !!entity;
  return LiesIn(EntityMoves::FindParent(entity), other) || LiesIn(entity->GetPlace().destination.Lock(), other);
}

void EntityRelationship::DestroyEntity(const rt::Ref<SWEntity>& entity, bool alsoWipeData) {
  Require(entity, "entity");
  // Without wiping, the call does no more than check its argument; data and records stay as they
  // are.
  if (!alsoWipeData) return;
  // Comes before the contents are moved, so that listeners called on the way can't give the entity
  // a new parent or stage.
  entity->GetPlace().isEnding = true;
  // Who lies in the entity ends with it. Who only stands on it stays, and so must its record.
  for (const rt::Ref<SWEntity>& content : EntityMoves::ContentsOf(entity)) {
    const rt::Ref<SimWorldStage> stage = EntityExtensions::GetStage(content);
    // A content below the entity's transform is left to end with it. The others are given their
    // own stage as their place.
    if (!stage || content->GetTransform()->IsChildOf(entity->GetTransform())) continue;
    // Where the regular removal is refused, MoveTo alone still changes the place.
    if (!RemoveFromParentInternal(content, stage, true)) EntityMoves::MoveTo(content, {.stage = stage});
  }
  // A parent that does not let it go can't keep it either.
  if (EntityPlacementController::CanRemoveFromParent(entity) && RemoveFromParentInternal(entity, nullptr, true)) return;
  // Reached when one of the two calls above said no. The empty place leaves the entity with
  // neither parent nor stage.
  entity->GetTransform()->SetParent(nullptr);
  EntityMoves::MoveTo(entity, {});
}

void EntityRelationship::SyncTimeZoneAndLogicRegion(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& parent) {
  if (!entity || !entity->GetEntityData()) return;
  // A copy, to be compared after the clock has been switched; a reference would follow the change
  // and always match.
  const EntityParentRefInfo info = entity->GetEntityData()->parentInfo;
  if (parent && parent->GetInstanceId() != info.parentId)
    throw rt::ArgumentException("parent is not equal to entity.EntityData.parentInfo.parentId", "parent");
  // The entity's own presets hold unless it has a parent, whose clock and region then replace
  // both.
  std::string timeZone = entity->GetPresetTimeZone();
  std::string region = entity->GetPresetLogicRegion();
  if (info.parentId != 0) {
    const rt::Ref<SWEntity> followed = parent ? parent : FindEntity(info.parentId);
    if (!followed) {
      // Neither clock nor region is touched in this case, not even set to the presets.
      return GetWorldLogger()->Error(entity, "无法找到父节点Entity: {0}，无法同步时区和逻辑区域",
                                     info.ParentIdAsString());
    }
    timeZone = followed->GetTimeZone()->GetName();
    region = OrEmpty(followed->GetEntityData()->logicRegionName);
  }
  if (entity->GetTimeZoneMode() == EntityTimeZoneMode::Inherit) entity->SwitchTimeZone(timeZone);
  // A listener may have moved it on, or ended it.
  if (entity->GetDestroyed() || !(entity->GetEntityData()->parentInfo == info)) return;
  // Clock and region have separate modes, so an entity may inherit one and keep its own value for
  // the other.
  if (entity->GetLogicRegionMode() == EntityLogicRegionMode::Inherit) entity->SwitchLogicRegion(region);
}

void EntityRelationship::SyncPersistenceRoot(const rt::Ref<SWEntity>& entity, const EntitySpawnOptions& options) {
  const rt::Ref<EntityData> data = entity->GetEntityData();
  if (options.parentData.ChildKind != EntityChildKind::None) {
    // The options may give the parent itself or just its id; the place below is therefore built
    // from the parent that was found.
    const rt::Ref<SWEntity> parent = options.parent ? options.parent : FindEntity(options.parentId);
    if (!parent) {
      return GetWorldLogger()->Error(entity, "entity {0} 无法找到id为: {1}的parent entity", entity,
                                     std::string(SimWorldUtil::InstanceIdToSpan(options.parentId)));
    }
    const int slotIndex = options.parentData.SlotIndex;
    if (slotIndex < 0) return GetWorldLogger()->Error(entity, "entity {0}: parentData.slotIndex < 0", entity);
    const EntityParentRefInfo place{parent->GetInstanceId(), options.parentData};
    // Must come before the sync, which throws when the given parent is not the one in the data.
    EntityMoves::SetParentInfo(entity, place);
    SyncTimeZoneAndLogicRegion(entity, parent);
    if (!(data->parentInfo == place)) return;  // a listener has moved it on
    const auto slots = parent->GetController<EntityPlacementController>();
    if (!slots || !slots->DirectlyAddChildBySlotIndex(entity, slotIndex, ResetTransformPolicy::Dont, false)) {
      GetWorldLogger()->Error(entity, "{0}无法将{1}放入slot:{2}中。", parent, entity, slotIndex);
      // Only a child of kind Slot falls back to the parent's stage; for another kind the error is
      // all that follows.
      if (options.parentData.ChildKind != EntityChildKind::Slot) return;
      // Its slot was taken while it was away, or an update has removed it.
      entity->GetTransform()->SetPosition(parent->GetTransform()->GetPosition());
      return EntityMoves::MoveTo(entity, {.stage = EntityExtensions::GetStage(parent)});
    }
    // Filling the slot may have changed the place again, and a record for the old one would then
    // be wrong.
    if (!(data->parentInfo == place)) return;
    EntityMoves::SetStage(entity, EntityExtensions::GetStageName(parent));
    // A parent that is not saved has no record to hang this one below.
    if (EntityExtensions::IsPersistenceOn(parent)) EntityMoves::RecordBelowParent(entity, parent);
    return;
  }
  std::string stageName = options.specifyStage.empty() ? entity->GetPresetStageName() : options.specifyStage;
  // What came with the template of another entity stays with that.
  if (const auto whole = EntityMoves::FindWhole(entity)) stageName = OrEmpty(EntityExtensions::GetStageName(whole));
  // The last source for the name before the registry's default. With no stage in the options, an
  // empty preset and "hall" in the data, the entity goes to "hall". A whole with a stage overrides
  // even the stage in the options.
  if (stageName.empty()) stageName = OrEmpty(data->stageInfo.stageName);
  const rt::Ref<SimWorldStage> stage = SimWorldMan::GetStageRegistry()->GetStageOrDefault(stageName);
  if (!stage) {
    return GetWorldLogger()->Error(
        entity, "通过 stageName: {0},无法获得到任何Stage， 无法将Entity: {0} 添加到 Stage 上。", stageName, entity);
  }
  // Takes the name from the stage, which may be the default one and not the one asked for.
  EntityMoves::SetStage(entity, stage->GetStageName());
  EntityMoves::RecordOnStage(entity, stage);
}

void EntityRelationship::SyncPersistenceRoot(const rt::Ref<SWEntity>& entity) {
  // Null passes this line on purpose of the next, which throws for it; an entity that is not saved
  // returns quietly.
  if (entity && !EntityExtensions::IsPersistenceOn(entity)) return;
  Require(entity, "entity");
  const rt::Ref<SWEntity> parent = FindEntity(EntityExtensions::GetParentId(entity));
  // A parent that can't be found is treated like none, and the stage holds the record.
  if (!parent)
    EntityMoves::RecordOnStage(entity, EntityExtensions::GetStage(entity));
  else
    EntityMoves::RecordBelowParent(entity, parent);
  EntityTransformExtensions::SaveTransform(entity);
}

// Rejects what must not be assembled first, then looks for a record, and makes new data only when
// none turns up. After false, the caller must not go on with the entity.
bool EntityRelationship::LoadData(const rt::Ref<SWEntity>& entity) {
  using Mode = EntityPersistenceConf::Mode;
  const rt::Ref<Plainkit::Logger> logger = GetWorldLogger();
  const bool isSaved = EntityExtensions::IsPersistenceOn(entity);
  // The mode is read only for an entity that is saved; for others it is Off, which skips the data
  // bag below.
  const Mode mode = isSaved ? entity->entityConf->persistenceConf->mode : Mode::Off;
  // Where it will stand when it starts: another stage knows nothing of it.
  const rt::Ref<StageRegistry> stages = SimWorldMan::GetStageRegistry();
  const std::string stageName = entity->GetPresetStageName();
  const rt::Ref<SimWorldStage> stage = stages->GetStageOrDefault(stageName);
  const rt::Ref<IStageSerializer> stored = stage ? stage->GetSerializer() : nullptr;

  if (isSaved && rt::IsBlank(entity->GetEntityId())) {
    if (!entity->GetIsStatic()) {
      logger->Error(entity, "当前Entity开启了数据保存，但其EntityId为空，也并非静态Entity，无法正确保存其信息，遂忽略");
    }
  } else if (isSaved && entity->GetIsSceneEntity()) {
    // Only its own room knows whether it is still there. That may have failed to open.
    const bool isRoomMissing = !rt::IsBlank(stageName) && !stages->GetStage(stageName);
    // When the entity's room is missing, `stored` may belong to the default stage, whose word on
    // deletion does not count. So LetGo is left out then, though the scene object goes in both
    // cases.
    const bool hasLeft = stored && stored->IsEntityDeleted(entity->GetPresetId());
    if (hasLeft && !isRoomMissing) EntityMoves::LetGo(entity, *stored);
    if (hasLeft || isRoomMissing) {
      rt::Destroy(entity->GetSceneObject());
      return false;
    }
  }
  if (entity->GetIsStatic() && !entity->GetIsSceneEntity()) {
    logger->Error(entity, "无法对非isSceneEntity的非静态Entity进行初始化，请勿将一个需要实例化的Entity设置为静态");
    return false;
  }
  if (mode == Mode::DataBag && entity->GetIsStatic()) {
    logger->Error(entity, "静态Entity不允许将数据保存至DataBag中");
    return false;
  }
  rt::Ref<EntityPersistenceController> saving = entity->GetController<EntityPersistenceController>();
  if (isSaved && !saving) {
    saving = rt::New<EntityPersistenceController>(entity);
    entity->RegisterController(rt::Ref<EntityControllerBase>(saving));
  }

  // The record that it was spawned from, else the one to which its link leads, else that of its data bag.
  rt::Ref<EntityData> record = entity->GetEntityData();
  // An entity spawned from a record already has its data; a scene entity has to look for its own
  // by preset id.
  if (!record && isSaved && entity->GetIsSceneEntity()) {
    if (!stage)
      logger->Error(entity, "当前Stage，无法将Entity数据挂在到Stage上，所以无法保存当前Entity的数据。");
    const auto link = stored ? stored->GetEntityData(entity->GetPresetId(), StageEntityKind::Preset) : nullptr;
    if (link) record = EntityBags::Follow(*link);
  }
  if (mode == Mode::DataBag) {
    record = EntityBags::Load(entity, record);
    // No data has been set at this point, unless the entity came with it.
    if (!record) return false;
  }
  if (!entity->GetEntityData()) entity->SetEntityData(record ? record : EntityMoves::NewDataOf(entity));
  // Another stage may be the active one when the entity starts.
  if (stage && entity->GetIsSceneEntity()) entity->GetEntityData()->stageInfo.stageName = stage->GetStageName();
  // The region is not saved.
  if (!entity->GetEntityData()->logicRegionName)
    entity->GetEntityData()->logicRegionName = entity->GetPresetLogicRegion();
  // Comes last, when the entity has its data and the stage and region above are filled in.
  if (saving) saving->Initialize();
  return true;
}

}  // namespace Kestrum::Nimbo::SimWorld
