/*
 * Keeps the list of active cameras and converts points between world, viewport and screen. World
 * points pass through the view matrix, the projection and then the pixel rectangle; the way back
 * undoes these steps in reverse. Matrices and aspect are worked out from the settings at each
 * request unless a value was set, so a changed setting takes effect at once.
 */
#include "engine/scene/Camera.h"

#include "engine/core/Describe.h"
#include "engine/device/Screen.h"

namespace rt {

// Plain pointers in order of activation; Leave has to take a camera out before it dies.
static std::vector<Camera*> activeCameras;

void Camera::Enter() { activeCameras.push_back(this); }
void Camera::Leave() { std::erase(activeCameras, this); }

Ref<Camera> Camera::GetMain() {
  for (Camera* camera : activeCameras) {
    if (camera->GetSceneObject()->GetTag() == kMainTag) return camera;
  }
  return nullptr;
}
std::vector<Ref<Camera>> Camera::GetAll() {
  std::vector<Ref<Camera>> cameras;
  for (Camera* camera : activeCameras) {
    auto behind = [](float depth, const Ref<Camera>& other) { return depth < other->depth; };
    // The upper bound puts a camera behind those of equal depth: activated with depths 0, -1, 0,
    // they come out as -1, first 0, second 0.
    cameras.insert(std::upper_bound(cameras.begin(), cameras.end(), camera->depth, behind), camera);
  }
  return cameras;
}

Rect Camera::GetPixelRect() const {
  float width = static_cast<float>(targetTexture ? targetTexture->GetWidth() : Screen::Get().width);
  float height = static_cast<float>(targetTexture ? targetTexture->GetHeight() : Screen::Get().height);
  // What lies outside the target is cut off.
  float left = Clamp01(rect.x), bottom = Clamp01(rect.y);
  // Both edges are clamped before subtracting: x -0.25 with width 0.5 on 800 pixels gives left 0
  // and width 200.
  return {left * width, bottom * height, (Clamp01(rect.x + rect.width) - left) * width, (Clamp01(rect.y + rect.height) - bottom) * height};
}
float Camera::GetAspect() const {
  if (_aspect) return *_aspect;
  Rect pixels = GetPixelRect();
  // An empty rectangle gives 1, which avoids a division by zero.
  return pixels.width > 0 && pixels.height > 0 ? pixels.width / pixels.height : 1;
}

Matrix4x4 Camera::GetWorldToCameraMatrix() const {
  if (_worldToCamera) return *_worldToCamera;
  // A scale of one keeps the object's own scale out of the view. Negating the third row then turns
  // a point 5 ahead into z -5.
  Matrix4x4 view = Matrix4x4::TRS(GetTransform()->GetPosition(), GetTransform()->GetRotation(), Vector3::One()).Inverse();
  view.SetRow(2, view.GetRow(2) * -1);
  return view;
}
Matrix4x4 Camera::GetProjectionMatrix() const {
  if (_projection) return *_projection;
  if (!isOrthographic) return Matrix4x4::Perspective(fieldOfView, GetAspect(), nearPlane, farPlane);
  float width = orthographicSize * GetAspect();
  return Matrix4x4::Ortho(-width, width, -orthographicSize, orthographicSize, nearPlane, farPlane);
}

Vector3 Camera::WorldToViewportPoint(Vector3 world) const {
  Vector3 view = GetWorldToCameraMatrix().MultiplyPoint3x4(world);
  Vector3 clip = GetProjectionMatrix().MultiplyPoint(view);
  return {clip.x * 0.5f + 0.5f, clip.y * 0.5f + 0.5f, -view.z};
}
Vector3 Camera::ViewportToWorldPoint(Vector3 point) const {
  Matrix4x4 p = GetProjectionMatrix();
  float x = point.x * 2 - 1, y = point.y * 2 - 1;
  Vector3 view{(x - p.At(0, 3)) / p.At(0, 0), (y - p.At(1, 3)) / p.At(1, 1), -point.z};
  bool perspective = p.At(3, 2) != 0;
  // Projecting divided by the depth, so it is multiplied back: with x 0.5, depth 4 and a centred
  // matrix whose first entry is 1, view x is 2. Depth 0 gives the camera's own position.
  if (perspective) {
    view.x = (x + p.At(0, 2)) * point.z / p.At(0, 0);
    view.y = (y + p.At(1, 2)) * point.z / p.At(1, 1);
  }
  return GetWorldToCameraMatrix().Inverse().MultiplyPoint3x4(view);
}

Vector3 Camera::ViewportToScreenPoint(Vector3 point) const {
  Rect pixels = GetPixelRect();
  return {pixels.x + point.x * pixels.width, pixels.y + point.y * pixels.height, point.z};
}
Vector3 Camera::ScreenToViewportPoint(Vector3 point) const {
  Rect pixels = GetPixelRect();
  if (pixels.width <= 0 || pixels.height <= 0) return {0, 0, point.z};
  return {(point.x - pixels.x) / pixels.width, (point.y - pixels.y) / pixels.height, point.z};
}

// Both points share their viewport x and y, so an orthographic camera gives parallel rays.
Ray Camera::ViewportPointToRay(Vector2 point) const {
  Vector3 start = ViewportToWorldPoint({point.x, point.y, nearPlane});
  // Far enough for a sharp direction, however near the near plane is.
  Vector3 further = ViewportToWorldPoint({point.x, point.y, nearPlane + 100});
  return Ray::Towards(start, further - start);
}
Ray Camera::ScreenPointToRay(Vector2 point) const {
  return ViewportPointToRay(ScreenToViewportPoint({point.x, point.y, 0}).XY());
}

}  // namespace rt

RT_CLASS(rt::Camera, RT_BASES(rt::Component), RT_FIELD(fieldOfView), RT_FIELD(isOrthographic), RT_FIELD(orthographicSize),
         RT_FIELD(nearPlane), RT_FIELD(farPlane), RT_FIELD(depth), RT_FIELD(cullingMask), RT_FIELD(clear), RT_FIELD(background),
         RT_FIELD(rect), RT_FIELD(targetTexture), RT_PROPERTY(Aspect));
