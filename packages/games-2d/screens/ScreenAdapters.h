#pragma once
#include "engine/core/Enum.h"
#include "engine/render/Camera.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Authored.h"
#include "engine/ui/CanvasScaler.h"
#include "services-2d/event-listener/CustomEventListener.h"

// 2D games are made for a screen of 1068 x 600 pixels, with 100 pixels to a unit. These fit them to the real one, and
// again when a folding phone changes its shape.
namespace Kestrum::Modules::ScreenAdapter {

enum class ScreenAdapterType : int32_t { Adapter16x9, Adapter4x3 };
RT_ENUM(ScreenAdapterType, Adapter16x9, Adapter4x3)

// Fits when it is created and at each "FOLD_SCREEN_CHANGE" on the bus; one that it has missed counts when it is shown.
class BaseScreenAdapter : public rt::Behaviour {
  RT_OBJECT(BaseScreenAdapter)
  // Fits to the size that Info keeps.
  void CheckScreen();

 protected:
  virtual void OnAwake() {}
  // Gets the screen's size in pixels.
  virtual void CheckScale(float width, float height) = 0;
  // Takes the size for all who ask Info, and fits to it.
  virtual void PreCheckScreen(int width, int height);
  // Gets a JSON object with "x" and "y". Anything else stands for the size of the engine's screen.
  virtual void OnFoldScreenChange(const EventListener::CustomEventListener::EventData& dataJson);

  void OnCreated() override;
  void OnEnabled() override;
  void OnDisabled() override;

 private:
  rt::Vector2 _fitted;  // the size of the screen that counts now
};

// Widens the camera on its object where the screen is narrower than the design, so that all of its width is in view.
class CameraScreenAdapter : public BaseScreenAdapter, public rt::ISaveCallbacks {
  RT_OBJECT(CameraScreenAdapter)
  // Where the design's size comes from while devScreen is not set; the topmost canvas when it is empty.
  rt::Ref<rt::SceneObject> canvas;
  rt::Vector2 devScreen;
  // The edge that keeps its place when the view grows: (0, -1) is the lower one, (0, 0) the middle.
  rt::Vector2 pivot{0, -1};
  rt::Vector2 anchor{0, -1};  // what older content has in place of the pivot; x = -2 for none
  bool isPivot = false;       // the pivot counts, not the anchor
  float defaultSize = 0;      // the camera's size for the design; its own unless it is above 0

  void FixAnchor();
  void BeforeSave() override {}
  void AfterLoad() override { FixAnchor(); }

 protected:
  void OnAwake() override;
  void CheckScale(float width, float height) override;

 private:
  void FindDesign();
  void AnchorCenter(float newSize, float oldSize);

  rt::Ref<rt::Camera> _camera;
  std::optional<rt::Vector3> basePosition;  // where the camera was at first
};

// Has the canvas scaler on its object match the width on screens that are higher than the design, and else the height.
class CanvasScreenAdapter : public BaseScreenAdapter {
  RT_OBJECT(CanvasScreenAdapter)
  ScreenAdapter::ScreenAdapterType ScreenAdapterType = ScreenAdapter::ScreenAdapterType::Adapter16x9;

 protected:
  void OnAwake() override;
  void CheckScale(float width, float height) override;

 private:
  rt::Ref<rt::CanvasScaler> _canvasScaler;
  // Heights over widths: that above which the width is matched, and the last one handled.
  float _scale = 0, _currentScale = 0;
};

}  // namespace Kestrum::Modules::ScreenAdapter
