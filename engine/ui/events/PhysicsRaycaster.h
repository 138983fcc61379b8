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

 protected:
  // Returns the event camera if it shows that point of the screen. One that is off shows nothing.
  Ref<Camera> FindCameraAt(Vector2 point) const;
  uint32_t GetSeenLayers(const Camera& camera) const;
};

// Finds those of the 2D physics, each in the plane of its object. They lie in front of each other as the renderers on
// their objects do, by sorting layer and order, then by their distance; of those that are equal in all, the one that is
// drawn last.
class Physics2DRaycaster : public PhysicsRaycaster {
  RT_OBJECT(Physics2DRaycaster)
 public:
  void Raycast(const Ref<PointerEventData>& eventData, std::vector<RaycastResult>& results) override;
};

}  // namespace rt
