/*
 * Gives input modules their common tools: picking a raycast hit, telling objects that a pointer
 * came or went, and reading navigation axes and buttons. The hover state lives in the pointer's
 * event data, whose list runs from the innermost object outwards, and it is updated before each
 * handler is told. Axes join the device's value with fixed keys, while buttons look at those keys
 * alone.
 */
#include "engine/ui/events/BaseInputModule.h"

#include "engine/core/Describe.h"
#include "engine/device/Input.h"
#include "engine/ui/events/BaseRaycaster.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/SendEvent.h"

namespace rt {
namespace {

struct NamedKeys {
  std::string_view name;
  std::vector<KeyCode> positive, negative;
};
// The table is static, so the pointer stays valid; an unknown name gives null.
const NamedKeys* FindKeys(std::string_view name) {
  static const NamedKeys all[] = {
      {"Horizontal", {KeyCode::RightArrow, KeyCode::D}, {KeyCode::LeftArrow, KeyCode::A}},
      {"Vertical", {KeyCode::UpArrow, KeyCode::W}, {KeyCode::DownArrow, KeyCode::S}},
      {"Submit", {KeyCode::Return, KeyCode::Space}, {}},
      {"Cancel", {KeyCode::Escape}, {}},
  };
  auto found = std::find_if(std::begin(all), std::end(all), [&](const NamedKeys& keys) { return keys.name == name; });
  return found == std::end(all) ? nullptr : found;
}

}  // namespace

Ref<EventSystem> BaseInputModule::GetEventSystem() const { return GetComponent<EventSystem>(); }

// Takes the first hit that has an object, so the order of the candidates decides. An empty result
// means no hit.
RaycastResult BaseInputModule::FindFirstRaycast(const std::vector<RaycastResult>& candidates) {
  for (const RaycastResult& candidate : candidates) {
    if (candidate.object) return candidate;
  }
  return {};
}

void BaseInputModule::HandlePointerExitAndEnter(const Ref<PointerEventData>& eventData,
                                                const Ref<SceneObject>& newTarget) {
  const Ref<SceneObject> target = newTarget ? newTarget : nullptr;
  // Without a target the work goes on even if nothing was entered, so that whatever is left in the
  // hovered list is told to exit.
  if (target && eventData->pointerEnter == target) return;
  auto isStillOver = [&](const Ref<SceneObject>& object) {
    return object && target && target->GetTransform()->IsChildOf(object->GetTransform());
  };
  std::vector<Ref<SceneObject>> left, kept;
  // An object stays hovered while the target is it or lies below it. Moving from one child to its
  // sibling therefore leaves the child but keeps their parent.
  for (const Ref<SceneObject>& object : eventData->hovered) (isStillOver(object) ? kept : left).push_back(object);
  // Written before anyone is told, so a handler sees the new state, and one that moves the pointer
  // again does not start from the old list.
  eventData->pointerEnter = target;
  eventData->hovered = kept;
  for (const Ref<SceneObject>& object : left) SendEvent(object, &IPointerExitHandler::OnPointerExit, eventData);
  std::vector<Ref<SceneObject>> entered;
  for (Ref<Transform> up = target ? target->GetTransform() : nullptr; up; up = up->GetParent()) {
    // The parents of a kept object were entered before, so the climb ends at the first one.
    if (std::find(kept.begin(), kept.end(), up->GetSceneObject()) != kept.end()) break;
    entered.push_back(up->GetSceneObject());
  }
  for (size_t i = 0; i < entered.size(); ++i) {
    // Whoever was told may have led the pointer elsewhere, or ended the module's work.
    if (!(eventData->pointerEnter == target)) return;
    // Each object joins the list just before it is told. If the loop stops early, those not yet
    // told are not in it and will get no exit. Inserting at i keeps the new ones in order ahead of
    // the kept.
    eventData->hovered.insert(eventData->hovered.begin() + i, entered[i]);
    SendEvent(entered[i], &IPointerEnterHandler::OnPointerEnter, eventData);
  }
}

MoveDirection BaseInputModule::DetermineMoveDirection(float x, float y, float deadZone) {
  if (std::abs(x) < deadZone && std::abs(y) < deadZone) return MoveDirection::None;
  // A tie goes to the vertical: (0.7, 0.7) is Up. One component at or past the dead zone is
  // enough.
  if (std::abs(x) > std::abs(y)) return x > 0 ? MoveDirection::Right : MoveDirection::Left;
  return y > 0 ? MoveDirection::Up : MoveDirection::Down;
}
Ref<AxisEventData> BaseInputModule::GetAxisEventData(float x, float y, float deadZone) {
  auto data = New<AxisEventData>(GetEventSystem());
  data->moveVector = {x, y};
  data->moveDir = DetermineMoveDirection(x, y, deadZone);
  return data;
}
Ref<BaseEventData> BaseInputModule::GetBaseEventData() { return New<BaseEventData>(GetEventSystem()); }

float BaseInputModule::GetAxisRaw(std::string_view axis) {
  float value = Input::GetAxis(axis);
  if (const NamedKeys* keys = FindKeys(axis)) {
    auto isHeld = [](KeyCode key) { return Input::GetKey(key); };
    // Opposite keys held together cancel out. A stick at 0.5 with its key held makes 1.5, which is
    // cut to 1.
    value += float(std::any_of(keys->positive.begin(), keys->positive.end(), isHeld)) -
             float(std::any_of(keys->negative.begin(), keys->negative.end(), isHeld));
  }
  return std::clamp(value, -1.0f, 1.0f);
}
bool BaseInputModule::GetButtonDown(std::string_view button) {
  const NamedKeys* keys = FindKeys(button);
  auto isPressed = [](KeyCode key) { return Input::GetKeyDown(key); };
  // The name of an axis works too, and then a key of either direction counts.
  return keys && (std::any_of(keys->positive.begin(), keys->positive.end(), isPressed) ||
                  std::any_of(keys->negative.begin(), keys->negative.end(), isPressed));
}

RT_CLASS(BaseInputModule, RT_BASES(Behaviour));

}  // namespace rt
