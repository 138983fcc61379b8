/*
 * Decides whether the owner's slots take a child, makes room for it and has it placed, bounced or
 * let go. A hit is turned into a slot by FindSlot; Accepts then checks slot, saving and nesting,
 * Prepare pops another entity where the slot is full, and the slot's own SlotIOControllerBase does
 * the placing. The CanAddChild methods run the same checks without popping anything. A child that
 * is to be added must have left its old slot before Prepare runs. Leaving goes the other way: the
 * slot's controller is asked first, then the popper acts, then the child is removed.
 */
#include "world/simworld/slots/EntityPlacementController.h"

#include "engine/math/Random.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/controllers/EntityTransformController.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/slots/EntityPoppers.h"
#include "world/simworld/stage/StageRegistry.h"

namespace Kestrum::Nimbo::SimWorld::Slots {

RT_CLASS(EntityPlacementController, RT_BASES(EntityControllerBase));

namespace {

Plainkit::Logger& Log() { return *SimWorldMan::GetLogger(); }

// How many entities may lie in each other. The path of a record in a save has an end.
constexpr int kHighestTower = 30;

// Counts the levels from this entity up through its longest chain of children, itself included. A
// bowl with an apple that holds a worm gives 3: worm 1, apple 2, bowl 3. Missing data counts as 1.
// The recursion ends because CheckIsOutside keeps rings from forming.
int HeightOf(const rt::Ref<EntityData>& data) {
  int highest = 0;
  if (const auto children = data ? data->GetChildren() : nullptr) {
    for (const auto& [id, link] : children->RetrieveSource()->items)
      highest = std::max(highest, HeightOf(link->GetEntityData()));
  }
  return highest + 1;
}

}  // namespace

// ---- Whether a slot takes an entity

rt::Ref<SlotConf> EntityPlacementController::GetSlot(int slotIndex) const {
  if (slotIndex < 0) throw rt::ArgumentOutOfRangeException("slotIndex");
  Entity owner = GetOwnerEntity();
  const auto& slots = OrEmpty(InputSlotExtensions::GetSlots(owner));
  if (slotIndex < std::ssize(slots)) return slots[slotIndex];
  // Both cases return none; they differ in what the log tells: an owner without slots, or an index
  // that does not match them.
  if (slots.empty())
    Log().Info(owner, "parentEntity:{0}不包含Slot配置", owner);
  else
    Log().Info(owner, "parentEntity:{0}的Slot配置数量和slotIndex不匹配：{1}", owner, slotIndex);
  return nullptr;
}

// Returns the first slot in list order that is hit, agrees to the child and has room, so a full
// slot is passed over for a later one under the same hit. Saving and nesting are left to Accepts:
// they depend on the two entities and not on the slot, so another slot would not change the
// answer.
rt::Ref<SlotConf> EntityPlacementController::FindSlot(const Entity& childEnt, const rt::RayHit& hitInfo) const {
  Entity owner = GetOwnerEntity();
  const auto& slots = InputSlotExtensions::GetSlots(owner);
  if (!slots) Log().Error(owner, "parentEntity:{0}不包含Slot配置", owner);
  // Loops over a copy, so a filter or condition that changes the owner's list cannot break the
  // iteration.
  for (const rt::Ref<SlotConf>& slot : std::vector(OrEmpty(slots))) {
    auto controller = SlotIOControllerBase::Of(slot);
    // On a tray the hit means each of its places.
    if (controller && controller->IsCurrentSlot(slot->ioConf, hitInfo) &&
        CheckSlotCondition(childEnt, *slot, *controller) && HasRoom(childEnt, *slot, *controller))
      return slot;
  }
  return nullptr;
}

// The filter looks at the child, the condition at the owner. Where either is missing, it does not
// stand in the way.
bool EntityPlacementController::CheckSlotCondition(const Entity& childEnt, const SlotConf& slot,
                                                   SlotIOControllerBase& controller) const {
  if (controller.IsReadOnly(slot.ioConf)) return false;
  rt::Ref<EntityFilterConf> filter = slot.ioConf->GetFilter();
  if (filter && !filter->Filter(childEnt)) return false;
  rt::Ref<IEntityCondition> condition = slot.ioConf->GetAttachCondition();
  return !condition || condition->Check(GetOwnerEntity());
}

bool EntityPlacementController::CheckPersistenceState(const Entity& childEnt) const {
  Entity owner = GetOwnerEntity();
  // Comes before the question of saving, so a static entity is refused even when it is not saved.
  if (childEnt->GetIsStatic()) {
    Log().Error(childEnt, "静态Entity:{0}不允许作为任何Entity的子Entity", childEnt);
    return false;
  }
  // A child that is not saved leaves nothing to record, so it may lie in an owner of either kind.
  if (!EntityExtensions::IsPersistenceOn(childEnt)) return true;
  // Asked before the owner's own persistence, so a part of a whole refuses a saved child in either
  // case.
  if (const Entity whole = EntityMoves::FindWhole(owner)) {
    Log().Error(owner, "{0} belongs to {1} and has no record that could tell of {2}", owner, whole, childEnt);
    return false;
  }
  if (EntityExtensions::IsPersistenceOn(owner)) return true;
  Log().Error(owner, "无法将开启了数据保存的Entity:{0}放在未开启数据保存的Entity:{1}下", childEnt, owner);
  return false;
}

bool EntityPlacementController::CheckIsOutside(const Entity& childEnt) const {
  Entity owner = GetOwnerEntity();
  // Asks whether the owner lies in the child, not the reverse. Letting that through would close a
  // ring, on which HeightOf would never end.
  if (!EntityRelationship::LiesIn(owner, childEnt)) return true;
  Log().Error(owner, "Entity:{0}不能放入自己的子Entity:{1}", childEnt, owner);
  return false;
}

bool EntityPlacementController::CheckHeight(const Entity& childEnt) const {
  if (!EntityExtensions::IsPersistenceOn(childEnt)) return true;
  // Starts with the child's own tower and adds one for the owner and for each entity that holds
  // it. A child of height 28 on an owner that lies in one other gives 30 and passes; with 29 it
  // gives 31 and is refused. The loop stops as soon as the limit is passed.
  int height = HeightOf(childEnt->GetEntityData());
  for (Entity below = GetOwnerEntity(); below && height <= kHighestTower; below = EntityMoves::FindParent(below))
    ++height;
  if (height <= kHighestTower) return true;
  Log().Error(childEnt, "{0} would be too high to be saved on {1}", childEnt, GetOwnerEntity());
  return false;
}

// Without checkCondition, the read-only test, the filter and the attach condition are skipped,
// while saving, nesting and height are still checked. Room is not looked at here. GetSlot and
// FindSlot may hand on none, so the controller is tested before the slot is dereferenced.
bool EntityPlacementController::Accepts(const Entity& childEnt, const rt::Ref<SlotConf>& slot,
                                        bool checkCondition) const {
  auto controller = SlotIOControllerBase::Of(slot);
  return controller && Plainkit::IsValid(childEnt) &&
         (!checkCondition || CheckSlotCondition(childEnt, *slot, *controller)) && CheckPersistenceState(childEnt) &&
         CheckIsOutside(childEnt) && CheckHeight(childEnt);
}

// Warns in the log and stops nothing. It is called from Prepare, so CanAddChild does not give this
// warning.
void EntityPlacementController::CheckThinStage(const Entity& childEnt) const {
  std::string stage = OrEmpty(EntityExtensions::GetStageName(GetOwnerEntity()));
  if (!StageRegistry::CanLinkToStage(childEnt, stage))
    Log().Error(childEnt, "Entity:{0}的持久化配置不允许跨入 ThinStage: {1}", childEnt, stage);
}

// Chooses who would leave but removes nothing, so HasRoom can use it for a mere question and
// Prepare for the real thing.
EntityPlacementController::Entity EntityPlacementController::FindEntityToPop(const Entity& childEnt,
                                                                             const SlotConf& slot,
                                                                             SlotIOControllerBase& controller) const {
  Entity owner = GetOwnerEntity();
  if (!slot.popper) {
    Log().Info(owner, "当前entity：{0}插槽{1}已满，且没有popper配置，既不能自动弹出内容也不能放置新的内容", owner,
               slot.index);
    return nullptr;
  }
  std::vector<Entity> content = controller.GetEntities(slot.ioConf);
  auto choose = [&]() -> Entity {
    switch (slot.popper->GetPopPolicy()) {
      case EntityPopPolicy::First:
        return content.empty() ? nullptr : content.front();
      case EntityPopPolicy::Last:
        return content.empty() ? nullptr : content.back();
      case EntityPopPolicy::Random:
        return content.empty() ? nullptr : content[rt::Random::Range(0, static_cast<int>(content.size()))];
      case EntityPopPolicy::TheOnePending:
        // Names the newcomer itself, which means that nothing in the slot has to go.
        return childEnt;
    }
    // Reached for a policy value that none of the cases covers.
    throw rt::NotSupportedException();
  };
  Entity chosen = choose();
  // An empty content gives none, which fails the first test. The newcomer is not asked about
  // leaving, since it does not lie in this slot.
  if (Plainkit::IsValid(chosen) && (chosen == childEnt || controller.CanRemoveChild(slot.ioConf, chosen)))
    return chosen;
  Log().Info(owner, "当前entity：{0}插槽{1}已满，并且无法自动弹出更多的内容，所以不能防止新内容", owner, slot.index);
  return nullptr;
}

bool EntityPlacementController::CanAddChild(const Entity& childEnt, const rt::Ref<SlotConf>& slot,
                                            bool checkCondition) {
  if (!Accepts(childEnt, slot, checkCondition)) return false;
  // The controller exists here, because Accepts has already failed without one.
  return HasRoom(childEnt, *slot, *SlotIOControllerBase::Of(slot));
}

bool EntityPlacementController::HasRoom(const Entity& childEnt, const SlotConf& slot,
                                        SlotIOControllerBase& controller) const {
  // A full slot still has room when something in it can be popped.
  return !controller.CheckIsFull(slot.ioConf, childEnt) || FindEntityToPop(childEnt, slot, controller);
}

bool EntityPlacementController::CanAddChild(const Entity& childEnt, const rt::RayHit& hitInfo) {
  // The child is checked first, because FindSlot hands it to filters. Conditions are off in the
  // second step, as FindSlot has just checked them.
  return Plainkit::IsValid(childEnt) && CanAddChild(childEnt, FindSlot(childEnt, hitInfo), false);
}

// ---- Coming

bool EntityPlacementController::Prepare(const Entity& childEnt, const rt::Ref<SlotConf>& slot, bool checkCondition) {
  // The refusals come before anything is popped, so a child that is turned down here costs the
  // slot nothing.
  if (!Accepts(childEnt, slot, checkCondition)) return false;
  CheckThinStage(childEnt);
  auto controller = SlotIOControllerBase::Of(slot);
  // Once something has been popped, it is not put back here if the placing that follows fails.
  if (!controller->CheckIsFull(slot->ioConf, childEnt)) return true;
  Entity leaving = FindEntityToPop(childEnt, *slot, *controller);
  // The one that is being placed has left its old slot already, and comes in addition.
  return leaving && (leaving == childEnt || EntityRelationship::RemoveFromParent(leaving, false));
}

bool EntityPlacementController::DirectlyAddChildBySlotIndex(const Entity& childEnt, int slotIndex,
                                                            bool checkCondition) {
  rt::Ref<SlotConf> slot = GetSlot(slotIndex);
  // ioConf is tested here because the policy is read from it before the other overload makes its
  // checks.
  return slot && slot->ioConf &&
         DirectlyAddChildBySlotIndex(childEnt, slotIndex, slot->ioConf->GetResetPolicyOnPlaced(), checkCondition);
}

bool EntityPlacementController::DirectlyAddChildBySlotIndex(const Entity& childEnt, int slotIndex,
                                                            ResetTransformPolicy policy, bool checkCondition) {
  rt::Ref<SlotConf> slot = GetSlot(slotIndex);
  if (!Prepare(childEnt, slot, checkCondition)) return false;
  // The controller is not tested again: Prepare has succeeded, so there is one.
  SlotIOControllerBase::Of(slot)->DirectlyAddChild(slot->ioConf, childEnt, policy);
  return true;
}

ResultWithOptionTask<bool> EntityPlacementController::TryAddChild(const Entity& childEnt, const rt::Ref<SlotConf>& slot,
                                                                  const rt::Ray& ray, const rt::RayHit& hitInfo,
                                                                  bool checkCondition) {
  if (!Prepare(childEnt, slot, checkCondition)) return false;
  // The slot's controller gives the answer, along with a task where the child still has to move.
  return SlotIOControllerBase::Of(slot)->TryPlaceEntity(slot->ioConf, childEnt, ray, hitInfo);
}

ResultWithOptionTask<rt::Ref<SlotConf>> EntityPlacementController::TryAddChild(const Entity& childEnt,
                                                                               const rt::Ray& ray,
                                                                               const rt::RayHit& hitInfo) {
  if (!Plainkit::IsValid(childEnt)) return rt::Ref<IError>(rt::New<StringError>("无效的childEnt"));
  rt::Ref<SlotConf> slot = FindSlot(childEnt, hitInfo);
  // No fitting slot is an ordinary outcome and not an error, so the result is an empty slot.
  if (!slot) return rt::Ref<SlotConf>();
  // FindSlot has already checked the conditions of this slot, so they are not asked again.
  auto result = TryAddChild(childEnt, slot, ray, hitInfo, false);
  // Turns the yes or no into the slot itself, or none when the slot's controller did not take the
  // child.
  return result.ToOtherType(result.GetResult() ? slot : nullptr);
}

namespace {

// Returns where the entity lies on what is piled up at the foot already. The holder itself does not count.
rt::Vector3 FindPlaceOnTop(rt::Vector3 foot, const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& holder) {
  // The ray starts kHighest above the foot and is just as long, so it ends at the foot and meets
  // nothing below it.
  constexpr float kHighest = 10, kGap = 0.1f;
  const float offset = EntityExtensions::GetPlaceOffset(entity, rt::Vector3::Up());
  // What is just falling there leaves no room below it.
  const float room = EntityExtensions::GetBounds(entity).GetSize().y + kGap;
  std::vector<rt::Ref<rt::Collider>> pile;
  for (const rt::RayHit& hit :
       rt::Physics::RaycastAll({foot + rt::Vector3::Up() * kHighest, -rt::Vector3::Up()}, kHighest))
    pile.push_back(hit.collider);
  // No ray meets what is hidden with its holder, and comes back with it.
  if (!holder->GetSceneObject()->GetActiveInHierarchy()) {
    for (const auto& hidden : holder->GetComponentsInChildren<rt::Collider>(true)) {
      const rt::Bounds bounds = hidden->GetBounds();
      // Tests at the collider's own middle height, so just x and z decide whether it stands over
      // the foot.
      if (bounds.Contains({foot.x, bounds.center.y, foot.z})) pile.push_back(hidden);
    }
  }
  // Goes from the lowest bottom up, because each one that counts raises the top that the next is
  // compared with. In another order, a higher one could be skipped before what carries it has been
  // counted.
  std::ranges::sort(pile, {}, [](const rt::Ref<rt::Collider>& each) { return each->GetBounds().Min().y; });
  // Stays at the foot when nothing in the pile counts; the offset is added just on top of
  // something.
  rt::Vector3 place = foot;
  float top = foot.y;
  for (const rt::Ref<rt::Collider>& each : pile) {
    const rt::Ref<SWEntity> other = SWEntityExtensions::GetSWEntity(each);
    const rt::Bounds bounds = each->GetBounds();
    // Skips scenery without an entity, the two entities themselves, and what leaves enough room
    // below it. With foot 0, height 0.5 and so room 0.6, things at 0 to 1, 1.2 to 1.7 and 3 to 4
    // give top 1, then 1.7 since 1.2 is within 1.6; the last is skipped, as 3 is above 2.3. An
    // offset of 0.25 puts the entity at 1.95.
    if (!other || other == entity || other == holder || bounds.Min().y > top + room) continue;
    // Something tall may reach above what starts later: after 0 to 2, one from 0.5 to 1 must not
    // lower the top again.
    top = std::max(top, bounds.Max().y);
    place.y = top + offset;
  }
  return place;
}

}  // namespace

void EntityPlacementController::PutIntoOrOnto(const Entity& entity, const Entity& parent, int slotIndex) {
  if (!Plainkit::IsValid(parent) || !parent->GetController<EntityPlacementController>()) return;
  const rt::Ref<SlotConf> slot = InputSlotExtensions::GetSlotData(parent, slotIndex);
  // The attempt to set the parent is part of this condition: success ends the method, and a
  // refusal leads on to the pile. The entity is tested after the attempt, because the steps below
  // move it directly.
  if (!slot || !slot->ioConf ||
      EntityRelationship::DirectlySetParent(entity, parent, slotIndex, slot->ioConf->GetResetPolicyOnPlaced(), false) ||
      !Plainkit::IsValid(entity))
    return;
  const auto holder = rt::Cast<ISlotIOConfTransform>(slot->ioConf);
  const rt::Ref<rt::Transform> container = holder ? holder->GetContainerTransform() : nullptr;
  // The pile stands at the slot's container, or at the parent itself where the slot names none.
  const rt::Vector3 foot = (container ? container : parent->GetTransform())->GetPosition();
  entity->GetTransform()->SetPosition(FindPlaceOnTop(foot, entity, parent));
  // Must follow SetPosition, or the old place would be saved.
  EntityTransformExtensions::SaveTransform(entity);
  // What it lies on may still be falling. While that is hidden, it would fall through it.
  const bool falls =
      entity->GetComponent<LifeLikeEntityRigidbodyComponent>() && parent->GetSceneObject()->GetActiveInHierarchy();
  EntityStateExtensions::GotoState(entity, falls ? EntityStates::Drop : EntityStates::Settle);
}

// ---- Bouncing

bool EntityPlacementController::TryReject(const Entity& childEnt, const rt::Ref<SlotConf>& slot, const rt::Ray& ray,
                                          const rt::RayHit& hitInfo) {
  auto controller = SlotIOControllerBase::Of(slot);
  if (!controller) return false;
  rt::Ref<EntityFilterConf> filter = slot->ioConf->GetRejectFilter();
  rt::Ref<IEntityCondition> condition = slot->ioConf->GetRejectCondition();
  // Bouncing needs both a filter and a condition: a slot that lacks one of them never bounces,
  // whereas for taking a child a missing one means consent. The controller has the last word and
  // is asked just when both agree.
  return filter && condition && filter->Filter(childEnt) && condition->Check(GetOwnerEntity()) &&
         controller->TryRejectEntity(slot->ioConf, childEnt, ray, hitInfo);
}

rt::Ref<SlotConf> EntityPlacementController::TryReject(const Entity& childEnt, const rt::Ray& ray,
                                                       const rt::RayHit& hitInfo) {
  if (!Plainkit::IsValid(childEnt)) throw rt::ArgumentNullException("childEnt");
  Entity owner = GetOwnerEntity();
  const auto& slots = InputSlotExtensions::GetSlots(owner);
  if (!slots) Log().Error(owner, "parentEntity:{0}不包含Slot配置", owner);
  // A slot that is hit but does not bounce the child does not end the search; a later one under
  // the same hit still may.
  for (const rt::Ref<SlotConf>& slot : std::vector(OrEmpty(slots))) {
    auto controller = SlotIOControllerBase::Of(slot);
    if (controller && controller->IsCurrentSlot(slot->ioConf, hitInfo) && TryReject(childEnt, slot, ray, hitInfo))
      return slot;
  }
  return nullptr;
}

// ---- Leaving

bool EntityPlacementController::CanRemoveFromParent(const Entity& ent) {
  // Expects a valid entity with data: unlike OperationalRemoveFromParent, this does not check.
  const EntityParentRefInfo& place = ent->GetEntityData()->parentInfo;
  if (place.parentId == 0) return true;
  Entity parent = SimWorldMan::GetEntityRegistry()->GetEntity(place.parentId);
  // A parent id that leads to no valid entity means no, as does a hard link.
  if (!Plainkit::IsValid(parent) || place.parentData.ChildKind == EntityChildKind::HardLink) return false;
  rt::Ref<SlotConf> slot = InputSlotExtensions::GetSlotData(parent, place.parentData.SlotIndex);
  auto controller = SlotIOControllerBase::Of(slot);
  return controller && controller->CanRemoveChild(slot->ioConf, ent);
}

// The return value tells whether the entity is free now, removedFromParent whether it was taken
// out of a slot to get there. An entity that had no parent gives true and false.
bool EntityPlacementController::OperationalRemoveFromParent(const Entity& ent, bool noPopEffect,
                                                            bool& removedFromParent) {
  removedFromParent = false;
  if (!Plainkit::IsValid(ent)) return false;
  uint32_t parentId = EntityExtensions::GetParentId(ent);
  if (parentId == 0) {
    // The data name no parent, yet the transform may still hang below another one.
    if (ent->GetTransform()->GetParent()) EntityMoves::TakeOut(ent);
    return true;
  }
  const EntityParentData link = ent->GetEntityData()->parentInfo.parentData;
  if (link.ChildKind == EntityChildKind::HardLink) {
    Log().Error(ent, "硬链接的子实体不允许被移除");
    return false;
  }
  Entity parent = SimWorldMan::GetEntityRegistry()->GetEntity(parentId);
  if (!Plainkit::IsValid(parent)) return false;
  // Logs against the parent and yields the false to return, so each refusal below is one
  // statement.
  auto refuse = [&](const char* reason) {
    Log().Error(parent, reason);
    return false;
  };
  rt::Ref<SlotConf> slot = InputSlotExtensions::GetSlotData(parent, link.SlotIndex);
  if (!slot) return refuse("无法获取父实体的Slot配置");
  auto controller = SlotIOControllerBase::Of(slot);
  if (!controller) return refuse("无法获取父实体Slot配置对应的Controller");
  // Asked before the popper throws an entity that has to stay.
  if (!controller->CanRemoveChild(slot->ioConf, ent)) return refuse("父实体拒绝了本次RemoveFromParent操作");
  // The popper acts while the entity still lies in the slot. A popper whose controller is of
  // another class is passed over, and the entity leaves without it.
  if (!noPopEffect && slot->popper)
    if (auto popper = rt::Cast<EntityPopperControllerBase>(slot->popper->GetController()))
      popper->Pop(slot->popper, ent);
  // May still refuse after CanRemoveChild has agreed; removedFromParent then stays false.
  if (!controller->TryRemoveChild(slot->ioConf, ent)) return refuse("父实体拒绝了本次RemoveFromParent操作");
  removedFromParent = true;
  return true;
}

}  // namespace Kestrum::Nimbo::SimWorld::Slots
