#pragma once
#include "engine/ui/events/EventTrigger.h"
#include "scene-tools/gesture-core/Pointers.h"
#include "scene-tools/mono-events/EventOwner.h"

namespace Tovu::E3D::Events::Gestures {

// An event trigger with lists in place of the authored entries for nine kinds of events.
class EventTriggerListener : public EventOwner<rt::EventTrigger> {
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
  static void PassEvent(const ::GestureCore::Pointer& eventData, void (T::*function)(const ::GestureCore::Pointer&)) {
    ::GestureCore::PassEvent(eventData, function);
  }
};

}  // namespace Tovu::E3D::Events::Gestures
