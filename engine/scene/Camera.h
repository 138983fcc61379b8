#pragma once
#include "engine/graphics/RenderTexture.h"
#include "engine/math/Color.h"
#include "engine/scene/Component.h"

namespace rt {

enum class CameraClear { Skybox = 1, SolidColor = 2, Depth = 3, Nothing = 4 };
RT_ENUM(CameraClear, Skybox, SolidColor, Depth, Nothing)

// Looks along its object's forward axis, and converts between the world, the screen and the viewport.
//
// Screen points are pixels from the lower left corner of the screen, or of the target texture; viewport points run from
// 0 to 1 over the part that the camera fills. Their z is the distance in front of the camera, not the depth buffer's.
class Camera : public Component {
  RT_OBJECT(Camera)
 public:
  // The tag of the scene's main camera.
  static constexpr const char* kMainTag = "MainCamera";
  // The first active one with that tag.
  static Ref<Camera> GetMain();
  // Those that are active and enabled, lowest depth first, then as they were activated.
  static std::vector<Ref<Camera>> GetAll();

  float fieldOfView = 60;  // from bottom to top, in degrees
  bool isOrthographic = false;
  float orthographicSize = 5;  // half the height that it sees
  float nearPlane = 0.3f, farPlane = 1000;
  float depth = 0;  // cameras are drawn from the lowest to the highest
  uint32_t cullingMask = UINT32_MAX;  // a bit for each layer that it sees
  CameraClear clear = CameraClear::Skybox;
  Color background = Color::Black();
  Rect rect{0, 0, 1, 1};  // its share of the screen or texture
  Ref<RenderTexture> targetTexture;  // none: the screen

  // Of the part that it fills, in pixels.
  Rect GetPixelRect() const;
  // Width by height of that part until set.
  float GetAspect() const;
  void SetAspect(float aspect) { _aspect = aspect; }
  void ResetAspect() { _aspect.reset(); }

  // The view looks along -z; both follow from the settings until set.
  Matrix4x4 GetWorldToCameraMatrix() const;
  void SetWorldToCameraMatrix(const Matrix4x4& matrix) { _worldToCamera = matrix; }
  void ResetWorldToCameraMatrix() { _worldToCamera.reset(); }
  Matrix4x4 GetProjectionMatrix() const;
  void SetProjectionMatrix(const Matrix4x4& matrix) { _projection = matrix; }
  void ResetProjectionMatrix() { _projection.reset(); }

  Vector3 WorldToViewportPoint(Vector3 world) const;
  Vector3 ViewportToWorldPoint(Vector3 point) const;
  Vector3 WorldToScreenPoint(Vector3 world) const { return ViewportToScreenPoint(WorldToViewportPoint(world)); }
  Vector3 ScreenToWorldPoint(Vector3 point) const { return ViewportToWorldPoint(ScreenToViewportPoint(point)); }
  Vector3 ViewportToScreenPoint(Vector3 point) const;
  Vector3 ScreenToViewportPoint(Vector3 point) const;
  // Starts on the near plane.
  Ray ViewportPointToRay(Vector2 point) const;
  Ray ScreenPointToRay(Vector2 point) const;

 protected:
  void Enter() override;
  void Leave() override;

 private:
  std::optional<float> _aspect;
  std::optional<Matrix4x4> _worldToCamera, _projection;
};

}  // namespace rt
