#pragma once
#include "engine/ui/events/EventData.h"

// What components implement to hear of pointers, selection and navigation. Each handler is an interface of its own, and
// its one function names the kind of event: see engine/ui/events/SendEvent.h.
//
//   class Door : public rt::Behaviour, public rt::IPointerClickHandler { RT_OBJECT(Door)
//     void OnPointerClick(const rt::Ref<rt::PointerEventData>& eventData) override;
namespace rt {

#define RT_EVENT_HANDLER(Event, Data)                       \
  class I##Event##Handler : public Interface {              \
   public:                                                  \
    RT_INTERFACE(I##Event##Handler)                         \
    virtual void On##Event(const Ref<Data>& eventData) = 0; \
  };

// The pointer comes over the object or one below it, and leaves it.
RT_EVENT_HANDLER(PointerEnter, PointerEventData)
RT_EVENT_HANDLER(PointerExit, PointerEventData)
// A press, and its end wherever that is.
RT_EVENT_HANDLER(PointerDown, PointerEventData)
RT_EVENT_HANDLER(PointerUp, PointerEventData)
// Pressed and released on the same object.
RT_EVENT_HANDLER(PointerClick, PointerEventData)
// A press that may become a drag; then the drag itself, once the pointer has moved far enough. Who takes OnDrag comes
// before who takes OnBeginDrag alone, as for a swipe.
RT_EVENT_HANDLER(InitializePotentialDrag, PointerEventData)
RT_EVENT_HANDLER(BeginDrag, PointerEventData)
RT_EVENT_HANDLER(Drag, PointerEventData)
RT_EVENT_HANDLER(EndDrag, PointerEventData)
// A drag of another object ends over this one, or over one below it, also of one that has been hidden under the finger.
// What follows the finger lies under it itself: let it take no hits until the last finger has let it go, by the
// blocksRaycasts of a CanvasGroup.
RT_EVENT_HANDLER(Drop, PointerEventData)
// The wheel turns over the object.
RT_EVENT_HANDLER(Scroll, PointerEventData)
// Every frame while it is selected; when it becomes so, and when it ceases to be.
RT_EVENT_HANDLER(UpdateSelected, BaseEventData)
RT_EVENT_HANDLER(Select, BaseEventData)
RT_EVENT_HANDLER(Deselect, BaseEventData)
// Keys, sent to the selected object.
RT_EVENT_HANDLER(Move, AxisEventData)
RT_EVENT_HANDLER(Submit, BaseEventData)
RT_EVENT_HANDLER(Cancel, BaseEventData)
#undef RT_EVENT_HANDLER

// Decides whether a pointer hits the object, and those below it, at that point of the screen. False lets it through to
// what lies behind. The camera is none for overlays.
class ICanvasRaycastFilter : public Interface {
 public:
  RT_INTERFACE(ICanvasRaycastFilter)
  virtual bool IsRaycastLocationValid(Vector2 screenPoint, const Ref<Camera>& eventCamera) = 0;
};

}  // namespace rt
