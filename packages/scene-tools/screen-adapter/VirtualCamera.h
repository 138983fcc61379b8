#pragma once
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::ScreenAdapter {

struct LensSettings {
  RT_RECORD(LensSettings)
  float FieldOfView = 60;      // vertical, in degrees
  float OrthographicSize = 5;  // half the height
  float Aspect = 0;            // 0: that of the screen
  bool Orthographic = false;
};

// A point of view of a camera rig. It draws nothing: the rig gives its lens to the camera that does.
class VirtualCamera : public rt::Behaviour {
  RT_OBJECT(VirtualCamera)
  LensSettings lens;
};

}  // namespace Kestrum::Nimbo::ScreenAdapter
