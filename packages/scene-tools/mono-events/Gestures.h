/*
 * Joins the gesture components of gesture-core with lists of listeners. The base recognises the
 * gesture and calls a virtual function such as RaiseDown, Raise or Began; the override here
 * invokes the list of that moment, which does nothing while its field is empty. Listeners come
 * from the other side, through a getter that makes the list at the first access, or through a
 * short call such as OnDown that passes the getter's result to Listen. EventTriggerListener has no
 * such middle step and relays the engine's calls directly. Once a component is destroyed, its
 * getters return none.
 */
#pragma once
#include "engine/ui/events/EventTrigger.h"
#include "scene-tools/gesture-core/Drags.h"
#include "scene-tools/gesture-core/Rotations.h"
#include "scene-tools/gesture-core/Swipes.h"
#include "scene-tools/gesture-core/TextureTouch.h"
#include "scene-tools/mono-events/EventOwner.h"

// Gestures that tell of their moments through lists. A call such as OnDown(action) adds a listener for good; the
// functions of Gestures_Extensions take a token. How each gesture is recognised, and its settings, stand with its base
// in scene-tools/gesture-core.
namespace Tovu::E3D::Events::Gestures {

using ::GestureCore::EightDirectionType;
using ::GestureCore::LimitShaft;
using ::GestureCore::LimitType;
using ::GestureCore::Pointer;
using ::GestureCore::ScreenAdapterType;

// The lists of the drag component T, one for each DragMoment.
template <class T, class Drag = ::GestureCore::PointerDrag>
class DragEventBase : public EventOwner<::GestureCore::DragOf<T, Drag>> {
  using List = MonoEvent1<rt::Ref<T>>;

 public:
  using Action = rt::Action<const rt::Ref<T>&>;
  MONO_EVENT(OnOffsetEvent, List)
  MONO_EVENT(OnDownEvent, List)
  MONO_EVENT(OnBeginDragEvent, List)
  MONO_EVENT(OnDragEvent, List)
  // While somebody listens to it, a release without a drag is a click and no longer the end of a drag.
  MONO_EVENT(OnClickEvent, List)
  MONO_EVENT(OnDragEndEvent, List)

  using Drag::OnBeginDrag;
  using Drag::OnDrag;
  rt::Ref<T> OnOffset(const Action& action) { return Chain(GetOnOffsetEvent(), action); }
  // The getter runs first, so the list is made even for a missing action, which Add then refuses.
  // After destruction the getter logs its error and returns none; nothing is added, yet the
  // component still comes back.
  rt::Ref<T> OnDown(const Action& action) { return Chain(GetOnDownEvent(), action); }
  // The using line above keeps the base's OnBeginDrag visible, which this overload would otherwise
  // hide; the same holds for OnDrag.
  rt::Ref<T> OnBeginDrag(const Action& action) { return Chain(GetOnBeginDragEvent(), action); }
  rt::Ref<T> OnDrag(const Action& action) { return Chain(GetOnDragEvent(), action); }
  // Adding a listener here changes how the next release is judged, because IsClickWanted then
  // answers true. A missing action makes an empty list and changes nothing.
  rt::Ref<T> OnClick(const Action& action) { return Chain(GetOnClickEvent(), action); }
  rt::Ref<T> OnDragEnd(const Action& action) { return Chain(GetOnDragEndEvent(), action); }

