#include "engine/ui/ScreenPoint.h"

#include "engine/render/Camera.h"
#include "engine/ui/RectTransform.h"

namespace rt {

std::optional<Vector3> ScreenPointToWorldPoint(const Transform& plane, Vector2 point, const Ref<Camera>& camera) {
  // Without a camera, straight into the screen from in front of everything.
  Ray ray = camera ? camera->ScreenPointToRay({point.x, point.y, 0}) : Ray{{point.x, point.y, -1000}, {0, 0, 1}};
  Vector3 normal = plane.GetRotation() * Vector3{0, 0, -1};
  float towards = Dot(ray.direction, normal);
  if (std::abs(towards) < 1e-6f) return std::nullopt;
  float distance = Dot(plane.GetPosition() - ray.origin, normal) / towards;
  if (camera && distance < 0) return std::nullopt;
  return ray.GetPoint(distance);
}

std::optional<Vector2> ScreenPointToLocalPoint(const Transform& plane, Vector2 point, const Ref<Camera>& camera) {
  std::optional<Vector3> world = ScreenPointToWorldPoint(plane, point, camera);
  if (!world) return std::nullopt;
  return plane.InverseTransformPoint(*world).XY();
}

std::optional<Vector2> ScreenPointToShare(const RectTransform& rect, Vector2 point, const Ref<Camera>& camera) {
  const std::optional<Vector2> local = ScreenPointToLocalPoint(rect, point, camera);
  const Rect area = rect.GetRect();
  const Vector3 scale = rect.GetLossyScale();
  if (!local || area.width * scale.x == 0 || area.height * scale.y == 0) return std::nullopt;
  return Vector2{(local->x - area.x) / area.width, (local->y - area.y) / area.height};
}

bool RectangleContainsScreenPoint(RectTransform& rect, Vector2 point, const Ref<Camera>& camera) {
  std::optional<Vector2> local = ScreenPointToLocalPoint(rect, point, camera);
  return local && rect.GetRect().Contains(*local);
}

Vector2 WorldToScreenPoint(const Ref<Camera>& camera, Vector3 point) {
  return camera ? camera->WorldToScreenPoint(point).XY() : point.XY();
}

}  // namespace rt
