#pragma once
#include "rendering/corvane/image-processing/CorvanePostProcessingPass.h"
#include "rendering/corvane/rendering/lighting/CorvaneLightingPass.h"
#include "rendering/corvane/rendering/passes/CopyPasses.h"
#include "rendering/corvane/rendering/passes/DrawPasses.h"
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderer.h"

namespace Marpin::Rendering {

// Offers every camera the pipeline's fixed passes. Each of them decides by itself whether it runs.
class MarpinUniversalRenderer : public ::Corvane::Rendering::CorvaneBaseRenderer {
  RT_OBJECT(MarpinUniversalRenderer)
  MarpinUniversalRenderer();

 protected:
  void OnInitializePasses(::Corvane::Rendering::CorvaneRenderContext& context) override;

 private:
  void ConfigureLighting(const ::Corvane::Rendering::CorvaneRenderContext& context);
  void AddCopyColorPasses(std::span<const ::Corvane::Rendering::PassEventDescriptor> events);

  rt::Ref<::Corvane::Rendering::CorvaneLightingPass> m_LightingPass;
  // Once settings have asked for tiled culling it stays, whatever later ones say.
  std::optional<::Corvane::Rendering::LightTilesResolution> m_LightTiles;
  rt::Ref<::Corvane::Rendering::CorvaneMotionPass> m_MotionPass;
  rt::Ref<::Corvane::Rendering::CorvanePreRenderingPass> m_DepthOnlyPass;
  rt::Ref<::Corvane::Rendering::CorvaneDrawObjectPass> m_OpaquePass;
  rt::Ref<::Corvane::Rendering::CorvaneCopyDepthPass> m_CopyDepthPass;
  rt::Ref<::Corvane::Rendering::CorvaneDrawObjectPass> m_TransparentPass;
  rt::Ref<::Corvane::Rendering::CorvanePostProcessingPass> m_PostProcessingPass;
  std::vector<rt::Ref<::Corvane::Rendering::CorvaneCopyColorPass>> m_CopyColorPasses;  // it only grows
};

}  // namespace Marpin::Rendering
