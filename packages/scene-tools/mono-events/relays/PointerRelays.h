/*
 * The classes here take on the event system's handler interfaces, so an object becomes a handler
 * of just those events whose component it carries. A relay macro ties a handler method to a list,
 * and the event system's call becomes an invoke of that list with the record. The raycast filter
 * works differently: its listeners give answers, which return to the caller as one bool.
 * Mono_DragHandler relays a drag a second time, with its own rule for clearing and its own words
 * for refusing a list after destruction.
 */
#pragma once
#include "engine/render/Camera.h"
#include "engine/ui/events/Handlers.h"
#include "scene-tools/mono-events/EventOwner.h"

// Components that hand the event system's events on to lists. The records are valid during the call.
namespace Tovu::E3D::Events::UI {

// The handler interfaces among the bases and the relay lines in the body belong together, one line
// for each interface. The RT_CLASS line of the class names the same interfaces again, so a new
// event touches all three places.
class UI_PointerHandler : public EventOwner<rt::Behaviour>,
                          public rt::IPointerEnterHandler,
                          public rt::IPointerExitHandler,
                          public rt::IPointerDownHandler,
                          public rt::IPointerUpHandler {
  RT_OBJECT(UI_PointerHandler)
  MONO_RELAY(OnPointerEnter, OnPointerEnterEvent, rt::PointerEventData)
  MONO_RELAY(OnPointerExit, OnPointerExitEvent, rt::PointerEventData)
  MONO_RELAY(OnPointerDown, OnPointerDownEvent, rt::PointerEventData)
  MONO_RELAY(OnPointerUp, OnPointerUpEvent, rt::PointerEventData)
};

// Kept apart from the four events above, so that listening to clicks does not make the object a
// handler of those as well.
class UI_PointerClickHandler : public EventOwner<rt::Behaviour>, public rt::IPointerClickHandler {
  RT_OBJECT(UI_PointerClickHandler)
  MONO_RELAY(OnPointerClick, OnPointerClickEvent, rt::PointerEventData)
};

// When a stroke ends on an object that also takes drops, UI_DropHandler is heard after the last
// drag and before the end.
class UI_DragHandler : public EventOwner<rt::Behaviour>,
                       public rt::IBeginDragHandler,
                       public rt::IDragHandler,
                       public rt::IEndDragHandler {
  RT_OBJECT(UI_DragHandler)
  MONO_RELAY(OnBeginDrag, OnBeginDragEvent, rt::PointerEventData)
  MONO_RELAY(OnDrag, OnDragEvent, rt::PointerEventData)
  MONO_RELAY(OnEndDrag, OnEndDragEvent, rt::PointerEventData)
};

class UI_InitializePotentialDrag : public EventOwner<rt::Behaviour>, public rt::IInitializePotentialDragHandler {
  RT_OBJECT(UI_InitializePotentialDrag)
  MONO_RELAY(OnInitializePotentialDrag, OnInitializePotentialDragEvent, rt::PointerEventData)
};

class UI_DropHandler : public EventOwner<rt::Behaviour>, public rt::IDropHandler {
  RT_OBJECT(UI_DropHandler)
  MONO_RELAY(OnDrop, OnDropEvent, rt::PointerEventData)
};

class UI_ScrollHandler : public EventOwner<rt::Behaviour>, public rt::IScrollHandler {
  RT_OBJECT(UI_ScrollHandler)
  MONO_RELAY(OnScroll, OnScrollEvent, rt::PointerEventData)
};

class UI_SelectHandler : public EventOwner<rt::Behaviour>,
                         public rt::IUpdateSelectedHandler,
                         public rt::ISelectHandler,
                         public rt::IDeselectHandler {
  RT_OBJECT(UI_SelectHandler)
  MONO_RELAY(OnUpdateSelected, OnUpdateSelectedEvent, rt::BaseEventData)
  MONO_RELAY(OnSelect, OnSelectEvent, rt::BaseEventData)
  MONO_RELAY(OnDeselect, OnDeselectEvent, rt::BaseEventData)
};

// The record tells the direction in its moveDir; the up arrow key, for example, arrives as Up.
class UI_MoveHandler : public EventOwner<rt::Behaviour>, public rt::IMoveHandler {
  RT_OBJECT(UI_MoveHandler)
  MONO_RELAY(OnMove, OnMoveEvent, rt::AxisEventData)
};

class UI_SubmitHandler : public EventOwner<rt::Behaviour>, public rt::ISubmitHandler {
  RT_OBJECT(UI_SubmitHandler)
  MONO_RELAY(OnSubmit, OnSubmitEvent, rt::BaseEventData)
};

class UI_CancelHandler : public EventOwner<rt::Behaviour>, public rt::ICancelHandler {
  RT_OBJECT(UI_CancelHandler)
  MONO_RELAY(OnCancel, OnCancelEvent, rt::BaseEventData)
};

// A pointer hits the object only where no listener answers false; those after such a one are not asked.
class UI_CanvasRaycastFilter : public EventOwner<rt::Behaviour>, public rt::ICanvasRaycastFilter {
  // The list holds functions with a bool answer, which the caller needs back, so the override is
  // written by hand instead of by a relay macro.
  RT_OBJECT(UI_CanvasRaycastFilter)
  MONO_EVENT(OnIsRaycastLocationValid, MonoFunc2<rt::Vector2, rt::Ref<rt::Camera>, bool>)
  bool IsRaycastLocationValid(rt::Vector2 screenPoint, const rt::Ref<rt::Camera>& eventCamera) override;
};

}  // namespace Tovu::E3D::Events::UI

namespace Tovu::E3D::Events::Mono {

// Relays what UI_DragHandler does, but keeps the same lists for all its life.
class Mono_DragHandler : public EventOwner<rt::Behaviour>,
                         public rt::IBeginDragHandler,
                         public rt::IDragHandler,
                         public rt::IEndDragHandler {
  // The quoted names are those that the refusal message shows; they differ from the names of the
  // lists.
  RT_OBJECT(Mono_DragHandler)
  MONO_RELAY_CALLED(OnBeginDrag, BeginDragEvent, "OnBeginDragEvent", rt::PointerEventData)
  MONO_RELAY_CALLED(OnDrag, DragEvent, "OnDragEvent", rt::PointerEventData)
  MONO_RELAY_CALLED(OnEndDrag, EndDragEvent, "OnEndDragEvent", rt::PointerEventData)
  // Empties the lists, which also stops an invoke that is running.
  void ClearEvents() override;

 protected:
  // Gives the text for a list that is asked for after destruction; eventName is the quoted name
  // from above.
  std::string DescribeRefusal(std::string_view eventName) const override;
};

}  // namespace Tovu::E3D::Events::Mono
