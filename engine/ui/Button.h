#pragma once
#include "engine/scene/content/AuthoredEvent.h"
#include "engine/ui/events/Handlers.h"

namespace rt {

// Reacts to clicks on its object and all below it, and to the submit key while it is selected; a press selects it.
class Button : public Component,
               public IPointerDownHandler,
               public IPointerClickHandler,
               public ISelectHandler,
               public ISubmitHandler {
  RT_OBJECT(Button)
 public:
  Ref<AuthoredEvent<>> onClick = New<AuthoredEvent<>>();
  bool interactable = true;
  // With what the groups above it say.
  bool IsInteractable() const;

  void OnPointerDown(const Ref<PointerEventData>& eventData) override;
  void OnPointerClick(const Ref<PointerEventData>& eventData) override;
  void OnSelect(const Ref<BaseEventData>&) override {}
  void OnSubmit(const Ref<BaseEventData>& eventData) override;
};

}  // namespace rt
