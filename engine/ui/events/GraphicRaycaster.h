#pragma once
#include "engine/ui/events/BaseRaycaster.h"

namespace rt {

class Canvas;

// Finds the graphics of the canvas on its object. Without it pointers pass through a canvas.
class GraphicRaycaster : public BaseRaycaster {
  RT_OBJECT(GraphicRaycaster)
 public:
  Ref<Camera> GetEventCamera() const override;
  void Raycast(const Ref<PointerEventData>& eventData, std::vector<RaycastResult>& results) override;
  int GetDrawOrder() const override;
};

}  // namespace rt
