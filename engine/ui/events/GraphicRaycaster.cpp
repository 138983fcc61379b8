#include "engine/ui/events/GraphicRaycaster.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/render/Camera.h"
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
      try {
        if (!filter || !Cast<Component>(filter)->IsActiveAndEnabled()) continue;
        if (!filter->IsRaycastLocationValid(point, camera)) return false;
      } catch (...) {
        LogException(std::current_exception(), filter.GetObject());
      }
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

int GraphicRaycaster::GetDrawOrder() const {
  Ref<Canvas> canvas = GetComponent<Canvas>();
  if (!canvas) return -1;
  std::vector<Ref<Canvas>> drawn = Canvas::GetDrawn();
  return int(std::find(drawn.begin(), drawn.end(), canvas->GetDrawingCanvas()) - drawn.begin());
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

  // Canvases of one plane are equally far away, without any rounding between them.
  const std::optional<Vector3> onPlane =
      ScreenPointToWorldPoint(*canvas->GetRootCanvas()->GetTransform(), point, camera);

  std::vector<RaycastResult> found;
  std::vector<CanvasElement> elements = canvas->FindElements();
  for (size_t i = elements.size(); i-- > 0;) {
    const CanvasElement& element = elements[i];
    if (!element.graphic->GetRaycastTarget() || !element.takesHits) continue;
    if (element.clip && !element.clip->Contains(*onCanvas)) continue;
    auto isBeyond = [&](Vector3 edge) { return Dot(edge, {onCanvas->x, onCanvas->y, 1}) < 0; };
    if (std::ranges::any_of(element.edges, isBeyond)) continue;
    RectTransform& rect = *element.graphic->GetRectTransform();
    std::optional<Vector2> local = ScreenPointToLocalPoint(rect, point, camera);
    if (!local || !rect.GetRect().Contains(*local)) continue;
    // A canvas below this one may have a raycaster of its own.
    if (element.graphic->GetComponentInParent<GraphicRaycaster>().Get() != this) continue;

    RaycastResult result;
    result.object = element.graphic->GetSceneObject();
    result.module = this;
    result.worldPosition = rect.TransformPoint({local->x, local->y, 0});
    result.worldNormal = -rect.GetForward();
    if (camera)
      result.distance = Distance(camera->ScreenPointToRay({point.x, point.y, 0}).origin,
                                 onPlane ? *onPlane : result.worldPosition);
    result.depth = int(i);
    result.sortingLayer = canvas->GetSortingLayerID();
    result.sortingOrder = canvas->GetSortingOrder();
    result.screenPosition = point;
    found.push_back(std::move(result));
  }
  // Only now: filters are free to destroy elements.
  for (RaycastResult& result : found) {
    if (!result.object || !PassesFilters(*result.object, *canvas, point, camera)) continue;
    result.index = int(results.size());
    results.push_back(std::move(result));
  }
}

RT_CLASS(GraphicRaycaster, RT_BASES(BaseRaycaster));

}  // namespace rt
