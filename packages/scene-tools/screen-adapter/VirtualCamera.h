#pragma once
#include <optional>

#include "engine/render/Camera.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::ScreenAdapter {

// What it does not say is the camera's own.
struct LensSettings {
  RT_RECORD(LensSettings)
  std::optional<float> FieldOfView;       // vertical, in degrees
  std::optional<float> OrthographicSize;  // half the height
  float Aspect = 0;                       // 0: that of the screen
  std::optional<bool> Orthographic;
};

// A lens that draws nothing itself. While it is enabled, the camera on its object, or else the main camera, is given
// its settings late in each frame.
class VirtualCamera : public rt::Behaviour {
  RT_OBJECT(VirtualCamera)
  LensSettings lens;

  rt::Ref<rt::Camera> FindCamera() const;

 protected:
  void OnLateFrame() override;
};

}  // namespace Kestrum::Nimbo::ScreenAdapter
