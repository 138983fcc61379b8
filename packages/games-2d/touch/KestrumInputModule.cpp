/*
 * Turns the mouse or the touches of the screen into began, moved and ended calls on TouchEvent
 * listeners. Process() takes the faked way or the real one, and both lead to BeginListeners(),
 * MoveListeners() and EndListeners(), which share `_events`, the listeners that each finger holds.
 * KestrumInputModuleEx also runs the press, drag and release of UI objects through the pointer
 * records. A callback may end all touches or destroy the scene, so the code copies or takes out
 * its state before it calls, and compares m_Cancels to notice a cancel that came in between. From
 * the start of a scene's exit transition, touchLock keeps new input out.
 */
#include "games-2d/touch/KestrumInputModule.h"

#include "engine/core/Describe.h"
#include "engine/scene/Scene.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Button.h"
#include "engine/ui/events/BaseRaycaster.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/SendEvent.h"
#include "games-2d/events/UIEventTrigger.h"
#include "games-2d/framework/SceneManager.h"

namespace Kestrum::Modules::Touch {

RT_CLASS(TouchListenerModule, RT_BASES(rt::PointerInputModule), RT_FIELD(maxFinger), RT_FIELD(touchLock));
RT_CLASS(KestrumInputModule, RT_BASES(TouchListenerModule), RT_METHOD(ForceEndTouch));
RT_CLASS(KestrumInputModuleEx, RT_BASES(TouchListenerModule), RT_METHOD(ForceEndTouch));

using Framework::App::SceneManager;
using Framework::Events::UIEventTrigger;
using Pointer = rt::Ref<rt::PointerEventData>;

void TouchListenerModule::OnStarted() {
  // A scene's own module goes before one that serves all scenes.
  rt::EventSystem::SetCurrent(GetEventSystem());
  // Held weakly, so that the static event doesn't keep the module alive.
  SceneManager::onExitTransitionStart.Add({rt::WeakRef(this), &TouchListenerModule::OnExitTransitionStart});
}

void TouchListenerModule::OnDestroyed() {
  // Names the same object and method as in OnStarted(), so that the handler added there is the one
  // removed.
  SceneManager::onExitTransitionStart.Remove({rt::WeakRef(this), &TouchListenerModule::OnExitTransitionStart});
}

void TouchListenerModule::UpdateModule() {
  // Process() does nothing without focus, so the end of a touch could be missed. Ending them all
  // here leaves no listener waiting.
  if (!GetEventSystem()->IsFocused()) EventTouchAllCanceled();
  // The old position is saved before the new one is read. FakeTouches() compares the two to tell
  // whether the mouse has moved.
  m_LastMousePosition = m_MousePosition;
  m_MousePosition = rt::Input::GetMousePosition();
}

void TouchListenerModule::Process() {
  const rt::Ref<TouchListenerModule> self(this);  // a callback may destroy the scene
  if (touchLock || !GetEventSystem()->IsFocused()) return;
  if (UseFakeInput())
    FakeTouches();
  else
    ProcessTouchEvents();
}

void TouchListenerModule::OnExitTransitionStart() {
  // The lock goes up before any callback runs, so ForEachTouch() stops if the transition was
  // started from within a touch.
  touchLock = true;
  // A module outside the active scene outlives the change and has to be unlocked after it. One
  // inside goes with its scene and stays locked.
  if (GetSceneObject()->GetScene() != rt::SceneManager::GetActiveScene())
    rt::SceneManager::ActiveSceneChanged.Add({rt::WeakRef(this), &TouchListenerModule::OnNextScene});
  DeactivateModule();
}

void TouchListenerModule::OnNextScene(const rt::Ref<rt::Scene>&, const rt::Ref<rt::Scene>&) {
  // Serves one change of scene. The next exit transition adds it again.
  rt::SceneManager::ActiveSceneChanged.Remove({rt::WeakRef(this), &TouchListenerModule::OnNextScene});
  touchLock = false;
}

void TouchListenerModule::DeactivateModule() {
  EventTouchAllCanceled();
  // Walks a copy, since removing a record changes the map.
  for (const auto& [id, pointer] : std::map(GetPointers())) RemovePointerData(pointer);
}

void TouchListenerModule::EventTouchAllCanceled() {
  // Raised before any callback runs, so that a BeginListeners() or EventTouchBegan() further up
  // the stack sees that its touch was cancelled.
  ++m_Cancels;
  // The records stay: the end of a touch that began before is no new one.
  ReleaseAll();
  // The fingers are listed first, since EndListeners() erases from `_events`. Inserting at the
  // front turns the order round: 0, 1, 2 are ended as 2, 1, 0.
  std::vector<int> fingers;
  for (const auto& [finger, listeners] : _events) fingers.insert(fingers.begin(), finger);
  for (int finger : fingers) EndListeners(GetFingerPosition(finger), finger);
  // Cleared last, because GetFingerPosition() falls back on it for fingers that have left the
  // screen.
  _touches.clear();
}

bool TouchListenerModule::IsPointerOverObject(int pointerId) const {
  // These modules don't follow what a pointer comes to lie over, so its record cannot tell.
  const auto& touches = rt::Input::GetTouches();
  // A finger that isn't on the screen is over nothing. The mouse has no touch to look for.
  if (!UseFakeInput() && std::ranges::find(touches, pointerId, &rt::Touch::fingerId) == touches.end()) return false;
  const Pointer pointer = rt::New<rt::PointerEventData>(GetEventSystem());
  pointer->position = GetFingerPosition(pointerId);
  std::vector<rt::RaycastResult> hits;
  GetEventSystem()->RaycastAll(pointer, hits);
  return !hits.empty();
}

std::string TouchListenerModule::ToString() const {
  std::string text = UseFakeInput() ? "Input: Faked" : "Input: Touch";
  for (const auto& [id, pointer] : GetPointers())
    text += UseFakeInput() ? "\n" + pointer->ToString() : fmt::format("\n{}: {}", id, pointer->ToString());
  return text;
}

// Tells whether one more finger may begin. Just the other fingers that hold a listener, a press or
// a drag count, since a bare record may outlast its touch. With maxFinger 1 and a listener held by
// finger 0, finger 1 is refused, while finger 0 may begin again.
bool TouchListenerModule::HasPlace(int fingerId) const {
  return std::ranges::count_if(GetPointers(), [&](const auto& each) {
           const auto& [id, pointer] = each;
           return id != fingerId && (HasListeners(id) || pointer->GetPointerPress() || pointer->pointerDrag);
         }) < maxFinger;
}

void TouchListenerModule::BeginListeners(const std::vector<rt::RaycastResult>& hits, rt::Vector2 position, int fingerId,
                                         bool hasShields) {
  // Whoever still has an earlier touch of this finger hears that it is over.
  EndListeners(position, fingerId);
  const int cancels = m_Cancels;
  Listeners listeners;
  for (const rt::RaycastResult& hit : hits) {
    const auto listener = hit.object ? TouchEvent::Find(hit.object) : nullptr;
    // Several hits may lead to the same listener, which is to hear of the touch once.
    if (!listener || std::ranges::find(listeners, listener) != listeners.end()) continue;
    // With shields, a sleeping listener that has no began callback stops the search, so those
    // after it hear nothing. Other sleeping listeners are passed over.
    if (listener->isSleep && hasShields && listener->callbackBegan->IsEmpty()) break;
    if (listener->isSleep) continue;
    // The listener is noted after its callback. A cancel from inside the callback therefore misses
    // it, which the check at the end of this method makes up for.
    listener->OnTouchBegan(position, fingerId);
    listeners.push_back(listener);
    if (listener->isSwallowTouch || cancels != m_Cancels) break;
  }
  // Keeps empty lists out of `_events`, as ForceEndTouch() does.
  if (listeners.empty()) return;
  _events[fingerId] = std::move(listeners);
  // A callback has ended all touches before this one was noted.
  if (cancels != m_Cancels || IsDestroyed()) EndListeners(position, fingerId);
}

void TouchListenerModule::MoveListeners(rt::Vector2 position, int fingerId) {
  const auto found = _events.find(fingerId);
  if (found == _events.end()) return;
  // Walks a copy, because a callback may change or erase the list of this finger.
  for (const rt::Ref<TouchEvent>& listener : Listeners(found->second)) {
    // An earlier one may have ended the touch for this one.
    const auto present = _events.find(fingerId);
    if (present == _events.end()) return;
    if (listener && std::ranges::find(present->second, listener) != present->second.end())
      listener->OnTouchMoved(position, fingerId);
  }
}

void TouchListenerModule::EndListeners(rt::Vector2 position, int fingerId) {
  const auto found = _events.find(fingerId);
  if (found == _events.end()) return;
  // Taken out of the map before the first call. A callback that ends the same finger finds nothing
  // there, so nobody hears the end twice.
  const Listeners listeners = std::move(found->second);
  _events.erase(found);
  for (const rt::Ref<TouchEvent>& listener : listeners) {
    if (listener) listener->OnTouchEnded(position, fingerId);
  }
}

// Ends the touch for one listener, while the others of the finger keep theirs. A listener that
// doesn't hold this finger is not called. It is removed before its callback, as in EndListeners().
void TouchListenerModule::ForceEndTouch(const rt::Ref<TouchEvent>& touchEvent, int fingerId) {
  const auto found = _events.find(fingerId);
  if (found == _events.end() || !touchEvent || std::erase(found->second, touchEvent) == 0) return;
  if (found->second.empty()) _events.erase(found);
  touchEvent->OnTouchEnded(GetFingerPosition(fingerId), fingerId);
}

// Tries the touch on the screen first, then the last one seen of that finger, and gives the zero
// vector if there is neither.
rt::Vector2 TouchListenerModule::GetFingerPosition(int fingerId) const {
  if (UseFakeInput()) return m_MousePosition;
  const auto& touches = rt::Input::GetTouches();
  const auto touch = std::ranges::find(touches, fingerId, &rt::Touch::fingerId);
  if (touch != touches.end()) return touch->position;
  const auto last = _touches.find(fingerId);
  return last != _touches.end() ? last->second.position : rt::Vector2();
}

void TouchListenerModule::ForEachTouch(const rt::Action<const rt::Touch&>& touch,
                                       const rt::Action<const rt::Touch&>& end) {
  std::vector<int> seen;
  // A copy, so the list stays the same while callbacks run.
  for (const rt::Touch& each : std::vector(rt::Input::GetTouches())) {
    if (each.isIndirect) continue;
    // Checked for each touch, since the callback of an earlier one may have started an exit
    // transition.
    if (touchLock) break;
    seen.push_back(each.fingerId);
    const bool isOver = each.phase == rt::TouchPhase::Ended || each.phase == rt::TouchPhase::Canceled;
    // `_touches` is brought up to date before the call, so a touch that ends in the usual way is
    // not reported again below as gone.
    if (isOver)
      _touches.erase(each.fingerId);
    else
      _touches[each.fingerId] = each;
    touch(each);
  }
  // Finds touches that vanished without an Ended or Canceled phase. If finger 2 was down before
  // and is missing now, `end` gets its last known touch.
  for (const auto& [finger, last] : std::map(_touches)) {
    if (std::ranges::find(seen, finger) != seen.end()) continue;
    _touches.erase(finger);
    end(last);
  }
}

void KestrumInputModule::FakeTouches() {
  if (rt::Input::GetMouseButton(0)) {
    if (rt::Input::GetMouseButtonDown(0))
      EventTouchBegan(m_MousePosition, 0);
    else if (m_MousePosition != m_LastMousePosition)
      EventTouchMoved(m_MousePosition, 0);
  } else {
    // Runs on each frame with the button up and not just on the release, so a release that was
    // missed still ends finger 0.
    EventTouchEnded(m_MousePosition, 0);
  }
}

void KestrumInputModule::ProcessTouchEvents() {
  ForEachTouch({this, &KestrumInputModule::OnTouch}, {this, &KestrumInputModule::OnTouchGone});
}

void KestrumInputModule::OnTouch(const rt::Touch& touch) {
  switch (touch.phase) {
    case rt::TouchPhase::Began:
      return EventTouchBegan(touch.position, touch.fingerId);
    case rt::TouchPhase::Moved:
      return EventTouchMoved(touch.position, touch.fingerId);
    case rt::TouchPhase::Ended:
    case rt::TouchPhase::Canceled:
      return EventTouchEnded(touch.position, touch.fingerId);
    // A resting finger changes nothing for the listeners, so they aren't called.
    case rt::TouchPhase::Stationary:
      break;
  }
}

void KestrumInputModule::EventTouchBegan(rt::Vector2 position, int fingerId) {
  if (!HasPlace(fingerId)) return;
  // The record is made even if nobody listens. HasPlace() goes through these records to find the
  // fingers in use.
  const Pointer pointer = GetPointerData(fingerId, true).data;
  pointer->Reset();
  pointer->delta = {};
  pointer->position = position;
  std::vector<rt::RaycastResult> hits;
  GetEventSystem()->RaycastAll(pointer, hits);
  // No shields here: sleeping listeners are passed over and never stop the search.
  BeginListeners(hits, position, fingerId, false);
}

void KestrumInputModuleEx::FakeTouches() {
  // A release that was never seen.
  if (rt::Input::GetMouseButtonDown(0) && HasListeners(0)) EventTouchAllCanceled();
  const auto [pointer, isNew, pressed, released] = GetPointerData(0, true);
  pointer->Reset();
  const bool isLocked = rt::Input::IsCursorLocked();
  // Must come before the position is replaced: from (10, 10) to (14, 10) the delta is (4, 0). A
  // new record has no earlier position, and a locked cursor doesn't travel.
  pointer->delta = isNew || isLocked ? rt::Vector2() : m_MousePosition - pointer->position;
  pointer->position = isLocked ? rt::Vector2{-1, -1} : m_MousePosition;
  pointer->scrollDelta = rt::Input::GetScrollDelta();
  pointer->button = rt::PointerButton::Left;
  if (rt::Input::GetMouseButtonDown(0)) {
    EventTouchBegan(pointer);
  } else if (rt::Input::GetMouseButton(0)) {
    if (pointer->IsPointerMoving()) EventTouchMoved(pointer);
  } else if (rt::Input::GetMouseButtonUp(0) || HasListeners(0)) {
    EventTouchEnded(pointer);
  }
}

void KestrumInputModuleEx::ProcessTouchEvents() {
  ForEachTouch({this, &KestrumInputModuleEx::OnTouch}, {this, &KestrumInputModuleEx::OnTouchGone});
}

void KestrumInputModuleEx::OnTouch(const rt::Touch& touch) {
  bool pressed = false, released = false;
  const Pointer pointer = GetTouchPointerEventDataEx(touch, pressed, released);
  if (pressed) EventTouchBegan(pointer);
  // Not an alternative to the press: a touch that is both new and over gets its beginning and its
  // end in the same frame, and a new one that lasts gets a move at once.
  if (released)
    EventTouchEnded(pointer);
  else
    EventTouchMoved(pointer);
}

void KestrumInputModuleEx::OnTouchGone(const rt::Touch& touch) {
  // Makes a record if there is none any more, so the end can be told in either case.
  const Pointer pointer = GetPointerData(touch.fingerId, true).data;
  pointer->position = touch.position;
  EventTouchEnded(pointer);
}

Pointer KestrumInputModuleEx::GetTouchPointerEventDataEx(const rt::Touch& touch, bool& pressed, bool& released) {
  const PointerRecord record = GetPointerData(touch.fingerId, true);
  const Pointer& pointer = record.data;
  pointer->Reset();
  // A new record counts as a press in any phase, which covers a touch whose Began was never seen.
  pressed = record.isNew || touch.phase == rt::TouchPhase::Began;
  released = touch.phase == rt::TouchPhase::Canceled || touch.phase == rt::TouchPhase::Ended;
  pointer->delta = pressed ? rt::Vector2() : touch.position - pointer->position;
  pointer->position = touch.position;
  pointer->button = rt::PointerButton::Left;
  // A touch that the system takes away ends over nothing, so that it is no click.
  if (touch.phase == rt::TouchPhase::Canceled) pointer->pointerCurrentRaycast = {};
  return pointer;
}

void KestrumInputModuleEx::EventTouchBegan(const Pointer& pointer) {
  if (!HasPlace(pointer->pointerId)) return;
  std::vector<rt::RaycastResult> hits;
  GetEventSystem()->RaycastAll(pointer, hits);
  pointer->pointerCurrentRaycast = FindFirstRaycast(hits);
  // ProcessPress() runs handlers that may end all touches. The number is compared afterwards to
  // notice that.
  const int cancels = m_Cancels;
  ProcessPress(pointer);
  if (cancels == m_Cancels) {
    // A button keeps the touch from what lies behind it. Its parents and children may listen.
    const rt::Ref<rt::SceneObject> clicked = pointer->pointerClick;
    if (const auto button = clicked && clicked->GetComponent<rt::Button>() ? clicked->GetTransform() : nullptr) {
      // Keeps the hits above and below the button in the tree. A panel that contains the button
      // still listens; an object beside it in the tree does not.
      std::erase_if(hits, [&](const rt::RaycastResult& hit) {
        const auto place = hit.object ? hit.object->GetTransform() : nullptr;
        return !place || (!place->IsChildOf(button) && !button->IsChildOf(place));
      });
    }
    return BeginListeners(hits, pointer->position, pointer->pointerId, true);
  }
  // Whoever heard of the press has ended all touches before this one was noted.
  pointer->eligibleForClick = false;
  EventTouchEnded(pointer);
}

void KestrumInputModuleEx::EventTouchMoved(const Pointer& pointer) {
  // The UI hears of a move before the listeners do, in the same order as for a press and a
  // release.
  ProcessDrag(pointer);
  MoveListeners(pointer->position, pointer->pointerId);
}

void KestrumInputModuleEx::EventTouchEnded(const Pointer& pointer) {
  // A cancelled touch had its raycast cleared in GetTouchPointerEventDataEx(), so it skips this
  // part.
  if (const rt::RaycastResult pressed = pointer->pointerCurrentRaycast; !pressed.object.IsNull()) {
    Raycast(pointer);
    const rt::Ref<rt::SceneObject> over = pointer->pointerCurrentRaycast.object;
    // A click needs the release to reach the handler that was pressed. Pressed on one button and
    // released over another, it is none.
    if (rt::FindEventHandler<rt::IPointerClickHandler>(over) != pointer->pointerClick)
      pointer->eligibleForClick = false;
    // Where nobody takes drops, what was pressed hears of it. A trigger takes those that a script listens to.
    const rt::Ref<rt::SceneObject> taker = rt::FindEventHandler<rt::IDropHandler>(over);
    const auto trigger = taker ? taker->GetComponent<UIEventTrigger>() : nullptr;
    if (!taker || (trigger && trigger->onDrop.IsEmpty())) pointer->pointerCurrentRaycast = pressed;
  }
  // Whoever hears of the end may end all touches: this one is over by then.
  RemovePointerData(pointer);
  ProcessRelease(pointer);
  EndListeners(pointer->position, pointer->pointerId);
}

}  // namespace Kestrum::Modules::Touch
