#include "rendering/marpin/pipeline/MarpinUniversalRenderer.h"

#include "engine/core/Describe.h"
#include "rendering/marpin/pipeline/MarpinRenderCamera.h"
#include "rendering/marpin/pipeline/MarpinRenderPipeline.h"

RT_CLASS(Marpin::Rendering::MarpinUniversalRenderer, RT_BASES(Corvane::Rendering::CorvaneBaseRenderer));

namespace Marpin::Rendering {

namespace Base = ::Corvane::Rendering;

MarpinUniversalRenderer::MarpinUniversalRenderer() {
  using Types = MarpinRenderPipeline::ShaderTypes;
  const rt::PassTags defaultShaderTypes{Types::Default, Types::Additional0, Types::Additional1, Types::Additional2};
  m_MotionPass = Base::NewPass<Base::CorvaneMotionPass>("Motion Vectors", "_CameraMotionTexture");
  m_DepthOnlyPass = Base::NewPass<Base::CorvanePreRenderingPass>("Depth Only");
  m_OpaquePass = Base::NewPass<Base::CorvaneDrawObjectPass>("Draw Opaque", true);
  m_OpaquePass->SetShaderTypes(defaultShaderTypes);
  m_TransparentPass = Base::NewPass<Base::CorvaneDrawObjectPass>("Draw Transparent", false);
  m_TransparentPass->SetShaderTypes(defaultShaderTypes);
  m_CopyDepthPass =
      Base::NewPass<Base::CorvaneCopyDepthPass>("Copy Depth", Base::CorvanePassEvent::AfterRenderingOpaques);
}

void MarpinUniversalRenderer::OnInitializePasses(Base::CorvaneRenderContext& context) {
  const rt::Ref<MarpinRenderCamera> camera = MarpinRenderCamera::Of(*context.GetCurrentCamera());
  m_OpaquePass->SetOverrideShader(camera->GetOverrideShader());
  AddPass(m_MotionPass);
  AddPass(m_DepthOnlyPass);
  AddPass(m_CopyDepthPass);
  AddCopyColorPasses(camera->GetColorEvents());
  AddPass(m_OpaquePass);
  AddPass(m_TransparentPass);
}

void MarpinUniversalRenderer::AddCopyColorPasses(std::span<const Base::PassEventDescriptor> events) {
  for (size_t i = 0; i < events.size(); ++i) {
    if (i == m_CopyColorPasses.size())
      m_CopyColorPasses.push_back(Base::NewPass<Base::CorvaneCopyColorPass>("Copy Color", events[i].GetEvent()));
    m_CopyColorPasses[i]->SetRenderEvent(events[i].GetEvent());
    AddPass(m_CopyColorPasses[i]);
  }
}

}  // namespace Marpin::Rendering
