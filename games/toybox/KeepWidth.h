#pragma once
#include "engine/render/Camera.h"
#include "engine/scene/Behaviour.h"

namespace Toybox {

// On a screen that is narrower than the one a scene was made for, the camera of its object shows more above and below
// in place of less to the sides.
class KeepWidth : public rt::Behaviour {
  RT_OBJECT(KeepWidth)
  float aspect = 16.0f / 9;  // that the scene was made for

 protected:
  void OnCreated() override;
  void OnFrame() override;

 private:
  rt::Ref<rt::Camera> _camera;
  float _fieldOfView = 0;  // as it was made
};

}  // namespace Toybox
