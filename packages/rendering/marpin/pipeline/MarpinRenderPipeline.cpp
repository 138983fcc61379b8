#include "rendering/marpin/pipeline/MarpinRenderPipeline.h"

#include "engine/core/Describe.h"
#include "rendering/marpin/pipeline/MarpinRenderCamera.h"
#include "rendering/marpin/pipeline/MarpinRenderPipelineGlobalSettings.h"
#include "rendering/marpin/pipeline/MarpinUniversalRenderer.h"

namespace Marpin::Rendering {

RT_CLASS(MarpinRenderPipelineAsset, RT_BASES(Corvane::Rendering::CorvaneBaseRenderPipelineAsset));
RT_CLASS(MarpinRenderPipeline, RT_BASES(Corvane::Rendering::CorvaneBaseRenderPipeline));
RT_CLASS(MarpinRenderLight, RT_BASES(Corvane::Rendering::CorvaneLightComponet));
RT_CLASS(MarpinRenderContext, RT_BASES(Corvane::Rendering::CorvaneRenderContext));

rt::Ref<rt::RenderPipeline> MarpinRenderPipelineAsset::CreatePipeline() { return rt::New<MarpinRenderPipeline>(this); }

rt::Ref<::Corvane::Rendering::CorvaneRenderContext> MarpinRenderPipeline::CreateContext() {
  return rt::New<MarpinRenderContext>();
}
rt::Ref<::Corvane::Rendering::CorvaneBaseRenderer> MarpinRenderPipeline::CreateRenderer() {
  return rt::New<MarpinUniversalRenderer>();
}

void MarpinRenderContext::OnSetup() {
  const auto settings = rt::Cast<MarpinRenderPipelineGlobalSettings>(
      rt::RenderLoop::GetGlobalSettings(MarpinRenderPipeline::StaticType()));
  if (settings) SetAsset("LightTilesCore", settings->GetLightTilesCullingShader());
  SetGlobalSettings(settings);
}

bool MarpinRenderContext::OnSetupRenderLoop(const rt::Ref<rt::Camera>& camera,
                                            std::vector<rt::Ref<rt::Camera>>& cameras) {
  const rt::Ref<MarpinRenderCamera> component = MarpinRenderCamera::Of(*camera);
  component->GetCameraStack(cameras);
  return component->GetRenderType() == RenderType::Base;
}

void MarpinRenderContext::OnSetupRender() {
  for (const rt::Ref<rt::Light>& light : GetLights()) {
    if (light) light->GetSceneObject()->GetOrAddComponent<MarpinRenderLight>();
  }
}

bool MarpinRenderContext::ConfigureCullingParameters(const rt::Ref<rt::Camera>& camera,
                                                     rt::CullingParameters& parameters) {
  if (!CorvaneRenderContext::ConfigureCullingParameters(camera, parameters)) return false;
  parameters.shadowDistance =
      std::min({camera->GetFarClipPlane(),
                rt::Cast<MarpinRenderPipelineGlobalSettings>(GetGlobalSettings())->GetShadowClipPlane(),
                MarpinRenderCamera::Of(*camera)->GetShadowClipPlane()});
  parameters.maximumVisibleLights = GetMaxLightsCount();
  if (parameters.shadowDistance == 0) parameters.options &= ~rt::CullingParameters::kShadowCasters;
  return true;
}

}  // namespace Marpin::Rendering
