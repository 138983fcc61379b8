#pragma once
#include "engine/physics/Collider.h"
#include "engine/scene/Transform.h"
#include "world/simworld/automations/Automation.h"
#include "world/simworld/automations/EntityFilters.h"
#include "world/simworld/entity/EntityConf.h"

// The slots of an entity: the places where other entities sit as its children. A basket holds fruit, a pot its
// contents.
namespace Kestrum::Nimbo::SimWorld::Slots {

// How children get into a slot and out of it, and who counts as its content. The record's controller does the work. A
// union, to which games can add kinds of their own.
class ISlotIOConf : public virtual ICreateEntityControllerAndMap {
  RT_INTERFACE(ISlotIOConf)
  virtual ResetTransformPolicy GetResetPolicyOnPlaced() const = 0;
  // The state that a child enters; blank stands for "Parented". With "Drop" a child with a body rolls on: it comes down
  // when what it lies on is taken, and may fall out of what is carried. Else it rests in its place.
  virtual RecordText GetStateOnPlaced() const = 0;
  // Whom the slot accepts; all without one.
  virtual rt::Ref<EntityFilterConf> GetFilter() const = 0;
  // For games. The world itself does not ask.
  virtual bool GetAlsoRemoveChildrenOnDestroy() const = 0;
  // An entity that is dropped on a child of the slot goes into the slot too. Where the slot does not take it, a child
  // with a state of its own there may do so itself: a hat that is worn takes a flower.
  virtual bool GetUseChildColliderToAttach() const = 0;
  // What must hold for the slot's entity before a child comes or goes.
  virtual rt::Ref<IEntityCondition> GetAttachCondition() const = 0;
  virtual rt::Ref<IEntityCondition> GetDettachCondition() const = 0;
  // Whom the slot bounces, and when. Without either it bounces nobody.
  virtual rt::Ref<EntityFilterConf> GetRejectFilter() const = 0;
  virtual rt::Ref<IEntityCondition> GetRejectCondition() const = 0;
  const rt::Type& GetBaseControllerType() const override;
};

// A kind of slot whose children hang below one object.
class ISlotIOConfTransform : public virtual rt::Interface {
  RT_INTERFACE(ISlotIOConfTransform)
  virtual rt::Ref<rt::Transform> GetContainerTransform() const = 0;
};

// A kind of slot that can be full. Below 1 there is no limit.
class ISlotIOMaxChildCount : public virtual rt::Interface {
  RT_INTERFACE(ISlotIOMaxChildCount)
  virtual int32_t GetMaxChildCount() const = 0;
};

// What all kinds but the self slot store. Their own members have orders from 20 on.
template <class TController>
class SlotIOConfBase : public CreateEntityControllerBase<TController>, public virtual ISlotIOConf {
 public:
  ResetTransformPolicy GetResetPolicyOnPlaced() const override { return _resetTransformOnPlaced; }
  RecordText GetStateOnPlaced() const override { return _stateOnPlaced; }
  rt::Ref<EntityFilterConf> GetFilter() const override { return _filter; }
  rt::Ref<IEntityCondition> GetAttachCondition() const override { return _attachCondition; }
  rt::Ref<IEntityCondition> GetDettachCondition() const override { return _dettachCondition; }
  rt::Ref<EntityFilterConf> GetRejectFilter() const override { return _rejectFilter; }
  rt::Ref<IEntityCondition> GetRejectCondition() const override { return _rejectCondition; }

  ResetTransformPolicy _resetTransformOnPlaced = ResetTransformPolicy::All;
  RecordText _stateOnPlaced = "Parented";
  rt::Ref<EntityFilterConf> _filter;
  rt::Ref<IEntityCondition> _attachCondition;
  rt::Ref<IEntityCondition> _dettachCondition;
  rt::Ref<EntityFilterConf> _rejectFilter;
  rt::Ref<IEntityCondition> _rejectCondition;
  RT_TEMPLATE_OBJECT(SlotIOConfBase, RT_BASES(CreateEntityControllerBase<TController>, ISlotIOConf),
                     STOWBIN_FIELD(0, _resetTransformOnPlaced), STOWBIN_FIELD(1, _stateOnPlaced),
                     STOWBIN_FIELD(2, _filter), STOWBIN_FIELD(3, _attachCondition), STOWBIN_FIELD(4, _dettachCondition),
                     STOWBIN_FIELD(5, _rejectFilter), STOWBIN_FIELD(6, _rejectCondition))
};

class IEntityPopperConf;

class SlotConf : public rt::Object {
  RT_OBJECT(SlotConf)
  rt::Ref<ISlotIOConf> ioConf;
  // Makes room in a full slot, and throws out who leaves. Without one, a full slot takes nothing more.
  rt::Ref<IEntityPopperConf> popper;
  // Its place in the group, set when the entity is assembled.
  int32_t index = -1;
};

class SlotGroupConf : public rt::Object, public virtual IAfterSectionDataDriven {
  RT_OBJECT(SlotGroupConf)
  // A slot is named by its position here, also in saved links.
  RecordList<rt::Ref<SlotConf>> slots;

  // Gives the entity its placement controller, and the slots their places and controllers.
  void AfterDataDriven(const rt::Ref<SWEntity>& entity) override;
};

namespace InputSlotExtensions {
// Returns the entity's slots, absent without such a section.
const RecordList<rt::Ref<SlotConf>>& GetSlots(const rt::Ref<SWEntity>& ent);
// Returns none for a missing entity, and where there is no such slot, which is then logged.
rt::Ref<SlotConf> GetSlotData(const rt::Ref<SWEntity>& ent, int slotIndex);
rt::Ref<SlotConf> GetSlotData(const rt::Ref<EntityConf>& conf, int slotIndex);
}  // namespace InputSlotExtensions

}  // namespace Kestrum::Nimbo::SimWorld::Slots
