#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/ui/events/EventData.h"

namespace rt {

// Decides what events the input becomes. It stands beside an event system, which calls it.
class BaseInputModule : public Behaviour {
  RT_OBJECT(BaseInputModule)
 public:
  // Each frame on all modules.
  virtual void UpdateModule() {}
  // The first module that wants to be is the active one.
  virtual bool ShouldActivateModule() { return IsActiveAndEnabled(); }
  virtual void ActivateModule() {}
  virtual void DeactivateModule() {}
  // Each frame on the active one.
  virtual void Process() = 0;
  virtual bool IsPointerOverObject(int pointerId) const { return false; }

  // That on its own object.
  Ref<EventSystem> GetEventSystem() const;

 protected:
  // The results of a raycast; they are valid until the next one.
  std::vector<RaycastResult> m_RaycastResultCache;
  static RaycastResult FindFirstRaycast(const std::vector<RaycastResult>& candidates);

  // The pointer leaves what it was over, up to the first object that it is still over, and enters what is new. None: it
  // leaves everything.
  void HandlePointerExitAndEnter(const Ref<PointerEventData>& eventData, const Ref<SceneObject>& newTarget);

  // The larger component decides; both below the dead zone are no direction.
  static MoveDirection DetermineMoveDirection(float x, float y, float deadZone = 0.6f);
  Ref<AxisEventData> GetAxisEventData(float x, float y, float deadZone = 0.6f);
  Ref<BaseEventData> GetBaseEventData();

  // Named axes and buttons of navigation: "Horizontal", "Vertical", "Submit" and "Cancel" are the usual keys; other
  // axes are as the device feeds them.
  static float GetAxisRaw(std::string_view axis);  // -1 to 1
  static bool GetButtonDown(std::string_view button);
};

}  // namespace rt
