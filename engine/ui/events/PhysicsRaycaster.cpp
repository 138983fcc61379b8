#include "engine/ui/events/PhysicsRaycaster.h"

#include "engine/core/Describe.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Physics2D.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawOrder.h"
#include "engine/render/Renderer.h"

namespace rt {

Ref<Camera> PhysicsRaycaster::GetEventCamera() const {
  Ref<Camera> own = GetComponent<Camera>();
  return own ? own : Camera::GetMain();
}

Ref<Camera> PhysicsRaycaster::FindCameraAt(Vector2 point) const {
  Ref<Camera> camera = GetEventCamera();
  return camera && camera->IsActiveAndEnabled() && camera->GetPixelRect().Contains(point) ? camera : nullptr;
}

uint32_t PhysicsRaycaster::GetSeenLayers(const Camera& camera) const {
  return layers & uint32_t(camera.GetCullingMask()) & Physics::kDefaultRayLayers;
}

void PhysicsRaycaster::Raycast(const Ref<PointerEventData>& eventData, std::vector<RaycastResult>& results) {
  Vector2 point = eventData->position;
  Ref<Camera> camera = FindCameraAt(point);
  if (!camera) return;
  Ray ray = camera->ScreenPointToRay({point.x, point.y, 0});
  // The ray leaves the view at the far plane, which is farther away along slanted rays.
  float along = Dot(ray.direction, camera->GetTransform()->GetForward());
  float reach = along > 0 ? (camera->GetFarClipPlane() - camera->GetNearClipPlane()) / along : Physics::kEndless;
  std::vector<RayHit> hits = Physics::RaycastAll(ray, reach, GetSeenLayers(*camera));
  std::sort(hits.begin(), hits.end(), [](const RayHit& a, const RayHit& b) { return a.distance < b.distance; });
  for (const RayHit& hit : hits) {
    RaycastResult result;
    result.object = hit.collider->GetSceneObject();
    result.module = this;
    result.distance = hit.distance;
    result.index = int(results.size());
    result.worldPosition = hit.point;
    result.worldNormal = hit.normal;
    result.screenPosition = point;
    result.displayIndex = camera->targetDisplay;
    results.push_back(std::move(result));
  }
}

void Physics2DRaycaster::Raycast(const Ref<PointerEventData>& eventData, std::vector<RaycastResult>& results) {
  Vector2 point = eventData->position;
  Ref<Camera> camera = FindCameraAt(point);
  if (!camera) return;
  Ray ray = camera->ScreenPointToRay({point.x, point.y, 0});
  const uint32_t seen = GetSeenLayers(*camera);
  std::vector<std::pair<DrawOrder, RaycastResult>> found;  // from the front to the back, where all else is equal
  for (Collider2D* collider : Collider2D::GetActive()) {
    const Ref<SceneObject>& object = collider->GetSceneObject();
    if (!(seen >> object->GetLayer() & 1)) continue;
    float distance = (object->GetTransform()->GetPosition().z - ray.origin.z) / ray.direction.z;
    if (!(distance >= 0) || std::isinf(distance) || !collider->Contains(ray.GetPoint(distance))) continue;
    RaycastResult result;
    result.object = object;
    result.module = this;
    result.distance = distance;
    if (Ref<Renderer> renderer = object->GetComponent<Renderer>()) {
      result.sortingLayer = renderer->GetSortingLayerID();
      result.sortingOrder = renderer->GetSortingOrder();
    }
    result.worldPosition = ray.GetPoint(distance);
    result.worldNormal = -ray.direction;
    result.screenPosition = point;
    result.displayIndex = camera->targetDisplay;
    const DrawOrder order(*object, *camera);
    auto behind = std::ranges::upper_bound(found, order, std::greater(), [](auto& each) { return each.first; });
    found.insert(behind, {order, std::move(result)});
  }
  for (auto& [order, result] : found) {
    result.index = int(results.size());
    results.push_back(std::move(result));
  }
}

RT_CLASS(PhysicsRaycaster, RT_BASES(BaseRaycaster), RT_FIELD(layers));
RT_CLASS(Physics2DRaycaster, RT_BASES(PhysicsRaycaster));

}  // namespace rt
