#include "engine/ui/events/EventTrigger.h"

#include "engine/core/Describe.h"

namespace rt {

void EventTrigger::Execute(EventTriggerType kind, const Ref<BaseEventData>& eventData) {
  // A copy: the callbacks may change the list.
  for (const Entry& entry : std::vector(triggers)) {
    if (entry.eventID == kind && entry.callback) entry.callback->Invoke(eventData);
  }
}

}  // namespace rt

RT_CLASS(rt::EventTrigger::Entry, RT_FIELD(eventID), RT_FIELD(callback));
RT_CLASS(rt::EventTrigger,
         RT_BASES(rt::Component, rt::IPointerEnterHandler, rt::IPointerExitHandler, rt::IPointerDownHandler,
                  rt::IPointerUpHandler, rt::IPointerClickHandler, rt::IInitializePotentialDragHandler,
                  rt::IBeginDragHandler, rt::IDragHandler, rt::IEndDragHandler, rt::IDropHandler, rt::IScrollHandler,
                  rt::IUpdateSelectedHandler, rt::ISelectHandler, rt::IDeselectHandler, rt::IMoveHandler,
                  rt::ISubmitHandler, rt::ICancelHandler),
         RT_FIELD(triggers));
