#pragma once
#include "world/simworld/slots/SlotIOControllerBase.h"

namespace Kestrum::Nimbo::SimWorld::Slots {

// Takes children into the slots of its entity and lets them go. The links between the two entities' data are
// EntityRelationship's, which calls it: others call that.
class EntityPlacementController : public EntityControllerBase {
  RT_OBJECT(EntityPlacementController)
  using Entity = rt::Ref<SWEntity>;
  explicit EntityPlacementController(const Entity& entity) : EntityControllerBase(entity) {}

  // Finds the slot that the hit means and has the child move there. The result is that slot, or none when it does not
  // take the child; only a missing child is an error.
  ResultWithOptionTask<rt::Ref<SlotConf>> TryAddChild(const Entity& childEnt, const rt::Ray& ray,
                                                      const rt::RayHit& hitInfo);
  ResultWithOptionTask<bool> TryAddChild(const Entity& childEnt, const rt::Ref<SlotConf>& slot, const rt::Ray& ray,
                                         const rt::RayHit& hitInfo) {
    return TryAddChild(childEnt, slot, ray, hitInfo, true);
  }
  // Puts the child into the slot at once. Without a policy, the slot's own decides what is reset.
  bool DirectlyAddChildBySlotIndex(const Entity& childEnt, int slotIndex, bool checkCondition);
  bool DirectlyAddChildBySlotIndex(const Entity& childEnt, int slotIndex, ResetTransformPolicy policy,
                                   bool checkCondition);

  // Puts the entity into a slot, whatever its condition says, or on top of what lies there where that leaves no room.
  static void PutIntoOrOnto(const Entity& entity, const Entity& parent, int slotIndex);

  // Tell whether the call above would succeed, and log why not. They change nothing, so an entity can stay where it is
  // until its new place is sure.
  bool CanAddChild(const Entity& childEnt, const rt::RayHit& hitInfo);
  bool CanAddChild(const Entity& childEnt, const rt::Ref<SlotConf>& slot, bool checkCondition);
  bool CanAddChild(const Entity& childEnt, int slotIndex, bool checkCondition) {
    return CanAddChild(childEnt, GetSlot(slotIndex), checkCondition);
  }

  // Returns the slot under the hit that bounces the child, or none. ArgumentNullException for a missing child.
  rt::Ref<SlotConf> TryReject(const Entity& childEnt, const rt::Ray& ray, const rt::RayHit& hitInfo);
  bool TryReject(const Entity& childEnt, const rt::Ref<SlotConf>& slot, const rt::Ray& ray, const rt::RayHit& hitInfo);

  // Takes the entity out of its parent's slot, with the slot's popper or without. An entity without a parent only loses
  // the one of its transform. Returns false when it stays where it is.
  static bool OperationalRemoveFromParent(const Entity& ent, bool noPopEffect, bool& removedFromParent);
  // Tells whether the entity's slot, if it lies in one, lets it go.
  static bool CanRemoveFromParent(const Entity& ent);

 private:
  ResultWithOptionTask<bool> TryAddChild(const Entity& childEnt, const rt::Ref<SlotConf>& slot, const rt::Ray& ray,
                                         const rt::RayHit& hitInfo, bool checkCondition);
  // Returns none for an index beyond the last slot. ArgumentOutOfRangeException for a negative one.
  rt::Ref<SlotConf> GetSlot(int slotIndex) const;
  rt::Ref<SlotConf> FindSlot(const Entity& childEnt, const rt::RayHit& hitInfo) const;
  bool CheckSlotCondition(const Entity& childEnt, const SlotConf& slot, SlotIOControllerBase& controller) const;
  bool CheckPersistenceState(const Entity& childEnt) const;
  // No entity may come to lie in itself.
  bool CheckIsOutside(const Entity& childEnt) const;
  bool CheckHeight(const Entity& childEnt) const;
  bool Accepts(const Entity& childEnt, const rt::Ref<SlotConf>& slot, bool checkCondition) const;
  void CheckThinStage(const Entity& childEnt) const;
  // Returns the entity that has to leave a full slot, or none when there is no way.
  Entity FindEntityToPop(const Entity& childEnt, const SlotConf& slot, SlotIOControllerBase& controller) const;
  bool HasRoom(const Entity& childEnt, const SlotConf& slot, SlotIOControllerBase& controller) const;
  // Makes the slot ready for the child.
  bool Prepare(const Entity& childEnt, const rt::Ref<SlotConf>& slot, bool checkCondition);
};

}  // namespace Kestrum::Nimbo::SimWorld::Slots
