#pragma once
#include "world/simworld/slots/SlotIOControllerBase.h"

// The simple kinds of slots. The others are in BoundsAreaSlot.h and TriggerSlot.h.
namespace Kestrum::Nimbo::SimWorld::Slots {

// Children gather at one point.
class BasicSlotIOController : public SlotIOControllerBase {
  RT_OBJECT(BasicSlotIOController)
  explicit BasicSlotIOController(const rt::Ref<SWEntity>& entity);
  bool IsReadOnly(const Conf&) override { return false; }
  bool IsCurrentSlot(const Conf& conf, const rt::RayHit& hitInfo) override;
  ResultWithOptionTask<bool> TryPlaceEntity(const Conf& conf, const Entity& childEnt, const rt::Ray& ray,
                                            const rt::RayHit& hitInfo) override;
};

class BasicSlotIOConf : public SlotIOConfBase<BasicSlotIOController>,
                        public virtual ISlotIOConfTransform,
                        public virtual ISlotIOMaxChildCount {
  RT_OBJECT(BasicSlotIOConf)
  int32_t maxChildCount = -1;
  // Holds the children, and is the point where they go; without one they go to the entity's own place.
  rt::Ref<rt::Transform> transform;
  // No hit means this slot.
  bool disableCollision = false;
  // What has to be hit; else the collider on `transform`, or any on that object or on the entity itself.
  rt::Ref<rt::Collider> customCollider;
  bool useChildColliderToAttach = false;

  rt::Ref<rt::Transform> GetContainerTransform() const override { return transform; }
  int32_t GetMaxChildCount() const override { return maxChildCount; }
  bool GetAlsoRemoveChildrenOnDestroy() const override { return true; }
  bool GetUseChildColliderToAttach() const override { return useChildColliderToAttach; }
};

// Children pile up in one direction, and close the gap when one leaves.
class StackingSlotIOController : public SlotIOControllerBase {
  RT_OBJECT(StackingSlotIOController)
  explicit StackingSlotIOController(const rt::Ref<SWEntity>& entity);
  bool IsReadOnly(const Conf&) override { return false; }
  bool IsCurrentSlot(const Conf& conf, const rt::RayHit& hitInfo) override;
  ResultWithOptionTask<bool> TryPlaceEntity(const Conf& conf, const Entity& childEnt, const rt::Ray& ray,
                                            const rt::RayHit& hitInfo) override;

  // Gives the transforms the order in which they lie. Children come back in any order, and out of a gift too; all must
  // have their places by then.
  void SortPiles();
  void OnCompletelyInitialized() override { SortPiles(); }

 protected:
  void OnAddChildWithTransform(const rt::Ref<ISlotIOConfTransform>& conf, const Entity& childEnt,
                               ResetTransformPolicy policy) override;
  void OnRemoveChildWithTransform(const rt::Ref<ISlotIOConfTransform>& conf, const Entity& childEnt) override;
};

class StackingSlotIOConf : public SlotIOConfBase<StackingSlotIOController>,
                           public virtual ISlotIOConfTransform,
                           public virtual ISlotIOMaxChildCount {
  RT_OBJECT(StackingSlotIOConf)
  enum class StackDirection : int32_t { X = 0, Y = 1, Z = 2, Custom = 3 };
  RT_NESTED_ENUM(StackDirection, X, Y, Z, Custom)

  int32_t maxChildCount = -1;
  // The children's container and the foot of the pile, whose axes count.
  rt::Ref<rt::Transform> transform;
  rt::Ref<rt::Collider> customCollider;
  StackDirection stackDirection = StackDirection::Y;
  // In the world, taken as it is: a length of 2 doubles all distances.
  rt::Vector3 customStackDirection;

  rt::Ref<rt::Transform> GetContainerTransform() const override { return transform; }
  int32_t GetMaxChildCount() const override { return maxChildCount; }
  bool GetAlsoRemoveChildrenOnDestroy() const override { return true; }
  bool GetUseChildColliderToAttach() const override { return true; }
};

// Its content is the entity over which its owner is being dragged: always one, which may be absent.
class HoveringEntityIOController : public SlotIOControllerBase {
  RT_OBJECT(HoveringEntityIOController)
  explicit HoveringEntityIOController(const rt::Ref<SWEntity>& entity) : SlotIOControllerBase(entity) {}
  bool IsReadOnly(const Conf&) override { return true; }
  // NullReferenceException for an owner without hover detection.
  std::vector<Entity> GetEntities(const Conf& conf) override;
  bool CheckIsFull(const Conf&, const Entity&) override { return false; }
  bool IsCurrentSlot(const Conf&, const rt::RayHit&) override { return false; }
  ResultWithOptionTask<bool> TryPlaceEntity(const Conf&, const Entity&, const rt::Ray&, const rt::RayHit&) override {
    return false;
  }
};

class HoveringEntityIOConf : public SlotIOConfBase<HoveringEntityIOController> {
  RT_OBJECT(HoveringEntityIOConf)
  bool GetAlsoRemoveChildrenOnDestroy() const override { return false; }
  bool GetUseChildColliderToAttach() const override { return false; }
};

// Its content is its owner, for conditions and recipes that can only read slots.
class SelfSlotIOController : public SlotIOControllerBase {
  RT_OBJECT(SelfSlotIOController)
  explicit SelfSlotIOController(const rt::Ref<SWEntity>& entity) : SlotIOControllerBase(entity) {}
  bool IsReadOnly(const Conf&) override { return true; }
  std::vector<Entity> GetEntities(const Conf&) override { return {GetOwnerEntity()}; }
  bool IsCurrentSlot(const Conf&, const rt::RayHit&) override { return false; }
  // NotSupportedException.
  ResultWithOptionTask<bool> TryPlaceEntity(const Conf& conf, const Entity& childEnt, const rt::Ray& ray,
                                            const rt::RayHit& hitInfo) override;
};

class SelfSlotIOConf : public rt::Object,
                       public virtual ISlotIOConf,
                       public ICreateEntityControllerOf<SelfSlotIOController> {
  RT_OBJECT(SelfSlotIOConf)
  ResetTransformPolicy GetResetPolicyOnPlaced() const override { return ResetTransformPolicy::None; }
  RecordText GetStateOnPlaced() const override { return "Settle"; }
  rt::Ref<EntityFilterConf> GetFilter() const override { return nullptr; }
  bool GetAlsoRemoveChildrenOnDestroy() const override { return false; }
  bool GetUseChildColliderToAttach() const override { return false; }
  rt::Ref<IEntityCondition> GetAttachCondition() const override { return nullptr; }
  rt::Ref<IEntityCondition> GetDettachCondition() const override { return nullptr; }
  rt::Ref<EntityFilterConf> GetRejectFilter() const override { return nullptr; }
  rt::Ref<IEntityCondition> GetRejectCondition() const override { return nullptr; }
};

}  // namespace Kestrum::Nimbo::SimWorld::Slots
