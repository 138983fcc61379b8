#pragma once
#include "engine/ui/events/BaseRaycaster.h"

namespace rt {

// Finds the colliders that the camera on its object sees; without one there, the main camera.
class PhysicsRaycaster : public BaseRaycaster {
  RT_OBJECT(PhysicsRaycaster)
 public:
  uint32_t layers = ~0u;  // a bit for each; those that the camera doesn't see are never hit

  Ref<Camera> GetEventCamera() const override;
  void Raycast(const Ref<PointerEventData>& eventData, std::vector<RaycastResult>& results) override;
};

}  // namespace rt
