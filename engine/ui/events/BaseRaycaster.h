#pragma once
#include "engine/ui/events/EventData.h"

namespace rt {

// Finds what lies under a pointer: one kind of things, seen through one camera. The event system asks all active ones.
class BaseRaycaster : public Component {
  RT_OBJECT(BaseRaycaster)
 public:
  static const std::vector<BaseRaycaster*>& GetActive();

  // Returns the camera that pointers look through. Without one they look at the screen, which lies in front of all
  // else.
  virtual Ref<Camera> GetEventCamera() const = 0;
  // Adds what it finds.
  virtual void Raycast(const Ref<PointerEventData>& eventData, std::vector<RaycastResult>& results) = 0;
  // The place of its canvas in the order of drawing; -1 without one. Raycasters of one canvas share their depths.
  virtual int GetDrawOrder() const { return -1; }

 protected:
  void Enter() override;
  void Leave() override;
};

}  // namespace rt
