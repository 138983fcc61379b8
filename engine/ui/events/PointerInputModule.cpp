#include "engine/ui/events/PointerInputModule.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"
#include "engine/ui/events/BaseRaycaster.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/SendEvent.h"

namespace rt {

// Clicks that follow each other faster are counted together.
static constexpr float kMultipleClickTime = 0.3f;

Ref<EventSystem> PointerInputModule::GetEventSystem() const { return GetComponent<EventSystem>(); }

bool PointerInputModule::IsPointerOverObject(int pointerId) const {
  Ref<PointerEventData> data = GetLastPointerEventData(pointerId);
  return data && data->pointerEnter;
}
std::string PointerInputModule::ToString() const {
  std::string text = Behaviour::ToString();
  for (auto& [id, data] : _pointers) text += fmt::format("\nPointer {}: {}", id, data->ToString());
  return text;
}

PointerInputModule::PointerRecord PointerInputModule::GetPointerData(int id, bool create) {
  auto found = _pointers.find(id);
  if (found != _pointers.end()) return {found->second};
  if (!create) return {};
  auto data = New<PointerEventData>(GetEventSystem());
  data->pointerId = id;
  _pointers[id] = data;
  return {data, true};
}
Ref<PointerEventData> PointerInputModule::GetLastPointerEventData(int id) const {
  auto found = _pointers.find(id);
  return found == _pointers.end() ? nullptr : found->second;
}

RaycastResult PointerInputModule::FindFirstRaycast(const std::vector<RaycastResult>& candidates) {
  for (const RaycastResult& candidate : candidates) {
    if (candidate.object) return candidate;
  }
  return {};
}

void PointerInputModule::HandlePointerExitAndEnter(const Ref<PointerEventData>& eventData,
                                                   const Ref<SceneObject>& newTarget) {
  const Ref<SceneObject> target = newTarget ? newTarget : nullptr;
  if (target && eventData->pointerEnter == target) return;
  auto isStillOver = [&](const Ref<SceneObject>& object) {
    return object && target && target->GetTransform()->IsChildOf(object->GetTransform());
  };
  std::vector<Ref<SceneObject>> left, kept;
  for (const Ref<SceneObject>& object : eventData->hovered) (isStillOver(object) ? kept : left).push_back(object);
  eventData->pointerEnter = target;
  eventData->hovered = kept;
  for (const Ref<SceneObject>& object : left) SendEvent(object, &IPointerExitHandler::OnPointerExit, eventData);
  std::vector<Ref<SceneObject>> entered;
  for (Ref<Transform> up = target ? target->GetTransform() : nullptr; up; up = up->GetParent()) {
    if (std::find(kept.begin(), kept.end(), up->GetSceneObject()) != kept.end()) break;
    entered.push_back(up->GetSceneObject());
  }
  for (size_t i = 0; i < entered.size(); ++i) {
    // Whoever was told may have led the pointer elsewhere, or ended the module's work.
    if (!(eventData->pointerEnter == target)) return;
    eventData->hovered.insert(eventData->hovered.begin() + i, entered[i]);
    SendEvent(entered[i], &IPointerEnterHandler::OnPointerEnter, eventData);
  }
}

void PointerInputModule::Raycast(const Ref<PointerEventData>& data) {
  std::vector<RaycastResult> hits;
  GetEventSystem()->RaycastAll(data, hits);
  data->pointerCurrentRaycast = FindFirstRaycast(hits);
}

PointerInputModule::PointerRecord PointerInputModule::GetTouchPointerEventData(const Touch& touch) {
  PointerRecord record = GetPointerData(touch.fingerId, true);
  PointerEventData& data = *record.data;
  data.Reset();
  // A finger that rested on the screen already when the module began its work has to be lifted before it presses.
  record.pressed = touch.phase == TouchPhase::Began;
  record.released = touch.phase == TouchPhase::Ended || touch.phase == TouchPhase::Canceled;
  data.delta = record.isNew || record.pressed ? Vector2() : touch.position - data.position;
  data.position = touch.position;
  data.button = PointerButton::Left;
  // A touch that the system takes away ends over nothing, so that it is no click.
  if (touch.phase == TouchPhase::Canceled)
    data.pointerCurrentRaycast = {};
  else
    Raycast(record.data);
  return record;
}

PointerInputModule::MouseState PointerInputModule::GetMousePointerEventData() {
  MouseState state{GetPointerData(kMouseLeftId, true), GetPointerData(kMouseRightId, true),
                   GetPointerData(kMouseMiddleId, true)};
  PointerEventData& left = *state.left.data;
  left.Reset();
  Vector2 position = Input::IsCursorLocked() ? Vector2{-1, -1} : Input::GetMousePosition();
  left.delta = state.left.isNew || Input::IsCursorLocked() ? Vector2() : position - left.position;
  left.position = position;
  left.scrollDelta = Input::GetScrollDelta();
  Raycast(state.left.data);
  int button = 0;
  for (PointerRecord* record : {&state.left, &state.right, &state.middle}) {
    PointerEventData& data = *record->data;
    if (button > 0) {
      data.Reset();
      data.position = left.position;
      data.delta = left.delta;
      data.scrollDelta = left.scrollDelta;
      data.pointerCurrentRaycast = left.pointerCurrentRaycast;
    }
    data.button = PointerButton(button);
    record->pressed = Input::GetMouseButtonDown(button);
    record->released = Input::GetMouseButtonUp(button);
    ++button;
  }
  return state;
}

void PointerInputModule::ProcessPress(const Ref<PointerEventData>& data) {
  if (IsForgotten(data)) return;
  Ref<SceneObject> over = data->pointerCurrentRaycast.object;
  data->released = false;
  data->eligibleForClick = true;
  data->delta = {};
  data->dragging = false;
  data->useDragThreshold = true;
  data->pressPosition = data->position;
  data->pointerPressRaycast = data->pointerCurrentRaycast;
  DeselectIfSelectionChanged(over, data);
  if (IsFinger(*data)) ProcessMove(data);

  Ref<SceneObject> clicked = FindEventHandler<IPointerClickHandler>(over);
  Ref<SceneObject> pressed = SendEventUp(over, &IPointerDownHandler::OnPointerDown, data);
  if (!pressed) {
    OnPressUntaken(data);
    pressed = clicked;
  }
  auto time = float(Time::GetUnscaledTime());
  bool isRepeated = pressed && pressed == data->GetLastPress() && time - data->clickTime < kMultipleClickTime;
  data->clickCount = isRepeated ? data->clickCount + 1 : 1;
  data->clickTime = time;
  data->SetPointerPress(pressed);
  data->rawPointerPress = over;
  data->pointerClick = clicked;
  if (IsForgotten(data)) {
    data->eligibleForClick = false;
    return ProcessRelease(data);
  }

  data->pointerDrag = FindEventHandler<IDragHandler>(over);
  if (!data->pointerDrag) data->pointerDrag = FindEventHandler<IBeginDragHandler>(over);  // as for a swipe
  SendEvent(data->pointerDrag, &IInitializePotentialDragHandler::OnInitializePotentialDrag, data);
}

bool PointerInputModule::IsDrop(const PointerEventData& data) const {
  if (!data.pointerDrag) return false;
  if (data.dragging) return true;
  const Ref<EventSystem> system = GetEventSystem();
  return !data.pointerDrag->GetActiveInHierarchy() && system &&
         ShouldStartDrag(data.pressPosition, data.position, float(system->pixelDragThreshold), true);
}

void PointerInputModule::ProcessRelease(const Ref<PointerEventData>& data) {
  // Who hears of a release may end the module's work, and with it all presses: this one ends but once.
  if (!_releasing.insert(data->pointerId).second) return;
  Ref<SceneObject> over = data->pointerCurrentRaycast.object;
  // Who hears of the release may change what lies there.
  const Ref<SceneObject> dropTarget = FindEventHandler<IDropHandler>(over);
  if (data->GetPointerPress())
    SendEvent(data->GetPointerPress(), &IPointerUpHandler::OnPointerUp, data);
  else
    OnReleaseUntaken(data);
  Ref<SceneObject> clicked = FindEventHandler<IPointerClickHandler>(over);
  if (data->eligibleForClick && clicked && clicked == data->pointerClick) {
    SendEvent(clicked, &IPointerClickHandler::OnPointerClick, data);
  }
  bool wasDragging = data->dragging && data->pointerDrag;
  if (IsDrop(*data)) SendEvent(dropTarget, &IDropHandler::OnDrop, data);
  data->eligibleForClick = false;
  data->SetPointerPress(nullptr);
  data->rawPointerPress = nullptr;
  data->pointerClick = nullptr;
  if (wasDragging) SendEvent(data->pointerDrag, &IEndDragHandler::OnEndDrag, data);
  data->dragging = false;
  data->pointerDrag = nullptr;
  data->released = true;
  // A mouse goes on hovering.
  if (IsFinger(*data)) HandlePointerExitAndEnter(data, nullptr);
  _releasing.erase(data->pointerId);
}

void PointerInputModule::ProcessMove(const Ref<PointerEventData>& data) {
  HandlePointerExitAndEnter(data, IsForgotten(data) ? nullptr : data->pointerCurrentRaycast.object);
}

bool PointerInputModule::ShouldStartDrag(Vector2 pressPosition, Vector2 position, float threshold,
                                         bool useDragThreshold) {
  return !useDragThreshold || (pressPosition - position).SqrMagnitude() >= threshold * threshold;
}

void PointerInputModule::ProcessDrag(const Ref<PointerEventData>& data) {
  if (!data->IsPointerMoving() || Input::IsCursorLocked() || !data->pointerDrag) return;
  float threshold = float(GetEventSystem()->pixelDragThreshold);
  if (!data->dragging && data->pointerDrag->GetActiveInHierarchy() &&
      ShouldStartDrag(data->pressPosition, data->position, threshold, data->useDragThreshold)) {
    data->dragging = true;  // already now: whoever hears of it may end it
    SendEvent(data->pointerDrag, &IBeginDragHandler::OnBeginDrag, data);
  }
  if (!data->dragging) return;
  // Whoever took the press but does not drag is let go: it gets no click any more.
  if (data->GetPointerPress() != data->pointerDrag) {
    SendEvent(data->GetPointerPress(), &IPointerUpHandler::OnPointerUp, data);
    data->eligibleForClick = false;
    data->SetPointerPress(nullptr);
    data->rawPointerPress = nullptr;
  }
  SendEvent(data->pointerDrag, &IDragHandler::OnDrag, data);
}

void PointerInputModule::ReleaseAll() {
  for (auto& [id, data] : std::map(_pointers)) {
    data->eligibleForClick = false;
    data->pointerCurrentRaycast = {};  // nor is it a drop
    if (data->GetPointerPress() || data->dragging) ProcessRelease(data);
    if (!_releasing.contains(id)) {  // else the release under way ends the drag
      data->pointerDrag = nullptr;
      data->released = true;
    }
    HandlePointerExitAndEnter(data, nullptr);
  }
}

void PointerInputModule::ClearSelection() {
  ReleaseAll();
  std::exchange(_pointers, {});
  if (Ref<EventSystem> system = GetEventSystem()) system->SetSelectedObject(nullptr);
}

void PointerInputModule::DeselectIfSelectionChanged(const Ref<SceneObject>& currentOver,
                                                    const Ref<BaseEventData>& data) {
  Ref<EventSystem> system = GetEventSystem();
  if (FindEventHandler<ISelectHandler>(currentOver) != system->GetSelectedObject())
    system->SetSelectedObject(nullptr, data);
}

RT_CLASS(PointerInputModule, RT_BASES(Behaviour));

}  // namespace rt
