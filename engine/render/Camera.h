#pragma once
#include <optional>

#include "engine/math/Color.h"
#include "engine/scene/Component.h"

namespace rt {

class RenderTexture;

enum class CameraClear { Skybox = 1, SolidColor = 2, Depth = 3, Nothing = 4 };
RT_ENUM(CameraClear, Skybox, SolidColor, Depth, Nothing)
enum class CameraKind { Game = 1, SceneView = 2, Preview = 4, Reflection = 16 };
RT_ENUM(CameraKind, Game, SceneView, Preview, Reflection)
enum class OpaqueSort { Default, FrontToBack, None };
RT_ENUM(OpaqueSort, Default, FrontToBack, None)
// Which eye of a camera for two; ours see with one.
enum class Eye { Left, Right, None };
RT_ENUM(Eye, Left, Right, None)

// What a picture is seen through: where from, how wide, onto what. It draws nothing itself.
//
// Screen points are in pixels of its target from the bottom left, viewport points run from 0 to 1 across its rectangle;
// in both, z is the distance in front of the camera.
class Camera : public Component {
  RT_OBJECT(Camera)
 public:
  // The first enabled one on an active object with the tag "MainCamera".
  static Ref<Camera> GetMain();
  // The enabled ones on active objects, in the order in which they draw.
  static std::vector<Ref<Camera>> GetAll();

  Vector3 WorldToScreenPoint(Vector3 point, Eye eye = Eye::None) const;
  Vector3 ScreenToWorldPoint(Vector3 point, Eye eye = Eye::None) const;
  Vector3 WorldToViewportPoint(Vector3 point, Eye eye = Eye::None) const;
  Vector3 ViewportToWorldPoint(Vector3 point, Eye eye = Eye::None) const;
  Vector3 ScreenToViewportPoint(Vector3 point) const;
  Vector3 ViewportToScreenPoint(Vector3 point) const;
  // From the near plane away from the camera; z of the point does not matter.
  Ray ScreenPointToRay(Vector3 point, Eye eye = Eye::None) const;
  Ray ViewportPointToRay(Vector3 point, Eye eye = Eye::None) const;

  // View space looks along -z. Matrices that were set stay until they are reset.
  Matrix4x4 GetWorldToCameraMatrix() const;
  void SetWorldToCameraMatrix(const Matrix4x4& matrix) { _view = matrix; }
  void ResetWorldToCameraMatrix() { _view.reset(); }
  Matrix4x4 GetCameraToWorldMatrix() const { return GetWorldToCameraMatrix().Inverse(); }
  Matrix4x4 GetProjectionMatrix() const;
  void SetProjectionMatrix(const Matrix4x4& matrix) { _projection = matrix; }
  void ResetProjectionMatrix();
  // The projection without what is added to it from frame to frame; the same where nothing else was set.
  Matrix4x4 GetNonJitteredProjectionMatrix() const { return _nonJittered ? *_nonJittered : GetProjectionMatrix(); }
  void SetNonJitteredProjectionMatrix(const Matrix4x4& matrix) { _nonJittered = matrix; }
  // The projection with its near plane moved into this one (normal and distance, in view space).
  Matrix4x4 CalculateObliqueMatrix(Vector4 plane) const;
  // For the device that the GraphicsCapabilities describe, whose depth may be reversed and whose textures may begin at
  // the top.
  static Matrix4x4 ToDeviceProjection(Matrix4x4 projection, bool toTexture);

  float GetFieldOfView() const { return _fieldOfView; }  // vertical, in degrees
  void SetFieldOfView(float degrees) { _fieldOfView = degrees; }
  bool GetIsOrthographic() const { return _orthographic; }
  void SetIsOrthographic(bool orthographic) { _orthographic = orthographic; }
  float GetOrthographicSize() const { return _orthographicSize; }  // half the height
  void SetOrthographicSize(float size) { _orthographicSize = size; }
  float GetNearClipPlane() const { return _near; }
  void SetNearClipPlane(float distance) { _near = distance; }
  float GetFarClipPlane() const { return _far; }
  void SetFarClipPlane(float distance) { _far = distance; }
  // Width by height, of its rectangle until one is set.
  float GetAspect() const;
  void SetAspect(float aspect) { _aspect = aspect; }
  void ResetAspect() { _aspect = 0; }

  // The part of its target, in fractions and in pixels.
  Rect GetRect() const { return _rect; }
  void SetRect(Rect rect) { _rect = rect; }
  Rect GetPixelRect() const;
  void SetPixelRect(Rect rect);
  int GetPixelWidth() const { return int(GetPixelRect().width); }
  int GetPixelHeight() const { return int(GetPixelRect().height); }
  // Returns the texture that the camera draws into, or none when it draws to the display.
  const Ref<RenderTexture>& GetTargetTexture() const { return _targetTexture; }
  void SetTargetTexture(const Ref<RenderTexture>& texture);

  float GetDepth() const { return _depth; }  // lower ones draw first
  void SetDepth(float depth) { _depth = depth; }
  int GetCullingMask() const { return _cullingMask; }  // a bit for each layer that it sees
  void SetCullingMask(int mask) { _cullingMask = mask; }
  CameraClear GetClearFlags() const { return _clear; }
  void SetClearFlags(CameraClear clear) { _clear = clear; }
  Color GetBackgroundColor() const { return _background; }
  void SetBackgroundColor(Color color) { _background = color; }

  // Plain settings for whoever draws.
  CameraKind kind = CameraKind::Game;
  OpaqueSort opaqueSort = OpaqueSort::Default;
  int depthTextureMode = 0;  // bits: depth 1, depth and normals 2, motion vectors 4
  int targetDisplay = 0;
  bool forceIntoTexture = false;

  // The settings of another camera, placement included.
  void CopyFrom(const Camera& other);

 protected:
  void Enter() override;
  void Leave() override;

 private:
  Vector2 GetTargetSize() const;

  float _fieldOfView = 60;
  bool _orthographic = false;
  float _orthographicSize = 5;
  float _near = 0.3f;
  float _far = 1000;
  float _aspect = 0;
  Rect _rect{0, 0, 1, 1};
  Ref<RenderTexture> _targetTexture;
  float _depth = 0;
  int _cullingMask = -1;
  CameraClear _clear = CameraClear::Skybox;
  Color _background{0.19f, 0.3f, 0.47f, 0};
  std::optional<Matrix4x4> _view, _projection, _nonJittered;
};

}  // namespace rt
