#pragma once
#include <map>
#include <set>

#include "engine/device/Input.h"
#include "engine/scene/Behaviour.h"
#include "engine/ui/events/EventData.h"

namespace rt {

// Decides what events the input becomes. It stands beside an event system, which calls it. This base of all modules
// keeps the record of each pointer, and knows the steps that they share.
class PointerInputModule : public Behaviour {
  RT_OBJECT(PointerInputModule)
 public:
  // Touches have their finger ids, from 0 up. Each mouse button is a pointer of its own.
  static constexpr int kMouseLeftId = 90, kMouseRightId = 91, kMouseMiddleId = 92;

  // Each frame on all modules.
  virtual void UpdateModule() {}
  // The first module that wants to be is the active one.
  virtual bool ShouldActivateModule() { return IsActiveAndEnabled(); }
  virtual void ActivateModule() {}
  virtual void DeactivateModule() {}
  // Each frame on the active one.
  virtual void Process() = 0;
  virtual bool IsPointerOverObject(int pointerId) const;

  // That on its own object.
  Ref<EventSystem> GetEventSystem() const;
  std::string ToString() const override;

 protected:
  struct PointerRecord {
    Ref<PointerEventData> data;
    bool isNew = false;
    bool pressed = false, released = false;  // in this frame
  };
  struct MouseState {
    PointerRecord left, right, middle;
  };

  static RaycastResult FindFirstRaycast(const std::vector<RaycastResult>& candidates);
  void Raycast(const Ref<PointerEventData>& data);  // notes what it hits

  // The pointer leaves what it was over, up to the first object that it is still over, and enters what is new. None: it
  // leaves everything.
  void HandlePointerExitAndEnter(const Ref<PointerEventData>& eventData, const Ref<SceneObject>& newTarget);

  // Returns the pointer's record. An unknown pointer is added when `create` is on; otherwise its record has no data.
  PointerRecord GetPointerData(int id, bool create);
  Ref<PointerEventData> GetLastPointerEventData(int id) const;
  void RemovePointerData(const Ref<PointerEventData>& data) { _pointers.erase(data->pointerId); }
  const std::map<int, Ref<PointerEventData>>& GetPointers() const { return _pointers; }

  // Brings the record up to date with this frame's input, what it hits included.
  PointerRecord GetTouchPointerEventData(const Touch& touch);
  MouseState GetMousePointerEventData();

  // A press sends: deselect, enter (fingers), pointer down, initialize potential drag. A release sends: pointer up,
  // click, drop, end drag, exit (fingers).
  void ProcessPress(const Ref<PointerEventData>& data);
  virtual void ProcessRelease(const Ref<PointerEventData>& data);
  // In place of "pointer down", when no object takes that, and of "pointer up", when none took the press or a click.
  virtual void OnPressUntaken(const Ref<PointerEventData>&) {}
  virtual void OnReleaseUntaken(const Ref<PointerEventData>&) {}
  // Enter and exit.
  virtual void ProcessMove(const Ref<PointerEventData>& data);
  // Begins the drag when the pointer has moved far enough from its press, and moves what it drags.
  virtual void ProcessDrag(const Ref<PointerEventData>& data);
  static bool ShouldStartDrag(Vector2 pressPosition, Vector2 position, float threshold, bool useDragThreshold);

  // For when the releases may never be seen: ends all presses and drags without a click or a drop, and lets the
  // pointers leave what they are over.
  void ReleaseAll();
  // The same; then the pointers are forgotten, and nothing is selected.
  void ClearSelection();
  // Clears the selection, unless the pointer is over the selected object.
  void DeselectIfSelectionChanged(const Ref<SceneObject>& currentOver, const Ref<BaseEventData>& data);

 private:
  // Tells whether what the pointer drags is dropped where it is released. What is hidden by then is, too, though
  // it has heard of no drag: a picture of it may have followed the finger.
  bool IsDrop(const PointerEventData& data) const;
  static bool IsFinger(const PointerEventData& data) { return data.pointerId < kMouseLeftId; }
  // Whoever was told of it may have ended the module's work, and then nobody sees the pointer's next steps.
  bool IsForgotten(const Ref<PointerEventData>& data) const {
    return GetLastPointerEventData(data->pointerId) != data;
  }
  std::map<int, Ref<PointerEventData>> _pointers;
  std::set<int> _releasing;  // the pointers whose release is being told
};

}  // namespace rt
