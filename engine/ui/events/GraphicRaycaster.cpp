#include "engine/ui/events/GraphicRaycaster.h"

#include "engine/core/Describe.h"
#include "engine/scene/Camera.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/ScreenPoint.h"
#include "engine/ui/events/Handlers.h"

namespace rt {
namespace {

// Filters on the object and above it, up to the canvas that draws it.
bool PassesFilters(const SceneObject& object, const Canvas& canvas, Vector2 point, const Ref<Camera>& camera) {
  for (Ref<Transform> up = object.GetTransform(); up; up = up->GetParent()) {
    for (const Ref<ICanvasRaycastFilter>& filter : up->GetComponents<ICanvasRaycastFilter>()) {
      if (Cast<Component>(filter)->IsActiveAndEnabled() && !filter->IsRaycastLocationValid(point, camera)) return false;
    }
    if (up == canvas.GetTransform()) break;
  }
  return true;
}

}  // namespace

Ref<Camera> GraphicRaycaster::GetEventCamera() const {
  Ref<Canvas> canvas = GetComponent<Canvas>();
  return canvas ? canvas->GetEventCamera() : nullptr;
}

void GraphicRaycaster::Raycast(const Ref<PointerEventData>& eventData, std::vector<RaycastResult>& results) {
  Ref<Canvas> canvas = GetComponent<Canvas>();
  if (!canvas || !canvas->IsActiveAndEnabled()) return;
  canvas = canvas->GetDrawingCanvas();
  Ref<Camera> camera = GetEventCamera();
  Vector2 point = eventData->position;
  if (camera && !camera->GetPixelRect().Contains(point)) return;
  std::optional<Vector2> onCanvas = ScreenPointToLocalPoint(*canvas->GetTransform(), point, camera);
  if (!onCanvas) return;

  std::vector<CanvasElement> elements = canvas->FindElements();
  for (size_t i = elements.size(); i-- > 0;) {
    const CanvasElement& element = elements[i];
    if (!element.graphic->GetRaycastTarget() || !element.takesHits) continue;
    if (element.clip && !element.clip->Contains(*onCanvas)) continue;
    RectTransform& rect = *element.graphic->GetRectTransform();
    std::optional<Vector2> local = ScreenPointToLocalPoint(rect, point, camera);
    if (!local || !rect.GetRect().Contains(*local)) continue;
    // A canvas below this one may have a raycaster of its own.
    if (element.graphic->GetComponentInParent<GraphicRaycaster>().Get() != this) continue;
    if (!PassesFilters(*element.graphic->GetSceneObject(), *canvas, point, camera)) continue;

    RaycastResult result;
    result.object = element.graphic->GetSceneObject();
    result.module = this;
    result.worldPosition = rect.TransformPoint({local->x, local->y, 0});
    result.worldNormal = -rect.GetForward();
    result.distance =
        camera ? Distance(camera->ScreenPointToRay({point.x, point.y, 0}).origin, result.worldPosition) : 0;
    result.index = int(results.size());
    result.depth = int(i);
    result.sortingLayer = canvas->GetSortingLayerID();
    result.sortingOrder = canvas->GetSortingOrder();
    result.screenPosition = point;
    results.push_back(std::move(result));
  }
}

}  // namespace rt

RT_CLASS(rt::GraphicRaycaster, RT_BASES(rt::BaseRaycaster));
