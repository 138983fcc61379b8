#pragma once
#include "engine/ui/events/EventTrigger.h"
#include "scene-tools/gestures/Slots.h"

// Presses, releases and clicks of any pointer, as the event system reports them.
namespace Kestrum::Nimbo::Gestures {

template <class T>
class PressEvent : public OneMoment<T, rt::Behaviour> {
 public:
  // Returns the record of the latest report; there is none before the first.
  const Pointer& GetPointerEventData() const { return _pointer; }
  void SetPointerEventData(const Pointer& pointer) { _pointer = pointer; }

 protected:
  void Receive(const Pointer& pointer) {
    _pointer = pointer;
    this->Report();
  }

 private:
  Pointer _pointer;
};

class DownEvent : public PressEvent<DownEvent>, public rt::IPointerDownHandler {
  RT_OBJECT(DownEvent)
  void OnDown(rt::Action<> action) { _on.plain = std::move(action); }
  void OnDown(ActionOf<DownEvent> action) { _on.withGesture = std::move(action); }
  void OnPointerDown(const Pointer& pointer) override { Receive(pointer); }
};

class UpEvent : public PressEvent<UpEvent>, public rt::IPointerUpHandler {
  RT_OBJECT(UpEvent)
  void OnUp(rt::Action<> action) { _on.plain = std::move(action); }
  void OnUp(ActionOf<UpEvent> action) { _on.withGesture = std::move(action); }
  void OnPointerUp(const Pointer& pointer) override { Receive(pointer); }
};

class ClickEvent : public PressEvent<ClickEvent>, public rt::IPointerClickHandler {
  RT_OBJECT(ClickEvent)
  void OnClick(rt::Action<> action) { _on.plain = std::move(action); }
  void OnClick(ActionOf<ClickEvent> action) { _on.withGesture = std::move(action); }
  void OnPointerClick(const Pointer& pointer) override { Receive(pointer); }
};

struct TriggerSlots {
  PointerAction onPointerClick, onPointerDown, onPointerEnter, onPointerExit, onPointerUp;
  PointerAction onBeginDrag, onDrag, onEndDrag;
  rt::Action<const rt::Ref<rt::AxisEventData>&> onMove;
};

// An event trigger with callbacks in place of the authored entries for nine kinds of events. The setter and the handler
// of a kind have the same name.
class EventTriggerListener : public WithSlots<EventTriggerListener, rt::EventTrigger, TriggerSlots> {
  RT_OBJECT(EventTriggerListener)
#define GESTURE_SLOT(Kind, Data)                                                    \
  rt::Ref<EventTriggerListener> On##Kind(rt::Action<const rt::Ref<Data>&> action) { \
    return Fill(_on.on##Kind, std::move(action));                                   \
  }                                                                                 \
  void On##Kind(const rt::Ref<Data>& data) override { Call(_on.on##Kind, data); }
  GESTURE_SLOT(PointerClick, rt::PointerEventData)
  GESTURE_SLOT(PointerDown, rt::PointerEventData)
  GESTURE_SLOT(PointerEnter, rt::PointerEventData)
  GESTURE_SLOT(PointerExit, rt::PointerEventData)
  GESTURE_SLOT(PointerUp, rt::PointerEventData)
  GESTURE_SLOT(BeginDrag, rt::PointerEventData)
  GESTURE_SLOT(Drag, rt::PointerEventData)
  GESTURE_SLOT(EndDrag, rt::PointerEventData)
  GESTURE_SLOT(Move, rt::AxisEventData)
#undef GESTURE_SLOT

  // Hands an event on to all other objects under the pointer: PassEvent(data, &IPointerClickHandler::OnPointerClick).
  template <class T>
  static void PassEvent(const Pointer& data, void (T::*function)(const Pointer&)) {
    ::GestureCore::PassEvent(data, function);
  }
};

}  // namespace Kestrum::Nimbo::Gestures
