#pragma once
#include "engine/math/Shapes.h"
#include "engine/physics/Physics.h"
#include "world/simworld/ResultWithOptionTask.h"
#include "world/simworld/slots/SlotConf.h"

namespace Kestrum::Nimbo::SimWorld::Slots {

// Serves all slots of one kind on one entity. Children of the usual kinds are the entities right below the container
// object; other kinds override what has to do with that. A record of another kind is an InvalidOperationException.
class SlotIOControllerBase : public EntityControllerBase {
  RT_OBJECT(SlotIOControllerBase)
  using Conf = rt::Ref<ISlotIOConf>;
  using Entity = rt::Ref<SWEntity>;

  // Returns the controller of a slot, or none.
  static rt::Ref<SlotIOControllerBase> Of(const rt::Ref<SlotConf>& slot);

  // A read-only slot takes no drops. What is put into it or taken out keeps its transform and state.
  virtual bool IsReadOnly(const Conf& conf) = 0;
  // Returns the slot's content. A kind may list an absent entity.
  virtual std::vector<Entity> GetEntities(const Conf& conf);
  // Has the child move to the place that the ray suggests, and join the slot there. The result is false for a kind that
  // takes no drops.
  virtual ResultWithOptionTask<bool> TryPlaceEntity(const Conf& conf, const Entity& childEnt, const rt::Ray& ray,
                                                    const rt::RayHit& hitInfo) = 0;
  // Is asked when the record's filter and condition say that the slot bounces the entity.
  virtual bool TryRejectEntity(const Conf&, const Entity& /*childEnt*/, const rt::Ray&, const rt::RayHit&) {
    return true;
  }
  // Tells whether the hit means this slot.
  virtual bool IsCurrentSlot(const Conf& conf, const rt::RayHit& hitInfo) = 0;
  // Children that are still moving to their place count too.
  virtual bool CheckIsFull(const Conf& conf, const Entity& childEnt);

  // Adds the child where it is, without a move.
  void DirectlyAddChild(const Conf& conf, const Entity& childEnt, ResetTransformPolicy policy) {
    AddChild(conf, childEnt, policy);
  }
  // Tells whether the slot would let the child go.
  bool CanRemoveChild(const Conf& conf, const Entity& childEnt) const;
  // Whether it is this slot's child is for the caller to know.
  bool TryRemoveChild(const Conf& conf, const Entity& childEnt);

  // The same for a slot by its index. IndexOutOfRangeException where there is none.
  Conf GetSlotConf(int slotIndex) const;
  bool IsReadOnly(int slotIndex) { return IsReadOnly(GetSlotConf(slotIndex)); }
  std::vector<Entity> GetEntities(int slotIndex) { return GetEntities(GetSlotConf(slotIndex)); }
  bool CheckIsFull(int slotIndex, const Entity& childEnt) { return CheckIsFull(GetSlotConf(slotIndex), childEnt); }
  bool TryRemoveChild(int slotIndex, const Entity& childEnt) {
    return TryRemoveChild(GetSlotConf(slotIndex), childEnt);
  }

  // The slots of the owner; none without such a section.
  const RecordList<rt::Ref<SlotConf>>& GetSlots() const;

 protected:
  // InvalidOperationException for an entity without a slot section.
  explicit SlotIOControllerBase(const rt::Ref<SWEntity>& entity);

  template <class TConf>
  static rt::Ref<TConf> EnsureConf(const Conf& conf) {
    rt::Ref<TConf> typed = rt::Cast<TConf>(conf);
    if (typed.IsNull()) throw rt::InvalidOperationException();
    return typed;
  }
  // Returns the owner's slots of that kind, and absent ones in the places of the others.
  template <class TConf>
  std::vector<rt::Ref<TConf>> GetSlotsOf() const {
    std::vector<rt::Ref<TConf>> slots;
    for (const auto& slot : OrEmpty(GetSlots())) slots.push_back(slot ? rt::Cast<TConf>(slot->ioConf) : nullptr);
    return slots;
  }
  // Rays that hit the collider then find the slot's entity, also where it lies on an entity itself.
  static void ReferTo(const rt::Ref<SWEntity>& owner, const rt::Ref<rt::Collider>& collider);

  void AddChild(const Conf& conf, const Entity& childEnt, ResetTransformPolicy policy);
  // The child joins the slot when it has arrived, and stays outside when it is stopped on the way.
  rt::Ref<RunningTask> MoveToPositionAndAddChild(const Conf& conf, const Entity& childEnt, rt::Vector3 desirePosition);

  virtual void OnAddChildWithTransform(const rt::Ref<ISlotIOConfTransform>& conf, const Entity& childEnt,
                                       ResetTransformPolicy policy);
  virtual void OnRemoveChildWithTransform(const rt::Ref<ISlotIOConfTransform>& conf, const Entity& childEnt);
  // For kinds without a container. NotImplementedException.
  virtual void OnAddChildNoTransform(const Conf& conf, const Entity& childEnt, ResetTransformPolicy policy);
  virtual void OnRemoveChildNoTransform(const Conf& conf, const Entity& childEnt);
  // With the position in the policy the child keeps its local placement, otherwise that in the world.
  static void TransformSetParent(const Entity& childEnt, const rt::Ref<rt::Transform>& parent,
                                 ResetTransformPolicy resetPolicy);

 private:
  struct Arrival {
    const ISlotIOConf* conf;
    rt::Ref<RunningTask> task;
  };
  std::vector<Arrival> _arrivals;
};

namespace InputSlotExtensions {
// Returns the entities in that slot, in its own order; none where the entity has no such slot, which is logged, or the
// slot has no controller.
std::optional<std::vector<rt::Ref<SWEntity>>> FindContent(const rt::Ref<SWEntity>& ent, int slotIndex);
}  // namespace InputSlotExtensions

}  // namespace Kestrum::Nimbo::SimWorld::Slots