 protected:
  // The value of the moment is the index into the array, so the entries must stand in the order of
  // the DragMoment enumeration: value 0 invokes m_OnOffsetEvent and value 4 m_OnClickEvent. A
  // moment added there needs its entry here at the same place, or the index picks a wrong list or
  // runs past the six entries.
  void Raise(::GestureCore::DragMoment moment) override {
    const EventField<List>* byMoment[] = {&m_OnOffsetEvent, &m_OnDownEvent,  &m_OnBeginDragEvent,
                                          &m_OnDragEvent,   &m_OnClickEvent, &m_OnDragEndEvent};
    // The temporary reference lives until Invoke has returned, so the listeners can use the
    // component throughout.
    byMoment[size_t(moment)]->Invoke(rt::Ref(this->AsT()));
  }
  // Reads the field and not the getter, so that asking neither makes a list nor logs an error.
  // HasListeners skips cancelled tokens: when the only click listener's token is cancelled, the
  // answer is false again at once, although its entry may still be in the list.
  bool IsClickWanted() const override {
    const List* list = m_OnClickEvent.Get();
    return list && list->HasListeners();
  }

 private:
  // Returns the component whether or not the action was added, so calls can be strung together, as
  // in drag->OnDown(a)->OnDragEnd(b).
  rt::Ref<T> Chain(const rt::Ref<List>& list, const Action& action) {
    Listen(list, action);
    return this->AsT();
  }
};

class DragEvent2D : public DragEventBase<DragEvent2D, ::GestureCore::CanvasDrag> {
  RT_OBJECT(DragEvent2D)
};

// The plane drag is itself a template over the final class, so the default base of DragEventBase
// does not serve here.
class DragEvent3D : public DragEventBase<DragEvent3D, ::GestureCore::PlaneDragOf<DragEvent3D>> {
  RT_OBJECT(DragEvent3D)
};

// An event trigger with lists in place of the authored entries for nine kinds of events.
class EventTriggerListener : public EventOwner<rt::EventTrigger> {
  // Each relay overrides the engine's call and does not go on to rt::EventTrigger's own handler. A
  // kind that has no relay here keeps the behaviour of the base.
  RT_OBJECT(EventTriggerListener)
  MONO_RELAY(OnPointerEnter, OnPointerEnterEvent, rt::PointerEventData)
  MONO_RELAY(OnPointerExit, OnPointerExitEvent, rt::PointerEventData)
  MONO_RELAY(OnPointerDown, OnPointerDownEvent, rt::PointerEventData)
  MONO_RELAY(OnPointerUp, OnPointerUpEvent, rt::PointerEventData)
  MONO_RELAY(OnPointerClick, OnPointerClickEvent, rt::PointerEventData)
  MONO_RELAY(OnBeginDrag, OnBeginDragEvent, rt::PointerEventData)
  MONO_RELAY(OnDrag, OnDragEvent, rt::PointerEventData)
  MONO_RELAY(OnEndDrag, OnEndDragEvent, rt::PointerEventData)
  MONO_RELAY(OnMove, OnMoveEvent, rt::AxisEventData)

  // Hands an event on to all other objects under the pointer: PassEvent(data, &IPointerClickHandler::OnPointerClick).
  template <class T>
  static void PassEvent(const Pointer& eventData, void (T::*function)(const Pointer&)) {
    ::GestureCore::PassEvent(eventData, function);
  }
};

class SlideEvent : public EventOwner<::GestureCore::SlideOf<SlideEvent>> {
  // The quoted words appear in the error after destruction, so a late GetOnDownEvent() is logged
  // as OnDownAction. Search the log for that word and not for the getter's name.
  RT_OBJECT(SlideEvent)
  MONO_EVENT_CALLED(OnDownEvent, "OnDownAction", MonoEvent0)
  MONO_EVENT_CALLED(OnDragEvent, "OnDragAction", MonoEvent0)
  MONO_EVENT_CALLED(OnCompleteEvent, "OnCompleteAction", MonoEvent0)
  MONO_EVENT_CALLED(OnUpdateEvent, "OnUpdateAction", MonoEvent2<Direction, Pointer>)

  using Slide::OnDrag;
  void OnDown(const rt::Action<>& action) { Listen(GetOnDownEvent(), action); }
  void OnDrag(const rt::Action<>& action) { Listen(GetOnDragEvent(), action); }
  void OnComplete(const rt::Action<>& action) { Listen(GetOnCompleteEvent(), action); }
  // The action's type has to fit the list's own: Argument turns the pair Direction and Pointer
  // into Direction by value and Pointer by const reference.
  void OnUpdate(const rt::Action<Direction, const Pointer&>& action) { Listen(GetOnUpdateEvent(), action); }

