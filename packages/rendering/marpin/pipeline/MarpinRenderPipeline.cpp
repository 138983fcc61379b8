/*
 * Builds the pipeline from its parts: the asset creates the pipeline, which creates a context and
 * a renderer. The context stores the global settings, collects overlay cameras, equips lights and
 * limits culling. The renderer keeps its pass objects from camera to camera, and for the current
 * one it configures them and adds them in OnInitializePasses. Both read the global settings that
 * OnSetup has stored in the context.
 */
#include "rendering/marpin/pipeline/MarpinRenderPipeline.h"

#include "engine/core/Describe.h"
#include "rendering/corvane/image-processing/CorvanePostProcessingPass.h"
#include "rendering/corvane/rendering/lighting/CorvaneLightingPass.h"
#include "rendering/corvane/rendering/passes/CopyPasses.h"
#include "rendering/corvane/rendering/passes/DrawPasses.h"
#include "rendering/marpin/pipeline/MarpinRenderCamera.h"
#include "rendering/marpin/pipeline/MarpinRenderPipelineGlobalSettings.h"

namespace Marpin::Rendering {

namespace Base = ::Corvane::Rendering;

RT_CLASS(MarpinRenderPipelineAsset, RT_BASES(Base::CorvaneBaseRenderPipelineAsset));
RT_CLASS(MarpinRenderPipeline, RT_BASES(Base::CorvaneBaseRenderPipeline));
RT_CLASS(MarpinRenderLight, RT_BASES(Corvane::Rendering::CorvaneLightComponet));

// Looks the global settings up in every frame, builds the camera stacks, and gives cameras and lights their component.
class MarpinRenderContext : public Base::CorvaneRenderContext {
  RT_OBJECT(MarpinRenderContext)
 protected:
  void OnSetup() override {
    const auto settings = rt::Cast<MarpinRenderPipelineGlobalSettings>(
        rt::RenderLoop::GetGlobalSettings(MarpinRenderPipeline::StaticType()));
    if (settings) SetAsset("LightTilesCore", settings->GetLightTilesCullingShader());
    // ConfigureCullingParameters and the renderer's ConfigureLighting read the settings back from
    // the context, so they have to be stored before either runs.
    SetGlobalSettings(settings);
  }

  // The result tells whether the camera draws by itself. For an overlay it is false and the list
  // stays as it was, because GetCameraStack appends only for a base camera.
  bool OnSetupRenderLoop(const rt::Ref<rt::Camera>& camera, std::vector<rt::Ref<rt::Camera>>& cameras) override {
    const rt::Ref<MarpinRenderCamera> component = MarpinRenderCamera::Of(*camera);
    component->GetCameraStack(cameras);
    return component->GetRenderType() == RenderType::Base;
  }

  void OnSetupRender() override {
    for (const rt::Ref<rt::Light>& light : GetLights()) {
      // A light that already has the component keeps it, so repeating this for the same light adds
      // nothing.
      if (light) light->GetSceneObject()->GetOrAddComponent<MarpinRenderLight>();
    }
  }

  bool ConfigureCullingParameters(const rt::Ref<rt::Camera>& camera, rt::CullingParameters& parameters) override {
    if (!CorvaneRenderContext::ConfigureCullingParameters(camera, parameters)) return false;
    // The nearest of three limits wins. A far plane of 5000, global settings at 1000 and a camera
    // left at its default, the largest float, give 1000.
    parameters.shadowDistance =
        std::min({camera->GetFarClipPlane(),
                  rt::Cast<MarpinRenderPipelineGlobalSettings>(GetGlobalSettings())->GetShadowClipPlane(),
                  MarpinRenderCamera::Of(*camera)->GetShadowClipPlane()});
    parameters.maximumVisibleLights = GetMaxLightsCount();
    // A limit of 0 in the settings or on the camera thus switches shadows off, and the casters
    // need not be culled at all.
    if (parameters.shadowDistance == 0) parameters.options &= ~rt::CullingParameters::kShadowCasters;
    return true;
  }
};
RT_CLASS(MarpinRenderContext, RT_BASES(Base::CorvaneRenderContext));

// Offers every camera the pipeline's fixed passes. Each of them decides by itself whether it runs.
class MarpinUniversalRenderer : public Base::CorvaneBaseRenderer {
  RT_OBJECT(MarpinUniversalRenderer)
  MarpinUniversalRenderer() {
    using Types = MarpinRenderPipeline::ShaderTypes;
    const rt::PassTags defaultShaderTypes{Types::Default, Types::Additional0, Types::Additional1, Types::Additional2};
    // The passes are made once and serve each camera in turn. Whatever depends on a camera or on
    // settings therefore has to be set again in OnInitializePasses.
    m_LightingPass = Base::NewPass<Base::CorvaneLightingPass>("Lighting");
    m_MotionPass = Base::NewPass<Base::CorvaneMotionPass>("Motion Vectors", "_CameraMotionTexture");
    m_DepthOnlyPass = Base::NewPass<Base::CorvanePreRenderingPass>("Depth Only");
    m_OpaquePass = Base::NewPass<Base::CorvaneDrawObjectPass>("Draw Opaque", true);
    // Both object passes draw the same four light modes and differ in the flag for opaque or
    // transparent objects.
    m_OpaquePass->SetShaderTypes(defaultShaderTypes);
    m_TransparentPass = Base::NewPass<Base::CorvaneDrawObjectPass>("Draw Transparent", false);
    m_TransparentPass->SetShaderTypes(defaultShaderTypes);
    m_PostProcessingPass = Base::NewPass<Base::CorvanePostProcessingPass>("Post Processing");
    m_CopyDepthPass =
        Base::NewPass<Base::CorvaneCopyDepthPass>("Copy Depth", Base::CorvanePassEvent::AfterRenderingOpaques);
  }

