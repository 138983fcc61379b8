#pragma once
#include <optional>

#include "engine/math/Shapes.h"
#include "engine/scene/Transform.h"

// Between the screen and the plane of an element. Screen points are in pixels from the bottom left; the camera is the
// one that the element is seen through, none for those of overlay canvases.
namespace rt {

class Camera;

// None where the view runs along the plane, or the plane lies behind the camera.
std::optional<Vector3> ScreenPointToWorldPoint(const Transform& plane, Vector2 screenPoint, const Ref<Camera>& camera);
// The same in the element's own space.
std::optional<Vector2> ScreenPointToLocalPoint(const Transform& plane, Vector2 screenPoint, const Ref<Camera>& camera);
// The same in shares of the element, from (0, 0) at its lower left corner to (1, 1); none also where it has no size.
std::optional<Vector2> ScreenPointToShare(const RectTransform& rect, Vector2 screenPoint, const Ref<Camera>& camera);
bool RectangleContainsScreenPoint(RectTransform& rect, Vector2 screenPoint, const Ref<Camera>& camera);
Vector2 WorldToScreenPoint(const Ref<Camera>& camera, Vector3 worldPoint);

}  // namespace rt