 protected:
  void RaiseDown() override { m_OnDownEvent.Invoke(); }
  void RaiseDrag() override { m_OnDragEvent.Invoke(); }
  void RaiseUpdate(Direction direction, const Pointer& pointer) override { m_OnUpdateEvent.Invoke(direction, pointer); }
  void RaiseComplete() override { m_OnCompleteEvent.Invoke(); }
};

class EightDirectionEvent : public EventOwner<::GestureCore::EightDirectionOf<EightDirectionEvent>> {
  RT_OBJECT(EightDirectionEvent)
  MONO_EVENT(OnUpdateAction, MonoEvent1<EightDirectionType>)
  void OnUpdate(const rt::Action<EightDirectionType>& action) { Listen(GetOnUpdateAction(), action); }

 protected:
  void RaiseUpdate(EightDirectionType direction) override { m_OnUpdateAction.Invoke(direction); }
};

class TurnEvent : public EventOwner<::GestureCore::TurnOf<TurnEvent>> {
  // OnDown and OnDragEnd tell of the touch, OnUpdate of the turning, so with a glide an update is
  // not proof that a finger is down.
  RT_OBJECT(TurnEvent)
  MONO_EVENT_CALLED(OnDownEvent, "OnDownAction", MonoEvent0)
  // Its listeners get the angle of each step, also those of a glide.
  MONO_EVENT(OnUpdateEvent, MonoEvent1<float>)
  MONO_EVENT(OnDragEndEvent, MonoEvent0)

  void OnDown(const rt::Action<>& action) { Listen(GetOnDownEvent(), action); }
  void OnUpdate(const rt::Action<float>& action) { Listen(GetOnUpdateEvent(), action); }
  void OnDragEnd(const rt::Action<>& action) { Listen(GetOnDragEndEvent(), action); }

 protected:
  void RaiseDown() override { m_OnDownEvent.Invoke(); }
  void RaiseUpdate(float stepAngle) override { m_OnUpdateEvent.Invoke(stepAngle); }
  void RaiseDragEnd() override { m_OnDragEndEvent.Invoke(); }
};

class ArcEvent : public EventOwner<::GestureCore::ArcOf<ArcEvent>> {
  // There are no short calls here: a listener goes in through a getter, as in
  // Listen(arc->GetOnAngleUpdateEvent(), action), which also copes with the none that a destroyed
  // component returns.
  RT_OBJECT(ArcEvent)
  MONO_EVENT(OnDownEvent, MonoEvent1<Pointer>)
  MONO_EVENT(OnBeginDragEvent, MonoEvent1<Pointer>)
  MONO_EVENT(OnDragEvent, MonoEvent1<Pointer>)
  MONO_EVENT(OnDragEndEvent, MonoEvent1<Pointer>)
  MONO_EVENT(OnAngleUpdateEvent, MonoEvent1<float>)
  MONO_EVENT(OnProgressUpdateEvent, MonoEvent1<float>)

 protected:
  void RaiseDown(const Pointer& pointer) override { m_OnDownEvent.Invoke(pointer); }
  void RaiseBeginDrag(const Pointer& pointer) override { m_OnBeginDragEvent.Invoke(pointer); }
  void RaiseDrag(const Pointer& pointer) override { m_OnDragEvent.Invoke(pointer); }
  void RaiseDragEnd(const Pointer& pointer) override { m_OnDragEndEvent.Invoke(pointer); }
  void RaiseAngle(float angle) override { m_OnAngleUpdateEvent.Invoke(angle); }
  void RaiseProgress(float progress) override { m_OnProgressUpdateEvent.Invoke(progress); }
};

class Rotate360 : public EventOwner<::GestureCore::SpinOf<Rotate360>> {
  RT_OBJECT(Rotate360)
  MONO_EVENT(OnUpdateAction, MonoEvent1<rt::Vector3>)
  rt::Ref<Rotate360> OnUpdate(const rt::Action<rt::Vector3>& action) {
    Listen(GetOnUpdateAction(), action);
    // The raw pointer becomes a new reference to this component, also when Listen has added
    // nothing.
    return this;
  }

