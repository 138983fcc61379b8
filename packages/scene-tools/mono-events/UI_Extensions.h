#pragma once
#include "scene-tools/mono-events/Operations.h"

namespace Tovu::E3D::Events {

// clang-format off
#define MONO_UI_OPERATIONS(ROW) \
  ROW(ON4, OnPointerUI, UI_PointerHandler, PointerAction, OnPointerEnterEvent, OnPointerExitEvent, OnPointerDownEvent, OnPointerUpEvent) \
  ROW(ON, OnPointerDownUI, UI_PointerHandler, PointerAction, OnPointerDownEvent) \
  ROW(ON, OnPointerUpUI, UI_PointerHandler, PointerAction, OnPointerUpEvent) \
  ROW(ON, AddPointerEnterEvent, UI_PointerHandler, PointerAction, OnPointerEnterEvent) \
  ROW(ON, AddPointerExitEvent, UI_PointerHandler, PointerAction, OnPointerExitEvent) \
  ROW(ON, AddPointerDownEvent, UI_PointerHandler, PointerAction, OnPointerDownEvent) \
  ROW(ON, AddPointerUpEvent, UI_PointerHandler, PointerAction, OnPointerUpEvent) \
  ROW(REMOVE, RemovePointerEnterEvent, UI_PointerHandler, PointerAction, OnPointerEnterEvent) \
  ROW(REMOVE, RemovePointerExitEvent, UI_PointerHandler, PointerAction, OnPointerExitEvent) \
  ROW(REMOVE, RemovePointerDownEvent, UI_PointerHandler, PointerAction, OnPointerDownEvent) \
  ROW(REMOVE, RemovePointerUpEvent, UI_PointerHandler, PointerAction, OnPointerUpEvent) \
  ROW(CANCEL, CancelPointerUI, UI_PointerHandler) \
  ROW(ON, OnPointerClickUI, UI_PointerClickHandler, PointerAction, OnPointerClickEvent) \
  ROW(CANCEL, CancelPointerClickUI, UI_PointerClickHandler) \
  ROW(ON3, OnDragUI, UI_DragHandler, PointerAction, OnBeginDragEvent, OnDragEvent, OnEndDragEvent) \
  ROW(ON, AddBeginDragUIEvent, UI_DragHandler, PointerAction, OnBeginDragEvent) \
  ROW(ON, AddDragUIEvent, UI_DragHandler, PointerAction, OnDragEvent) \
  ROW(ON, AddEndDragUIEvent, UI_DragHandler, PointerAction, OnEndDragEvent) \
  ROW(REMOVE, RemoveBeginDragUIEvent, UI_DragHandler, PointerAction, OnBeginDragEvent) \
  ROW(REMOVE, RemoveDragUIEvent, UI_DragHandler, PointerAction, OnDragEvent) \
  ROW(REMOVE, RemoveEndDragUIEvent, UI_DragHandler, PointerAction, OnEndDragEvent) \
  ROW(CANCEL, CancelDragUI, UI_DragHandler) \
  ROW(ON, OnInitializePotentialDragUI, UI_InitializePotentialDrag, PointerAction, OnInitializePotentialDragEvent) \
  ROW(CANCEL, CancelInitializePotentialDragUI, UI_InitializePotentialDrag) \
  ROW(ON, OnDropUI, UI_DropHandler, PointerAction, OnDropEvent) \
  ROW(CANCEL, CancelDropUI, UI_DropHandler) \
  ROW(ATTACH, OnScrollUI, UI_ScrollHandler, PointerAction, OnScrollEvent) \
  ROW(CANCEL, CancelScrollUI, UI_ScrollHandler) \
  ROW(ON3, OnSelectUI, UI_SelectHandler, BaseAction, OnSelectEvent, OnDeselectEvent, OnUpdateSelectedEvent) \
  ROW(ON, AddOnSelectEvent, UI_SelectHandler, BaseAction, OnSelectEvent) \
  ROW(ON, AddOnDeselectEvent, UI_SelectHandler, BaseAction, OnDeselectEvent) \
  ROW(ON, AddOnUpdateSelectedEvent, UI_SelectHandler, BaseAction, OnUpdateSelectedEvent) \
  ROW(REMOVE, RemoveOnSelectEvent, UI_SelectHandler, BaseAction, OnSelectEvent) \
  ROW(REMOVE, RemoveOnDeselectEvent, UI_SelectHandler, BaseAction, OnDeselectEvent) \
  ROW(REMOVE, RemoveOnUpdateSelectedEvent, UI_SelectHandler, BaseAction, OnUpdateSelectedEvent) \
  ROW(CANCEL, CancelSelectUI, UI_SelectHandler) \
  ROW(ON, OnMoveUI, UI_MoveHandler, MoveAction, OnMoveEvent) \
  ROW(CANCEL, CancelMoveUI, UI_MoveHandler) \
  ROW(ATTACH, OnSubmitUI, UI_SubmitHandler, BaseAction, OnSubmitEvent) \
  ROW(CANCEL, CancelSubmitUI, UI_SubmitHandler) \
  ROW(ATTACH, OnCancelUI, UI_CancelHandler, BaseAction, OnCancelEvent) \
  ROW(CANCEL, CancelCancelUI, UI_CancelHandler) \
  ROW(ATTACH, OnCanvasRaycastFilterUI, UI_CanvasRaycastFilter, HitFilter, OnIsRaycastLocationValid) \
  ROW(CANCEL, CancelCanvasRaycastFilterUI, UI_CanvasRaycastFilter)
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

  MONO_UI_OPERATIONS(MONO_DECLARE)
};

}  // namespace Tovu::E3D::Events
