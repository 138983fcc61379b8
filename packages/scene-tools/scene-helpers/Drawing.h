#pragma once
#include <algorithm>

#include "engine/render/Camera.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/Behaviour.h"

namespace App::Main::FullScreenUtils {
// Records a draw of the material's pass over the whole target.
void Draw(rt::CommandBuffer& commandBuffer, const rt::Ref<rt::Material>& material, int passIndex);
}  // namespace App::Main::FullScreenUtils

namespace Kestrum {

// Gives shaders a perspective of their own, from a point in front of the camera on its object: "_CustomUIMatrixP", and
// "_CustomUIMatrixVP" with the view.
class CustomUIProjection : public rt::Behaviour {
  RT_OBJECT(CustomUIProjection)
  float GetMoveForwards() const { return m_MoveForwards; }
  void SetMoveForwards(float value) { m_MoveForwards = value; }
  float GetFieldOfView() const { return m_FieldOfView; }
  void SetFieldOfView(float degrees) { m_FieldOfView = std::clamp(degrees, 1.0f, 179.0f); }
  bool GetRenderToTexture() const { return m_RenderToTexture; }
  void SetRenderToTexture(bool value) { m_RenderToTexture = value; }

 protected:
  void OnCreated() override { m_Cam = GetComponent<rt::Camera>(); }
  void OnFrame() override;

 private:
  float m_MoveForwards = 92;
  float m_FieldOfView = 60;
  bool m_RenderToTexture = false;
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
