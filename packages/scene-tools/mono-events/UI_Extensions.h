/*
 * Declares the static calls that hang listeners on a scene object's relays for event system
 * messages. One table drives both sides: it is expanded here into declarations and in
 * Operations.cpp into bodies. The four pointer lists for enter, exit, down and up share one relay,
 * as do the three for dragging and the three for selection, so their Cancel empties the whole
 * group, while a Remove touches a single list.
 */
#pragma once
#include "scene-tools/mono-events/Operations.h"

namespace Tovu::E3D::Events {

// clang-format off
#define MONO_UI_OPERATIONS(ROW, LIST) \
  ROW(ON4, OnPointerUI, CancelPointerUI, UI_PointerHandler, PointerAction, OnPointerEnterEvent, OnPointerExitEvent, OnPointerDownEvent, OnPointerUpEvent) \
  LIST(AddPointerEnterEvent, RemovePointerEnterEvent, UI_PointerHandler, PointerAction, OnPointerEnterEvent) \
  LIST(AddPointerExitEvent, RemovePointerExitEvent, UI_PointerHandler, PointerAction, OnPointerExitEvent) \
  LIST(AddPointerDownEvent, RemovePointerDownEvent, UI_PointerHandler, PointerAction, OnPointerDownEvent) \
  LIST(AddPointerUpEvent, RemovePointerUpEvent, UI_PointerHandler, PointerAction, OnPointerUpEvent) \
  ROW(ON, OnPointerClickUI, CancelPointerClickUI, UI_PointerClickHandler, PointerAction, OnPointerClickEvent) \
  ROW(ON3, OnDragUI, CancelDragUI, UI_DragHandler, PointerAction, OnBeginDragEvent, OnDragEvent, OnEndDragEvent) \
  LIST(AddBeginDragUIEvent, RemoveBeginDragUIEvent, UI_DragHandler, PointerAction, OnBeginDragEvent) \
  LIST(AddDragUIEvent, RemoveDragUIEvent, UI_DragHandler, PointerAction, OnDragEvent) \
  LIST(AddEndDragUIEvent, RemoveEndDragUIEvent, UI_DragHandler, PointerAction, OnEndDragEvent) \
  ROW(ON, OnInitializePotentialDragUI, CancelInitializePotentialDragUI, UI_InitializePotentialDrag, PointerAction, OnInitializePotentialDragEvent) \
  ROW(ON, OnDropUI, CancelDropUI, UI_DropHandler, PointerAction, OnDropEvent) \
  ROW(ATTACH, OnScrollUI, CancelScrollUI, UI_ScrollHandler, PointerAction, OnScrollEvent) \
  ROW(ON3, OnSelectUI, CancelSelectUI, UI_SelectHandler, BaseAction, OnSelectEvent, OnDeselectEvent, OnUpdateSelectedEvent) \
  LIST(AddOnSelectEvent, RemoveOnSelectEvent, UI_SelectHandler, BaseAction, OnSelectEvent) \
  LIST(AddOnDeselectEvent, RemoveOnDeselectEvent, UI_SelectHandler, BaseAction, OnDeselectEvent) \
  LIST(AddOnUpdateSelectedEvent, RemoveOnUpdateSelectedEvent, UI_SelectHandler, BaseAction, OnUpdateSelectedEvent) \
  ROW(ON, OnMoveUI, CancelMoveUI, UI_MoveHandler, MoveAction, OnMoveEvent) \
  ROW(ATTACH, OnSubmitUI, CancelSubmitUI, UI_SubmitHandler, BaseAction, OnSubmitEvent) \
  ROW(ATTACH, OnCancelUI, CancelCancelUI, UI_CancelHandler, BaseAction, OnCancelEvent) \
  ROW(ATTACH, OnCanvasRaycastFilterUI, CancelCanvasRaycastFilterUI, UI_CanvasRaycastFilter, HitFilter, OnIsRaycastLocationValid)
// clang-format on

// Lets code hear what the event system sends to a scene object. The operations are the rows of the table above;
// Operations.h says how to read them.
//
//   UI_Extensions::OnPointerClickUI(button, [](const auto& pointer) { ... }, source->GetToken());
class UI_Extensions {
 public:
  using BaseAction = rt::Action<const rt::Ref<rt::BaseEventData>&>;
  using MoveAction = rt::Action<const rt::Ref<rt::AxisEventData>&>;
  // Answers whether a pointer at that point of the screen, seen through that camera, hits the object.
  using HitFilter = rt::Delegate<bool(rt::Vector2, const rt::Ref<rt::Camera>&)>;

  // ATTACH rows get the same parameters as ON rows, so the difference does not show in the
  // signatures: OnScrollUI(panel, nullptr) still adds its relay, while OnDropUI(panel, nullptr)
  // adds nothing.
  MONO_UI_OPERATIONS(MONO_DECLARE, MONO_DECLARE_LIST)

  static void OnPointerDownUI(const rt::Ref<rt::SceneObject>& self, const PointerAction& action,
                              const rt::CancelToken& token = {}) {
    // The listener joins the list that OnPointerUI fills with its third listener.
    // RemovePointerDownEvent takes it out alone; CancelPointerUI takes it out along with all
    // enter, exit and up listeners.
    AddPointerDownEvent(self, action, token);
  }
  // There is no Cancel of its own for this call. It shares the relay of OnPointerDownUI, so an
  // object that uses both carries one UI_PointerHandler.
  static void OnPointerUpUI(const rt::Ref<rt::SceneObject>& self, const PointerAction& action,
                            const rt::CancelToken& token = {}) {
    // The token goes along unchanged, so a cancelled one adds neither listener nor relay.
    AddPointerUpEvent(self, action, token);
  }
};

}  // namespace Tovu::E3D::Events
