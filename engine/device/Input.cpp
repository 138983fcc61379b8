#include "engine/device/Input.h"

#include <algorithm>
#include <array>
#include <deque>
#include <map>
#include <set>

#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"
#include "engine/device/InputFeed.h"
#include "engine/tasks/MainLoop.h"

namespace rt {
namespace {

constexpr float kAxisPerPixel = 0.05f;
constexpr int kButtons = 3;

struct FeedEvent {
  enum Kind { TouchDown, TouchMove, TouchUp, TouchCancel, MouseMove, MouseDown, MouseUp, Scroll, KeyDown, KeyUp, Axis };
  Kind kind;
  int id = 0;  // finger, button or key
  Vector2 value;
  std::string name;
  bool isIndirect = false;
};

// A button or key through the frames.
struct Switch {
  bool held = false;
  bool changed = false;  // in this frame
  bool Set(bool down) {
    if (held == down) return true;
    if (changed) return false;
    held = down;
    changed = true;
    return true;
  }
};

class State {
 public:
  std::deque<FeedEvent> waiting;
  std::vector<Touch> touches;
  std::array<Switch, kButtons> buttons;
  std::map<KeyCode, Switch> keys;
  std::map<std::string, float, std::less<>> axes;
  Vector2 mouse, mouseMotion, scroll;
  bool multiTouch = true;
  bool touchSupported = true;
  bool mousePresent = true;
  bool mouseMakesTouches = true;
  bool cursorLocked = false;

  void Advance() {
    std::erase_if(touches, [](const Touch& touch) { return touch.phase >= TouchPhase::Ended; });
    for (Touch& touch : touches) touch.phase = TouchPhase::Stationary;
    for (Switch& button : buttons) button.changed = false;
    for (auto& [key, state] : keys) state.changed = false;
    scroll = mouseMotion = {};
    while (!waiting.empty() && Apply(waiting.front())) waiting.pop_front();
  }

 private:
  // False when it has to wait for another frame.
  bool Apply(const FeedEvent& event) {
    bool asTouch = mouseMakesTouches && event.id == 0;
    switch (event.kind) {
      case FeedEvent::TouchDown:
        return Press({event.id, TouchPhase::Began, event.value, event.isIndirect});
      case FeedEvent::TouchMove:
        return Move(event.id, event.value);
      case FeedEvent::TouchUp:
        return Release(event.id, TouchPhase::Ended);
      case FeedEvent::TouchCancel:
        return Release(event.id, TouchPhase::Canceled);
      case FeedEvent::MouseMove:
        if (std::any_of(buttons.begin(), buttons.end(), [](const Switch& button) { return button.changed; }))
          return false;
        MoveMouse(event.value);
        return !asTouch || Move(0, mouse);
      case FeedEvent::MouseDown:
        return asTouch ? Press({0, TouchPhase::Began, mouse}) : buttons[event.id].Set(true);
      case FeedEvent::MouseUp:
        return asTouch ? Release(0, TouchPhase::Ended) : buttons[event.id].Set(false);
      case FeedEvent::Scroll:
        scroll += event.value;
        return true;
      case FeedEvent::KeyDown:
        return keys[KeyCode(event.id)].Set(true);
      case FeedEvent::KeyUp:
        return keys[KeyCode(event.id)].Set(false);
      case FeedEvent::Axis:
        axes[event.name] = event.value.x;
        return true;
    }
    return true;
  }

  void MoveMouse(Vector2 position) { mouseMotion += position - std::exchange(mouse, position); }

  Touch* Find(int finger) {
    auto found = std::find_if(touches.begin(), touches.end(), [&](const Touch& t) { return t.fingerId == finger; });
    return found == touches.end() ? nullptr : &*found;
  }

  bool IsMouse(const Touch& touch) const { return touch.fingerId == 0 && !touch.isIndirect && mouseMakesTouches; }

  bool Press(const Touch& landing) {
    const int finger = landing.fingerId;
    if (Touch* touch = Find(finger)) return touch->phase < TouchPhase::Ended;
    bool another =
        std::any_of(touches.begin(), touches.end(), [](const Touch& t) { return t.phase < TouchPhase::Ended; });
    if (another && !multiTouch) return true;
    if (IsMouse(landing)) {
      if (!buttons[0].Set(true)) return false;
      mouse = landing.position;  // no motion: the finger has not come along the screen
    }
    auto place = std::find_if(touches.begin(), touches.end(), [&](const Touch& t) { return t.fingerId > finger; });
    touches.insert(place, landing);
    return true;
  }

  bool Move(int finger, Vector2 position) {
    Touch* touch = Find(finger);
    if (!touch) return true;
    if (touch->phase != TouchPhase::Stationary && touch->phase != TouchPhase::Moved) return false;
    if (touch->position == position) return true;
    touch->phase = TouchPhase::Moved;
    touch->position = position;
    if (IsMouse(*touch)) MoveMouse(position);
    return true;
  }

