#pragma once
#include "rendering/corvane/rendering/lighting/CorvaneLightComponet.h"
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderPipeline.h"

// The app's own render pipeline. A game whose launch options set "render_pipeline" brings its two assets:
//
//   _com/pipeline/defaultrenderpipeline.asset                 MarpinRenderPipelineAsset
//   _com/pipeline/defaultrenderpipelineglobalsettings.asset   MarpinRenderPipelineGlobalSettings
namespace Marpin::Rendering {

class MarpinRenderPipelineAsset : public ::Corvane::Rendering::CorvaneBaseRenderPipelineAsset {
  RT_OBJECT(MarpinRenderPipelineAsset)
  rt::Ref<rt::RenderPipeline> CreatePipeline() override;
};

class MarpinRenderPipeline : public ::Corvane::Rendering::CorvaneBaseRenderPipeline {
  RT_OBJECT(MarpinRenderPipeline)
  // The values of the tag "LightMode" that the passes of objects draw. No tag ends in 2.
  struct ShaderTypes {
    static inline const rt::PropertyId Default{rt::kDefaultLightMode}, Additional0{"Additional0"},
        Additional1{"Additional1"}, Additional2{"Additional3"};
  };

  explicit MarpinRenderPipeline(const rt::Ref<MarpinRenderPipelineAsset>& asset) { Initialize(asset); }

 protected:
  rt::Ref<::Corvane::Rendering::CorvaneRenderContext> CreateContext() override;
  rt::Ref<::Corvane::Rendering::CorvaneBaseRenderer> CreateRenderer() override;
};

// Every light that the pipeline has drawn carries one.
class MarpinRenderLight : public ::Corvane::Rendering::CorvaneLightComponet {
  RT_OBJECT(MarpinRenderLight)
};

}  // namespace Marpin::Rendering
