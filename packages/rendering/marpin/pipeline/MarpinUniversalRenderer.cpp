#include "rendering/marpin/pipeline/MarpinUniversalRenderer.h"

#include "engine/core/Describe.h"
#include "rendering/marpin/pipeline/MarpinRenderCamera.h"
#include "rendering/marpin/pipeline/MarpinRenderPipeline.h"
#include "rendering/marpin/pipeline/MarpinRenderPipelineGlobalSettings.h"

namespace Marpin::Rendering {

RT_CLASS(MarpinUniversalRenderer, RT_BASES(Corvane::Rendering::CorvaneBaseRenderer));

namespace Base = ::Corvane::Rendering;

MarpinUniversalRenderer::MarpinUniversalRenderer() {
  using Types = MarpinRenderPipeline::ShaderTypes;
  const rt::PassTags defaultShaderTypes{Types::Default, Types::Additional0, Types::Additional1, Types::Additional2};
  m_LightingPass = Base::NewPass<Base::CorvaneLightingPass>("Lighting");
  m_MotionPass = Base::NewPass<Base::CorvaneMotionPass>("Motion Vectors", "_CameraMotionTexture");
  m_DepthOnlyPass = Base::NewPass<Base::CorvanePreRenderingPass>("Depth Only");
  m_OpaquePass = Base::NewPass<Base::CorvaneDrawObjectPass>("Draw Opaque", true);
  m_OpaquePass->SetShaderTypes(defaultShaderTypes);
  m_TransparentPass = Base::NewPass<Base::CorvaneDrawObjectPass>("Draw Transparent", false);
  m_TransparentPass->SetShaderTypes(defaultShaderTypes);
  m_PostProcessingPass = Base::NewPass<Base::CorvanePostProcessingPass>("Post Processing");
  m_CopyDepthPass =
      Base::NewPass<Base::CorvaneCopyDepthPass>("Copy Depth", Base::CorvanePassEvent::AfterRenderingOpaques);
}

void MarpinUniversalRenderer::OnInitializePasses(Base::CorvaneRenderContext& context) {
  const rt::Ref<MarpinRenderCamera> camera = MarpinRenderCamera::Of(*context.GetCurrentCamera());
  m_OpaquePass->SetOverrideShader(camera->GetOverrideShader());
  ConfigureLighting(context);
  AddPass(m_LightingPass);
  AddPass(m_MotionPass);
  AddPass(m_DepthOnlyPass);
  AddPass(m_CopyDepthPass);
  AddCopyColorPasses(camera->GetColorEvents());
  AddPass(m_OpaquePass);
  AddPass(m_TransparentPass);
  AddPass(m_PostProcessingPass);
  if (camera->GetAmbientType() == ::Corvane::AMBIENT_TYPES::SCREEN_SPACE) AddPass(camera->GetSSAO());
}

void MarpinUniversalRenderer::ConfigureLighting(const Base::CorvaneRenderContext& context) {
  const auto settings = rt::Cast<MarpinRenderPipelineGlobalSettings>(context.GetGlobalSettings());
  m_LightingPass->ConfigureCookie(settings->GetLightCookiesResolution());
  m_LightingPass->ConfigureShadows(settings->GetShadowmapResolution(),
                                   settings->GetSoftShadow() ? Base::ShadowType::Soft : Base::ShadowType::Hard);
  if (settings->GetLightCulling() == Base::LightCullingType::PerTile)
    m_LightTiles = settings->GetLightsTilesResolution();
  if (m_LightTiles) m_LightingPass->UseTilesCulling(*m_LightTiles);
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
