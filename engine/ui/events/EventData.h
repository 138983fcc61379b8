#pragma once
#include "engine/scene/SceneObject.h"

namespace rt {

class PointerInputModule;
class BaseRaycaster;
class Camera;
class EventSystem;

// What a pointer hits: an object, and what decides who is in front.
struct RaycastResult {
  RT_RECORD(RaycastResult)
  Ref<SceneObject> object;
  Ref<BaseRaycaster> module;  // who found it
  float distance = 0;         // from the camera
  int index = 0;              // in the order of finding
  int depth = 0;              // among the elements of a canvas; higher ones are in front
  int sortingLayer = 0;       // its id
  int sortingOrder = 0;
  Vector3 worldPosition, worldNormal;
  Vector2 screenPosition;
  int displayIndex = 0;

  bool IsHit() const { return module && object; }
};

// What a handler gets to know of an event. The event system owns it; it is valid during the call.
class BaseEventData : public Object {
  RT_OBJECT(BaseEventData)
 public:
  explicit BaseEventData(const Ref<EventSystem>& eventSystem) : _eventSystem(eventSystem) {}
  Ref<EventSystem> GetEventSystem() const { return _eventSystem.Lock(); }
  Ref<PointerInputModule> GetCurrentInputModule() const;
  Ref<SceneObject> GetSelectedObject() const;
  void SetSelectedObject(const Ref<SceneObject>& object);

  // Says that the event has done its work: others who could answer it leave it alone.
  void Use() { _used = true; }
  bool GetUsed() const { return _used; }
  void Reset() { _used = false; }

 private:
  WeakRef<EventSystem> _eventSystem;
  bool _used = false;
};

enum class PointerButton { Left, Right, Middle };
RT_ENUM(PointerButton, Left, Right, Middle)

// A finger or a mouse button. The same record follows it from the press to the release.
class PointerEventData : public BaseEventData {
  RT_OBJECT(PointerEventData)
 public:
  using BaseEventData::BaseEventData;

  int pointerId = -1;  // negative: none. See PointerInputModule for those of real pointers.
  PointerButton button = PointerButton::Left;
  // In pixels from the bottom left.
  Vector2 position, delta, pressPosition, scrollDelta;

  RaycastResult pointerCurrentRaycast, pointerPressRaycast;
  Ref<SceneObject> pointerEnter;          // that it is over
  std::vector<Ref<SceneObject>> hovered;  // the same and all above it that got the enter event
  Ref<SceneObject> rawPointerPress;       // that it went down on, handler or not
  Ref<SceneObject> pointerClick;          // that gets the click
  Ref<SceneObject> pointerDrag;           // that gets the drag
  // That took the press, and the one before it.
  const Ref<SceneObject>& GetPointerPress() const { return _pointerPress; }
  void SetPointerPress(const Ref<SceneObject>& object);
  const Ref<SceneObject>& GetLastPress() const { return _lastPress; }
  // Lets the next press count on from another pointer's last one.
  void ContinueClicks(const PointerEventData& last);

  bool released = false;  // since its last press
  bool eligibleForClick = false;
  int clickCount = 0;
  float clickTime = 0;  // unscaled
  bool useDragThreshold = true;
  bool dragging = false;

  bool IsPointerMoving() const { return delta != Vector2(); }
  bool IsScrolling() const { return scrollDelta != Vector2(); }
  // What the press was seen through; none for overlays.
  Ref<Camera> GetPressEventCamera() const;
  std::string ToString() const override;

 private:
  Ref<SceneObject> _pointerPress, _lastPress;
};

enum class MoveDirection { Left, Up, Right, Down, None };
RT_ENUM(MoveDirection, Left, Up, Right, Down, None)

// A step with keys or a controller.
class AxisEventData : public BaseEventData {
  RT_OBJECT(AxisEventData)
 public:
  using BaseEventData::BaseEventData;
  Vector2 moveVector;
  MoveDirection moveDir = MoveDirection::None;
};

}  // namespace rt