  bool Release(int finger, TouchPhase phase) {
    Touch* touch = Find(finger);
    if (!touch) return true;
    if (touch->phase != TouchPhase::Stationary) return false;
    touch->phase = phase;
    if (IsMouse(*touch)) buttons[0].Set(false);
    return true;
  }
};

State state;
const MainLoop::OwnStep inputStep(MainLoop::kEarlyUpdate, "", {"Input", &InputFeed::Advance});

const Switch& Button(int button) {
  if (button < 0 || button >= kButtons) throw ArgumentOutOfRangeException("button");
  return state.buttons[button];
}

Switch Key(KeyCode key) {
  auto found = state.keys.find(key);
  return found == state.keys.end() ? Switch() : found->second;
}

}  // namespace

const std::vector<Touch>& Input::GetTouches() { return state.touches; }
const Touch& Input::GetTouch(int index) {
  if (index < 0 || index >= GetTouchCount()) throw ArgumentOutOfRangeException("index");
  return state.touches[index];
}
bool Input::IsMultiTouchEnabled() { return state.multiTouch; }
void Input::SetMultiTouchEnabled(bool on) { state.multiTouch = on; }
bool Input::IsTouchSupported() { return state.touchSupported; }
bool Input::IsMousePresent() { return state.mousePresent; }
Vector2 Input::GetMousePosition() { return state.mouse; }
Vector2 Input::GetScrollDelta() { return state.scroll; }
bool Input::IsCursorLocked() { return state.cursorLocked; }
void Input::SetCursorLocked(bool locked) { state.cursorLocked = locked; }
bool Input::GetMouseButton(int button) { return Button(button).held; }
bool Input::GetMouseButtonDown(int button) { return Button(button).held && Button(button).changed; }
bool Input::GetMouseButtonUp(int button) { return !Button(button).held && Button(button).changed; }
bool Input::GetKey(KeyCode key) { return Key(key).held; }
bool Input::GetKeyDown(KeyCode key) { return Key(key).held && Key(key).changed; }
bool Input::GetKeyUp(KeyCode key) { return !Key(key).held && Key(key).changed; }
float Input::GetAxis(std::string_view name) {
  if (name == "Mouse X") return state.mouseMotion.x * kAxisPerPixel;
  if (name == "Mouse Y") return state.mouseMotion.y * kAxisPerPixel;
  auto found = state.axes.find(name);
  return found == state.axes.end() ? 0 : found->second;
}

void InputFeed::TouchDown(int finger, Vector2 position) {
  state.waiting.push_back({FeedEvent::TouchDown, finger, position, {}});
}
void InputFeed::IndirectTouchDown(int finger, Vector2 position) {
  state.waiting.push_back({FeedEvent::TouchDown, finger, position, {}, true});
}
void InputFeed::TouchMove(int finger, Vector2 position) {
  state.waiting.push_back({FeedEvent::TouchMove, finger, position, {}});
}
void InputFeed::TouchUp(int finger) { state.waiting.push_back({FeedEvent::TouchUp, finger, {}, {}}); }
void InputFeed::TouchCancel(int finger) { state.waiting.push_back({FeedEvent::TouchCancel, finger, {}, {}}); }
void InputFeed::MouseMove(Vector2 position) { state.waiting.push_back({FeedEvent::MouseMove, 0, position, {}}); }
void InputFeed::MouseDown(int button) {
  Button(button);
  state.waiting.push_back({FeedEvent::MouseDown, button, {}, {}});
}
void InputFeed::MouseUp(int button) {
  Button(button);
  state.waiting.push_back({FeedEvent::MouseUp, button, {}, {}});
}
void InputFeed::Scroll(Vector2 delta) { state.waiting.push_back({FeedEvent::Scroll, 0, delta, {}}); }
void InputFeed::KeyDown(KeyCode key) { state.waiting.push_back({FeedEvent::KeyDown, int(key), {}, {}}); }
void InputFeed::KeyUp(KeyCode key) { state.waiting.push_back({FeedEvent::KeyUp, int(key), {}, {}}); }
void InputFeed::SetAxis(std::string name, float value) {
  state.waiting.push_back({FeedEvent::Axis, 0, {value, 0}, std::move(name)});
}
void InputFeed::SetMouseMakesTouches(bool on) { state.mouseMakesTouches = on; }
void InputFeed::SetTouchSupported(bool on) { state.touchSupported = on; }
void InputFeed::SetMousePresent(bool on) { state.mousePresent = on; }
void InputFeed::Advance() { state.Advance(); }
void InputFeed::Reset() { state = {}; }

static const StateReset reset(Until::ProcessEnds, &InputFeed::Reset);
static const StateReset gameReset([] {
  Input::SetMultiTouchEnabled(true);
  Input::SetCursorLocked(false);
});

}  // namespace rt
