#include "scene-tools/scene-helpers/Drawing.h"

#include "engine/core/Describe.h"
#include "engine/scene/Transform.h"
#include "engine/scene/content/Authored.h"
#include "rendering/corvane/rendering/graphics/CommandBufferExtension.h"
#include "services/zqv/sys/Sys.h"

void App::Main::FullScreenUtils::Draw(rt::CommandBuffer& commandBuffer, const rt::Ref<rt::Material>& material,
                                      int passIndex) {
  Corvane::CommandBufferExtension::DrawFullScreen(commandBuffer, material, passIndex, false, false);
}

namespace Kestrum {

void CustomUIProjection::OnLateFrame() {
  static const rt::PropertyId viewProjectionId("_CustomUIMatrixVP"), projectionId("_CustomUIMatrixP");
  const rt::Transform& place = *m_Cam->GetTransform();
  const rt::Vector3 eye = place.GetPosition() + place.GetForward() * m_MoveForwards;
  rt::Matrix4x4 view = rt::Matrix4x4::TRS(eye, place.GetRotation(), rt::Vector3::One()).Inverse();
  view.SetRow(2, view.GetRow(2) * -1);
  const rt::Matrix4x4 projection =
      rt::Camera::ToDeviceProjection(rt::Matrix4x4::Perspective(m_FieldOfView, m_Cam->GetAspect(),
                                                                m_Cam->GetNearClipPlane(), m_Cam->GetFarClipPlane()),
                                     m_RenderToTexture);
  rt::ShaderGlobals::GetValues().Set(viewProjectionId.value, projection * view);
  rt::ShaderGlobals::GetValues().Set(projectionId.value, projection);
}

void Nimbo::PipelineSetter::OnEnabled() {
  using enum ::ZQV::Sys::PerfLevel;
  const ::ZQV::Sys::PerfLevel level = ::ZQV::Sys::GetPerf()->GetOverall();
  rt::RenderLoop::SetDefaultPipeline(level == Good ? good : level == Average ? average : poor);
}

RT_CLASS(CustomUIProjection, RT_BASES(rt::Behaviour), RT_FIELD(m_MoveForwards).Hidden().With(rt::Serialized),
         RT_FIELD(m_FieldOfView).Hidden().With(rt::Serialized),
         RT_FIELD(m_RenderToTexture).Hidden().With(rt::Serialized));
RT_CLASS(Nimbo::PipelineSetter, RT_BASES(rt::Component), RT_FIELD(poor), RT_FIELD(average), RT_FIELD(good));

}  // namespace Kestrum
