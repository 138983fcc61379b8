#pragma once
#include "engine/render/Camera.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Property.h"

namespace App::Main::FullScreenUtils {
// Records a draw of the material's pass over the whole target.
void Draw(rt::CommandBuffer& commandBuffer, const rt::Ref<rt::Material>& material, int passIndex);
}  // namespace App::Main::FullScreenUtils

namespace Kestrum {

// Gives shaders a perspective of their own, from a point in front of the camera on its object: "_CustomUIMatrixP", and
// "_CustomUIMatrixVP" with the view.
class CustomUIProjection : public rt::Behaviour {
  RT_OBJECT(CustomUIProjection)
  AUTHORED_PROPERTY(float, MoveForwards, 92)
  AUTHORED_SETTING(float, FieldOfView, 60, 1, 179)
  AUTHORED_PROPERTY(bool, RenderToTexture, false)

 protected:
  void OnCreated() override { m_Cam = GetComponent<rt::Camera>(); }
  void OnLateFrame() override;  // the camera has been moved by then

 private:
  rt::Ref<rt::Camera> m_Cam;
};

}  // namespace Kestrum

namespace Kestrum::Nimbo {

// Whenever it is enabled, installs the render pipeline that suits the device.
class PipelineSetter : public rt::Component {
  RT_OBJECT(PipelineSetter)
  rt::Ref<rt::RenderPipelineAsset> poor, average, good;

 protected:
  void OnEnabled() override;
};

}  // namespace Kestrum::Nimbo
