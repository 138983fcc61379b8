#include "engine/ui/events/EventTrigger.h"

#include "engine/core/Describe.h"
#include "engine/ui/events/SendEvent.h"

namespace rt {

void EventTrigger::Execute(EventTriggerType kind, const Ref<BaseEventData>& eventData) {
  // A copy: the callbacks may change the list.
  for (const Entry& entry : std::vector(triggers)) {
    if (entry.eventID == kind && entry.callback) entry.callback->Invoke(eventData);
  }
}

bool IsTaken(const Component& component, const Type& handler) {
  if (&component.GetType() != &EventTrigger::StaticType()) return true;
  const std::vector<EventTrigger::Entry>& triggers = static_cast<const EventTrigger&>(component).triggers;
  if (triggers.empty()) return true;
  auto has = [&](auto... kinds) {
    return std::ranges::any_of(triggers,
                               [&](const EventTrigger::Entry& entry) { return ((entry.eventID == kinds) || ...); });
  };
  using enum EventTriggerType;
  if (&handler == &IDragHandler::StaticType() || &handler == &IBeginDragHandler::StaticType())
    return has(InitializePotentialDrag, BeginDrag, Drag, EndDrag);
  if (&handler == &IDropHandler::StaticType()) return has(Drop);
  return &handler != &IScrollHandler::StaticType() || has(Scroll);
}

RT_CLASS(EventTrigger::Entry, RT_FIELD(eventID), RT_FIELD(callback));
RT_CLASS(EventTrigger,
         RT_BASES(Component, IPointerEnterHandler, IPointerExitHandler, IPointerDownHandler, IPointerUpHandler,
                  IPointerClickHandler, IInitializePotentialDragHandler, IBeginDragHandler, IDragHandler,
                  IEndDragHandler, IDropHandler, IScrollHandler, IUpdateSelectedHandler, ISelectHandler,
                  IDeselectHandler, IMoveHandler, ISubmitHandler, ICancelHandler),
         RT_FIELD(triggers));

}  // namespace rt