 protected:
  void OnInitializePasses(Base::CorvaneRenderContext& context) override {
    const rt::Ref<MarpinRenderCamera> camera = MarpinRenderCamera::Of(*context.GetCurrentCamera());
    // The shader is set even when the camera has none, as otherwise the one of the camera before
    // would remain in the shared pass.
    m_OpaquePass->SetOverrideShader(camera->GetOverrideShader());
    ConfigureLighting(context);
    AddPass(m_LightingPass);
    AddPass(m_MotionPass);
    AddPass(m_DepthOnlyPass);
    // The order of these calls is not the order of drawing, which follows from the event of each
    // pass. This one is added before the opaque pass, yet its event is AfterRenderingOpaques.
    AddPass(m_CopyDepthPass);
    AddCopyColorPasses(camera->GetColorEvents());
    AddPass(m_OpaquePass);
    AddPass(m_TransparentPass);
    AddPass(m_PostProcessingPass);
    // This pass belongs to the camera's component and not to the renderer, so each camera brings
    // its own.
    if (camera->GetAmbientType() == ::Corvane::AMBIENT_TYPES::SCREEN_SPACE) AddPass(camera->GetSSAO());
  }

 private:
  void ConfigureLighting(const Base::CorvaneRenderContext& context) {
    const auto settings = rt::Cast<MarpinRenderPipelineGlobalSettings>(context.GetGlobalSettings());
    m_LightingPass->ConfigureCookie(settings->GetLightCookiesResolution());
    m_LightingPass->ConfigureShadows(settings->GetShadowmapResolution(),
                                     settings->GetSoftShadow() ? Base::ShadowType::Soft : Base::ShadowType::Hard);
    // While tiled culling is asked for, the resolution is refreshed on each call. After a change
    // to another mode, the last one stored goes on being used.
    if (settings->GetLightCulling() == Base::LightCullingType::PerTile)
      m_LightTiles = settings->GetLightsTilesResolution();
    if (m_LightTiles) m_LightingPass->UseTilesCulling(*m_LightTiles);
  }

  // Adds one copy for each event and takes the passes from a pool. If one camera has two events
  // and the next has one, the pool keeps two passes but only the first is added for the second
  // camera.
  void AddCopyColorPasses(std::span<const Base::PassEventDescriptor> events) {
    for (size_t i = 0; i < events.size(); ++i) {
      // The index can reach the pool's size but not pass it, so one new pass is enough for each
      // step.
      if (i == m_CopyColorPasses.size())
        m_CopyColorPasses.push_back(Base::NewPass<Base::CorvaneCopyColorPass>("Copy Color", events[i].GetEvent()));
      // A pooled pass may still carry the event of another camera, so it is set each time.
      m_CopyColorPasses[i]->SetRenderEvent(events[i].GetEvent());
      AddPass(m_CopyColorPasses[i]);
    }
  }

  rt::Ref<Base::CorvaneLightingPass> m_LightingPass;
  // Once settings have asked for tiled culling it stays, whatever later ones say.
  std::optional<Base::LightTilesResolution> m_LightTiles;
  rt::Ref<Base::CorvaneMotionPass> m_MotionPass;
  rt::Ref<Base::CorvanePreRenderingPass> m_DepthOnlyPass;
  rt::Ref<Base::CorvaneDrawObjectPass> m_OpaquePass;
  rt::Ref<Base::CorvaneCopyDepthPass> m_CopyDepthPass;
  rt::Ref<Base::CorvaneDrawObjectPass> m_TransparentPass;
  rt::Ref<Base::CorvanePostProcessingPass> m_PostProcessingPass;
  std::vector<rt::Ref<Base::CorvaneCopyColorPass>> m_CopyColorPasses;  // it only grows
};
RT_CLASS(MarpinUniversalRenderer, RT_BASES(Base::CorvaneBaseRenderer));

rt::Ref<rt::RenderPipeline> MarpinRenderPipelineAsset::CreatePipeline() { return rt::New<MarpinRenderPipeline>(this); }
rt::Ref<Base::CorvaneRenderContext> MarpinRenderPipeline::CreateContext() { return rt::New<MarpinRenderContext>(); }
// Each call makes a renderer with passes, a copy pool and a remembered tile resolution of its own.
rt::Ref<Base::CorvaneBaseRenderer> MarpinRenderPipeline::CreateRenderer() { return rt::New<MarpinUniversalRenderer>(); }

}  // namespace Marpin::Rendering
