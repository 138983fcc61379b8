#pragma once
#include "engine/render/Camera.h"
#include "engine/ui/CanvasScaler.h"
#include "scene-tools/screen-adapter/VirtualCamera.h"

// Scenes are made for one shape of screen. On a narrower one these keep the whole width of the design in view.
namespace Kestrum::Nimbo::ScreenAdapter {

enum class ScreenAdapterType { Adapter16x9, Adapter4x3, Adapter9x16 };
RT_ENUM(ScreenAdapterType, Adapter16x9, Adapter4x3, Adapter9x16)

// Returns the width over the height that cameras are made for. The upright type counts as 4:3.
float GetReferenceAspect(ScreenAdapterType type);

// Looks at the screen when it is created, and then once a second while it is enabled.
class BaseScreenAdapter : public rt::Behaviour {
  RT_OBJECT(BaseScreenAdapter)
  void CheckScreen();

 protected:
  virtual void OnAwake() {}
  // Gets the screen's size in pixels, which is never zero.
  virtual void CheckScale(float width, float height) = 0;

  void OnCreated() override;
  void OnEnabled() override;
  void OnDisabled() override { CancelCalls({this, &BaseScreenAdapter::CheckScreen}); }
};

// Widens the camera on its object. It scales the field of view as a plain number, which is right for small angles only.
class CameraScreenAdapter : public BaseScreenAdapter {
  RT_OBJECT(CameraScreenAdapter)
  ScreenAdapter::ScreenAdapterType ScreenAdapterType = {};
  // When neither is set, both are taken from the camera.
  float defaultFieldOfView = 0, defaultSize = 0;

  // Takes the camera's present values as those of the design.
  void Reset();

 protected:
  void OnAwake() override;
  void CheckScale(float width, float height) override;

 private:
  rt::Ref<rt::Camera> _camera;
};

// Widens the virtual camera on its object, or else the camera there, for a design of any shape. It writes only when
// the aspect has changed, so that a game may zoom in between.
class CameraScreenAdapterV2 : public BaseScreenAdapter {
  RT_OBJECT(CameraScreenAdapterV2)
  static constexpr float AspectRatio16x9 = 1.7777778f;

  rt::Vector2 aspectRatio{16, 9};
  // When neither is set, both are taken from the lens.
  float defaultFieldOfView = 0, defaultSize = 0;

  // False until its object was first active: it will fit what the camera has then.
  bool HasCamera() const { return bool(_camera); }
  // Returns the aspect of the design.
  float GetCurrentAspect();
  // Takes the present aspect ratio and lens as those of the design.
  void Reset();
  // These set a value of the design, converted only where the view is narrower than the design.
  void CheckScaleApplyFOV(float fov);
  void CheckScaleApplyOrthographicSize(float size);
  // These return what the lens shows now as a value of the design.
  float GetDesignFOV();
  float GetDesignOrthographicSize();
  // These convert it on every screen.
  void ApplyFOV(float fov) { SetFieldOfView(CalFOV(fov, GetCurrentAspect())); }
  void ApplyOrthographicSize(float size);

  // These return what shows the width of the design on the present screen, or on one of the given size.
  static float CalOrthographicSize(float size, float aspect = AspectRatio16x9);
  static float CalOrthographicSize(float size, float aspectRatio, float newWidth, float newHeight);
  static float CalFOV(float fov, float aspect = AspectRatio16x9);
  static float CalFOV(float fov, float aspectRatio, float newWidth, float newHeight);
  // These go the other way, from the present screen to a design of 16:9.
  static float CalOrthographicSizeTo16x9(float size);
  static float CalFOVTo16x9(float fov);

 protected:
  void OnAwake() override;
  void CheckScale(float width, float height) override;

 private:
  // Finds the cameras and works out the aspect of the design.
  void Prepare();
  // Returns the lens of whichever camera there is, with nothing left unsaid.
  LensSettings GetLens() const;
  void SetFieldOfView(float fov);
  void SetOrthographicSize(float size);
  bool IsNarrowerThanDesign();

  rt::Ref<rt::Camera> _camera;
  rt::Ref<VirtualCamera> _virtualCamera;
  float _aspect = 0;         // the last one handled
  float _currentAspect = 0;  // 0: not worked out yet
};

// The view of a camera as its design has it, whether or not an adapter beside the camera fits it to the screen.
namespace DesignView {
float GetFieldOfView(const rt::Camera& camera);
void SetFieldOfView(rt::Camera& camera, float fov);
float GetOrthographicSize(const rt::Camera& camera);
void SetOrthographicSize(rt::Camera& camera, float size);
}  // namespace DesignView

// Lets the canvas scaler on its object match the width on screens narrower than the design, and else the height.
class CanvasScreenAdapter : public BaseScreenAdapter {
  RT_OBJECT(CanvasScreenAdapter)
  ScreenAdapter::ScreenAdapterType ScreenAdapterType = {};

 protected:
  void OnAwake() override;
  void CheckScale(float width, float height) override;

 private:
  rt::Ref<rt::CanvasScaler> _canvasScaler;
  // Heights over widths: that above which the width is matched, and the last one handled.
  float _scale = 0, _currentScale = 0;
};

}  // namespace Kestrum::Nimbo::ScreenAdapter
