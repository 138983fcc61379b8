#pragma once
#include "engine/ui/events/Handlers.h"
#include "sub-apps/frwk/events/MonoEventHandler.h"

namespace Ferrowick::MonoEvents {

// Drags that the UI's event system delivers to the object. Listeners get the pointer's event data.
class MonoEventDrag : public MonoEventHandler,
                      public rt::IBeginDragHandler,
                      public rt::IDragHandler,
                      public rt::IEndDragHandler {
  RT_OBJECT(MonoEventDrag)
  FRWK_EVENT(SimpleEvent1, OnBeginDragEvent)
  FRWK_EVENT(SimpleEvent1, OnDragEvent)
  FRWK_EVENT(SimpleEvent1, OnEndDragEvent)
  void OnBeginDrag(const rt::Ref<rt::PointerEventData>& data) override { _OnBeginDragEvent->Trigger(data); }
  void OnDrag(const rt::Ref<rt::PointerEventData>& data) override { _OnDragEvent->Trigger(data); }
  void OnEndDrag(const rt::Ref<rt::PointerEventData>& data) override { _OnEndDragEvent->Trigger(data); }
};

}  // namespace Ferrowick::MonoEvents
