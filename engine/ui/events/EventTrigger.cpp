#include "engine/ui/events/EventTrigger.h"

#include "engine/core/Describe.h"

namespace rt {

void EventTrigger::Execute(EventTriggerType kind, const Ref<BaseEventData>& eventData) {
  // A copy: the callbacks may change the list.
  for (const Entry& entry : std::vector(triggers)) {
    if (entry.eventID == kind && entry.callback) entry.callback->Invoke(eventData);
  }
}

RT_CLASS(EventTrigger::Entry, RT_FIELD(eventID), RT_FIELD(callback));
RT_CLASS(EventTrigger,
         RT_BASES(Component, IPointerEnterHandler, IPointerExitHandler, IPointerDownHandler, IPointerUpHandler,
                  IPointerClickHandler, IInitializePotentialDragHandler, IBeginDragHandler, IDragHandler,
                  IEndDragHandler, IDropHandler, IScrollHandler, IUpdateSelectedHandler, ISelectHandler,
                  IDeselectHandler, IMoveHandler, ISubmitHandler, ICancelHandler),
         RT_FIELD(triggers));

}  // namespace rt
