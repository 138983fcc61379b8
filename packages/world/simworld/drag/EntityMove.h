#pragma once
#include "engine/ui/events/EventData.h"
#include "scripting/quilox/core/TimeSession.h"
#include "world/simworld/entity/ControllerConf.h"

// How an entity can be moved with a finger: a record below its touch section says in which way, and makes the
// controller that does it.
namespace Kestrum::Nimbo::SimWorld {

// Follows one finger at a time. The entity's touch component calls it: a press, then perhaps a drag with any number of
// movements and ticks, which ends by its release or is reset, then the end of the press.
class EntityMoveControllerBase : public EntityControllerBase {
  RT_OBJECT(EntityMoveControllerBase)
  using Data = rt::Ref<rt::PointerEventData>;
  using PointerEvent = Plainkit::SimpleEventOf<Data>;

  // Triggered before the controller does its own part.
  const rt::Ref<PointerEvent> EventMouseDown = rt::New<PointerEvent>();
  const rt::Ref<PointerEvent> EventMouseUp = rt::New<PointerEvent>();
  const rt::Ref<PointerEvent> EventBeginDrag = rt::New<PointerEvent>();
  const rt::Ref<PointerEvent> EventDrag = rt::New<PointerEvent>();
  const rt::Ref<PointerEvent> EventEndDrag = rt::New<PointerEvent>();
  const rt::Ref<Plainkit::SimpleEvent> EventResetDrag = rt::New<Plainkit::SimpleEvent>();

  void InvokeMouseDown(Data data) { Invoke(EventMouseDown, &EntityMoveControllerBase::OnMouseDown, data); }
  // Gets no data when the press is taken back.
  void InvokeMouseUp(Data data) { Invoke(EventMouseUp, &EntityMoveControllerBase::OnMouseUp, data); }
  void InvokeBeginDrag(Data data) { Invoke(EventBeginDrag, &EntityMoveControllerBase::BeginDrag, data); }
  void InvokeDrag(Data data) { Invoke(EventDrag, &EntityMoveControllerBase::OnDrag, data); }
  void InvokeEndDrag(Data data) { Invoke(EventEndDrag, &EntityMoveControllerBase::EndDrag, data); }
  // Takes the drag back.
  void InvokeResetDrag() {
    rt::Ref self(this);
    EventResetDrag->Trigger();
    ResetDrag();
  }
  // On each tick of the entity's clock while it is dragged.
  virtual void Update(Quillfox::TimeSession time) = 0;

 protected:
  using EntityControllerBase::EntityControllerBase;
  virtual void OnMouseDown(const Data& data) = 0;
  virtual void OnMouseUp(const Data& data) = 0;
  virtual void BeginDrag(const Data& data) = 0;
  virtual void OnDrag(const Data& data) = 0;
  virtual void EndDrag(const Data& data) = 0;
  virtual void ResetDrag() = 0;

 private:
  void Invoke(const rt::Ref<PointerEvent>& event, void (EntityMoveControllerBase::*operation)(const Data&),
              const Data& data) {
    rt::Ref self(this);
    event->Trigger(data);
    (this->*operation)(data);
  }
};

// A union, to which games can add ways of their own.
class EntityMoveConf : public rt::Object, public virtual ICreateEntityControllerSimple {
  RT_OBJECT(EntityMoveConf)
  enum class Type : int32_t { DragAndDrop = 0, Slide = 1 };
  RT_NESTED_ENUM(Type, DragAndDrop, Slide)
  virtual Type GetMoveType() const = 0;
};

}  // namespace Kestrum::Nimbo::SimWorld
