#pragma once
#include "engine/ui/events/PointerInputModule.h"
#include "games-2d/touch/TouchEvent.h"

namespace rt {
class Scene;
}

namespace Kestrum::Modules::Touch {

// What both input modules of 2D games do: they offer each new touch to the TouchEvent listeners under it, and tell
// those that took it of its moves and its end. On devices without touches the mouse is finger 0.
class TouchListenerModule : public rt::PointerInputModule {
  RT_OBJECT(TouchListenerModule)
  // So many fingers can hold something at once. One that rests on nothing takes no place. Scripts that drag are written
  // for one finger.
  int maxFinger = 1;
  // No touch counts. It is set when the scene begins to leave, and stays set until a module that outlives the scene
  // finds itself in the next one.
  bool touchLock = false;

  // Ends the finger's touch for one listener; the others keep it. Does nothing for a finger that nobody listens to.
  void ForceEndTouch(const rt::Ref<TouchEvent>& touchEvent, int fingerId);

  void UpdateModule() override;
  void Process() override;
  // Ends all touches.
  void DeactivateModule() override;
  // Whether anything lies under the finger now.
  bool IsPointerOverObject(int pointerId) const override;
  std::string ToString() const override;

 protected:
  virtual void FakeTouches() = 0;
  virtual void ProcessTouchEvents() = 0;
  // Nothing hears of a pointer that comes over it or leaves it.
  void ProcessMove(const rt::Ref<rt::PointerEventData>&) final {}

  static bool UseFakeInput() { return !rt::Input::IsTouchSupported(); }
  // Ends what all fingers do, where they are. None of it is a click.
  void EventTouchAllCanceled();
  void OnExitTransitionStart();
  // Unlocks a module that has outlived the scene.
  void OnNextScene(const rt::Ref<rt::Scene>&, const rt::Ref<rt::Scene>&);

  bool HasListeners(int fingerId) const { return _events.contains(fingerId); }
  // Tells whether the finger may take hold of something. One that comes too late has to be lifted first.
  bool HasPlace(int fingerId) const;
  // Offers a new touch to the listeners among the hits, until one swallows it. Sleeping ones are passed over; with
  // `hasShields`, one without a began callback keeps the touch from those behind it.
  void BeginListeners(const std::vector<rt::RaycastResult>& hits, rt::Vector2 position, int fingerId, bool hasShields);
  void MoveListeners(rt::Vector2 position, int fingerId);
  void EndListeners(rt::Vector2 position, int fingerId);

  // Calls it for each finger that counts in this frame, then `end` for each that is gone without having said so.
  void ForEachTouch(const rt::Action<const rt::Touch&>& touch, const rt::Action<const rt::Touch&>& end);
  // Where the finger is, or was last.
  rt::Vector2 GetFingerPosition(int fingerId) const;

  void OnStarted() override;
  void OnDestroyed() override;

  rt::Vector2 m_LastMousePosition, m_MousePosition;
  int m_Cancels = 0;  // how often all touches were ended

 private:
  using Listeners = std::vector<rt::Ref<TouchEvent>>;
  std::map<int, Listeners> _events;   // who took the touch of each finger
  std::map<int, rt::Touch> _touches;  // the fingers that are down, as they were last seen
};

// Serves listeners alone: canvases get no events.
class KestrumInputModule : public TouchListenerModule {
  RT_OBJECT(KestrumInputModule)
 protected:
  void FakeTouches() override;
  void ProcessTouchEvents() override;
  virtual void EventTouchBegan(rt::Vector2 position, int fingerId);
  void EventTouchMoved(rt::Vector2 position, int fingerId) { MoveListeners(position, fingerId); }
  void EventTouchEnded(rt::Vector2 position, int fingerId) { EndListeners(position, fingerId); }

 private:
  void OnTouch(const rt::Touch& touch);
  void OnTouchGone(const rt::Touch& touch) { EventTouchEnded(touch.position, touch.fingerId); }
};

// Serves canvases too: presses, clicks and drags, though never the coming and going of a pointer over an element.
// Controls hear of a touch first, then listeners, which hear of a move in every frame. What was dragged is also clicked
// when the finger is still on it; `dragging` is true in that click.
class KestrumInputModuleEx : public TouchListenerModule {
  RT_OBJECT(KestrumInputModuleEx)
 protected:
  void FakeTouches() override;
  void ProcessTouchEvents() override;
  rt::Ref<rt::PointerEventData> GetTouchPointerEventDataEx(const rt::Touch& touch, bool& pressed, bool& released);
  virtual void EventTouchBegan(const rt::Ref<rt::PointerEventData>& pointer);
  void EventTouchMoved(const rt::Ref<rt::PointerEventData>& pointer);
  void EventTouchEnded(const rt::Ref<rt::PointerEventData>& pointer);

 private:
  void OnTouch(const rt::Touch& touch);
  void OnTouchGone(const rt::Touch& touch);
};

}  // namespace Kestrum::Modules::Touch
