#include "engine/ui/events/StandaloneInputModule.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"
#include "engine/ui/events/BaseRaycaster.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/SendEvent.h"

namespace rt {
namespace {

// Named axes and buttons of navigation. Other axes are as the device feeds them.
struct NamedKeys {
  std::string_view name;
  std::vector<KeyCode> positive, negative;
};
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

float GetAxisRaw(std::string_view axis) {
  float value = Input::GetAxis(axis);
  if (const NamedKeys* keys = FindKeys(axis)) {
    auto isHeld = [](KeyCode key) { return Input::GetKey(key); };
    value += float(std::any_of(keys->positive.begin(), keys->positive.end(), isHeld)) -
             float(std::any_of(keys->negative.begin(), keys->negative.end(), isHeld));
  }
  return std::clamp(value, -1.0f, 1.0f);
}
bool GetButtonDown(std::string_view button) {
  const NamedKeys* keys = FindKeys(button);
  auto isPressed = [](KeyCode key) { return Input::GetKeyDown(key); };
  return keys && (std::any_of(keys->positive.begin(), keys->positive.end(), isPressed) ||
                  std::any_of(keys->negative.begin(), keys->negative.end(), isPressed));
}

// The larger component decides; both below the dead zone are no direction.
MoveDirection DetermineMoveDirection(float x, float y) {
  constexpr float deadZone = 0.6f;
  if (std::abs(x) < deadZone && std::abs(y) < deadZone) return MoveDirection::None;
  if (std::abs(x) > std::abs(y)) return x > 0 ? MoveDirection::Right : MoveDirection::Left;
  return y > 0 ? MoveDirection::Up : MoveDirection::Down;
}

}  // namespace

void StandaloneInputModule::UpdateModule() {
  if (GetEventSystem()->IsFocused()) {
    _lastMousePosition = _mousePosition;
    _mousePosition = Input::GetMousePosition();
    return;
  }
  ReleaseAll();
}

bool StandaloneInputModule::ShouldActivateModule() {
  if (!PointerInputModule::ShouldActivateModule()) return false;
  return forceModuleActive || GetButtonDown(submitButton) || GetButtonDown(cancelButton) ||
         GetAxisRaw(horizontalAxis) != 0 || GetAxisRaw(verticalAxis) != 0 || _mousePosition != _lastMousePosition ||
         Input::GetMouseButtonDown(0) || Input::GetTouchCount() > 0;
}
void StandaloneInputModule::ActivateModule() {
  Ref<EventSystem> system = GetEventSystem();
  if (!system->IsFocused()) return;
  _mousePosition = _lastMousePosition = Input::GetMousePosition();
  if (!system->GetSelectedObject()) system->SetSelectedObject(system->firstSelectedObject);
}
void StandaloneInputModule::DeactivateModule() { ClearSelection(); }

void StandaloneInputModule::Process() {
  Ref<EventSystem> system = GetEventSystem();
  if (!system->IsFocused()) return;
  bool used = SendUpdateEventToSelectedObject();
  if (!ProcessTouchEvents() && Input::IsMousePresent()) ProcessMouseEvent();
  // Whoever was told may have ended it.
  if (!system || !system->sendNavigationEvents) return;
  if (!used) used = SendMoveEventToSelectedObject();
  if (!used) SendSubmitEventToSelectedObject();
}

bool StandaloneInputModule::ProcessTouchEvents() {
  for (const Touch& touch : std::vector(Input::GetTouches())) {
    // What one finger does may end the module's work.
    const Ref<EventSystem> system = GetEventSystem();
    if (!system || system->GetCurrentInputModule() != Ref(this)) break;
    if (touch.isIndirect) continue;
    PointerRecord record = GetTouchPointerEventData(touch);
    if (record.isNew && _lastTouch) record.data->ContinueClicks(*_lastTouch);
    if (record.pressed) ProcessPress(record.data);
    if (record.released) {
      ProcessRelease(record.data);
      RemovePointerData(record.data);
      _lastTouch = New<PointerEventData>(GetEventSystem());
      _lastTouch->ContinueClicks(*record.data);
    } else {
      ProcessMove(record.data);
      ProcessDrag(record.data);
    }
  }
  return Input::GetTouchCount() > 0;
}

void StandaloneInputModule::ProcessMouseEvent() {
  MouseState mouse = GetMousePointerEventData();
  ProcessMouseButton(mouse.left);
  ProcessMove(mouse.left.data);
  ProcessDrag(mouse.left.data);
  for (const PointerRecord* record : {&mouse.right, &mouse.middle}) {
    ProcessMouseButton(*record);
    ProcessDrag(record->data);
  }
  const Ref<PointerEventData>& left = mouse.left.data;
  if (left->IsScrolling()) SendEventUp(left->pointerCurrentRaycast.object, &IScrollHandler::OnScroll, left);
}
void StandaloneInputModule::ProcessMouseButton(const PointerRecord& record) {
  if (record.pressed) ProcessPress(record.data);
  if (record.released) ProcessRelease(record.data);
}

bool StandaloneInputModule::SendUpdateEventToSelectedObject() {
  Ref<SceneObject> selected = GetEventSystem()->GetSelectedObject();
  if (!selected) return false;
  auto data = New<BaseEventData>(GetEventSystem());
  SendEvent(selected, &IUpdateSelectedHandler::OnUpdateSelected, data);
  return data->GetUsed();
}

Vector2 StandaloneInputModule::GetRawMoveVector() const {
  Vector2 move{GetAxisRaw(horizontalAxis), GetAxisRaw(verticalAxis)};
  auto sign = [](float value) { return float((value > 0) - (value < 0)); };
  if (GetButtonDown(horizontalAxis)) move.x = sign(move.x);
  if (GetButtonDown(verticalAxis)) move.y = sign(move.y);
  return move;
}

bool StandaloneInputModule::SendMoveEventToSelectedObject() {
  double time = Time::GetUnscaledTime();
  Vector2 move = GetRawMoveVector();
  if (move == Vector2()) {
    _consecutiveMoves = 0;
    return false;
  }
  bool isSimilar = Dot(move, _lastMoveVector) > 0;
  double pause = isSimilar && _consecutiveMoves == 1 ? repeatDelay : 1 / double(inputActionsPerSecond);
  if (_consecutiveMoves > 0 && time <= _lastMoveTime + pause) return false;
  auto data = New<AxisEventData>(GetEventSystem());
  data->moveVector = move;
  data->moveDir = DetermineMoveDirection(move.x, move.y);
  if (data->moveDir == MoveDirection::None) {
    _consecutiveMoves = 0;
    return false;
  }
  SendEvent(GetEventSystem()->GetSelectedObject(), &IMoveHandler::OnMove, data);
  _consecutiveMoves = isSimilar ? _consecutiveMoves + 1 : 1;
  _lastMoveTime = time;
  _lastMoveVector = move;
  return data->GetUsed();
}

bool StandaloneInputModule::SendSubmitEventToSelectedObject() {
  Ref<SceneObject> selected = GetEventSystem()->GetSelectedObject();
  if (!selected) return false;
  auto data = New<BaseEventData>(GetEventSystem());
  if (GetButtonDown(submitButton)) SendEvent(selected, &ISubmitHandler::OnSubmit, data);
  if (GetButtonDown(cancelButton)) SendEvent(selected, &ICancelHandler::OnCancel, data);
  return data->GetUsed();
}

RT_CLASS(StandaloneInputModule, RT_BASES(PointerInputModule), RT_FIELD(horizontalAxis), RT_FIELD(verticalAxis),
         RT_FIELD(submitButton), RT_FIELD(cancelButton), RT_FIELD(inputActionsPerSecond), RT_FIELD(repeatDelay),
         RT_FIELD(forceModuleActive));

}  // namespace rt