 protected:
  void RaiseUpdate(rt::Vector3 eulerAngles) override { m_OnUpdateAction.Invoke(eulerAngles); }
};

// A touch on an object that is only seen through a render texture.
class VBaseEvent : public EventOwner<::GestureCore::TextureTouch> {
  // Brings in EventOwner once for the touch components below, which then share its single
  // destroyed flag and its record of filled fields. VDragEvent receives it as the second argument
  // of TextureDragOf, so none of them may derive from EventOwner again.
  RT_OBJECT(VBaseEvent)
};

// Its listeners, as those of the click, also get the touch's position on the screen.
class VDownEvent : public VBaseEvent {
  RT_OBJECT(VDownEvent)
  using Action = rt::Action<const rt::Ref<VDownEvent>&, rt::Vector2>;
  MONO_EVENT(OnDownEvent, MonoEvent2<rt::Ref<VDownEvent>, rt::Vector2>)

 protected:
  void Began(rt::Vector2 position) override { m_OnDownEvent.Invoke(rt::Ref(this), position); }
};

// A click is a touch that begins and ends on the object, wherever it goes in between.
class VClickEvent : public VBaseEvent {
  RT_OBJECT(VClickEvent)
  using Action = rt::Action<const rt::Ref<VClickEvent>&, rt::Vector2>;
  MONO_EVENT(OnClickEvent, MonoEvent2<rt::Ref<VClickEvent>, rt::Vector2>)

 protected:
  void Ended(rt::Vector2 position) override {
    // Only the last position is tested. A touch that is let go beside the object invokes nothing,
    // so a listener that reacted to VDownEvent is not told here that the click has failed.
    if (IsHit(position)) m_OnClickEvent.Invoke(rt::Ref(this), position);
  }
};

class VDragEvent : public ::GestureCore::TextureDragOf<VDragEvent, VBaseEvent> {
  RT_OBJECT(VDragEvent)
  using Action = rt::Action<const rt::Ref<VDragEvent>&>;
  MONO_EVENT(OnOffsetEvent, MonoEvent1<rt::Ref<VDragEvent>>)
  MONO_EVENT(OnDownEvent, MonoEvent1<rt::Ref<VDragEvent>>)
  MONO_EVENT(OnDragEvent, MonoEvent1<rt::Ref<VDragEvent>>)
  MONO_EVENT(OnDragEndEvent, MonoEvent1<rt::Ref<VDragEvent>>)

  void OnOffset(const Action& action) { Listen(GetOnOffsetEvent(), action); }
  // Unlike those of DragEventBase, these calls return nothing and cannot be strung together.
  void OnDown(const Action& action) { Listen(GetOnDownEvent(), action); }
  void OnDrag(const Action& action) { Listen(GetOnDragEvent(), action); }
  void OnDragEnd(const Action& action) { Listen(GetOnDragEndEvent(), action); }

 protected:
  // The listeners get only the component; whatever else they need about the drag they must read
  // from it.
  void RaiseOffset() override { m_OnOffsetEvent.Invoke(rt::Ref(this)); }
  void RaiseDown() override { m_OnDownEvent.Invoke(rt::Ref(this)); }
  void RaiseDrag() override { m_OnDragEvent.Invoke(rt::Ref(this)); }
  void RaiseDragEnd() override { m_OnDragEndEvent.Invoke(rt::Ref(this)); }
};

}  // namespace Tovu::E3D::Events::Gestures
