#pragma once
#include "engine/ui/events/BaseRaycaster.h"

namespace Kestrum::Nimbo::SimWorld {

// Gives each pointer the world's entity that ranks first below it, as RaycastUtil ranks them, or else the first object
// with a collider. It stands on a camera.
class SimWorldRaycaster : public rt::BaseRaycaster {
  RT_OBJECT(SimWorldRaycaster)
  // Returns the camera on its object, else the main camera.
  rt::Ref<rt::Camera> GetEventCamera() const override;
  void Raycast(const rt::Ref<rt::PointerEventData>& eventData, std::vector<rt::RaycastResult>& resultAppendList) override;

  // Returns the position on the panel that it lies on, with the panel's index as z, where the screen is drawn with other
  // pixels than the panel has. All is zero where no panel is known.
  static rt::Vector3 RelativeMouseAtScaled(rt::Vector2 position);

 private:
  struct Aim {
    rt::Ray ray;
    int displayIndex = 0;
  };
  std::optional<Aim> ComputeRayAndDistance(rt::Vector2 position) const;
  mutable rt::Ref<rt::Camera> _cam;
};

}  // namespace Kestrum::Nimbo::SimWorld
