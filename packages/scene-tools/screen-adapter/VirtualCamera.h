#pragma once
#include "engine/render/Camera.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::ScreenAdapter {

struct LensSettings {
  RT_RECORD(LensSettings)
  float FieldOfView = 60;      // vertical, in degrees
  float OrthographicSize = 5;  // half the height
  float Aspect = 0;            // 0: that of the screen
  bool Orthographic = false;
};

// A lens that draws nothing itself. While it is enabled, the camera on its object, or else the main camera, is given
// its settings late in each frame.
class VirtualCamera : public rt::Behaviour {
  RT_OBJECT(VirtualCamera)
  LensSettings lens;

 protected:
  void OnLateFrame() override;
};

}  // namespace Kestrum::Nimbo::ScreenAdapter
