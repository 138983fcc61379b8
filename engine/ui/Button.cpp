/*
 * Lets a left press select the object, and a left click or a submit run onClick, each only while
 * the button reacts at all.
 */
#include "engine/ui/Button.h"

#include "engine/core/Describe.h"
#include "engine/ui/CanvasGroup.h"

namespace rt {

bool Button::IsInteractable() const {
  // The walk up through the groups comes last, so a button that is switched off does without it.
  return interactable && IsActiveAndEnabled() && CanvasGroup::IsInteractable(*GetSceneObject());
}
void Button::OnPointerDown(const Ref<PointerEventData>& eventData) {
  if (eventData->button == PointerButton::Left && IsInteractable()) eventData->SetSelectedObject(GetSceneObject());
}
void Button::OnPointerClick(const Ref<PointerEventData>& eventData) {
  if (eventData->button == PointerButton::Left && IsInteractable()) onClick->Invoke();
}
void Button::OnSubmit(const Ref<BaseEventData>&) {
  if (IsInteractable()) onClick->Invoke();
}

RT_CLASS(Button, RT_BASES(Component, IPointerDownHandler, IPointerClickHandler, ISelectHandler, ISubmitHandler),
         RT_FIELD(onClick), RT_FIELD(interactable));

}  // namespace rt
