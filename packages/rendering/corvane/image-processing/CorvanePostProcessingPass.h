#pragma once
#include "rendering/corvane/image-processing/IImageProcessing.h"
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderPass.h"

namespace Corvane::Rendering {

// Draws the lens flares, then runs the camera's effects back and forth between its colour target and one temporary. A
// camera that draws straight to the screen gets neither, and an effect that throws is left out.
class CorvanePostProcessingPass : public CorvaneBaseRenderPass {
  RT_OBJECT(CorvanePostProcessingPass)
  CorvanePostProcessingPass() : CorvaneBaseRenderPass(CorvanePassEvent::BeforeRenderingPostProcessing) {}

 protected:
  struct Processing {
    rt::Ref<rt::EngineObject> owner;  // the asset or component that `effect` points to
    ::Ruvik::IImageProcessing* effect;
  };

  bool OnInitialized(CorvaneRenderContext& context) override;
  void OnExecute(CorvaneRenderContext& context) override;
  void OnClearnup(CorvaneRenderContext& context) override { m_Processings.clear(); }
  // Puts the effect in its place by priority, unless that place is taken.
  void RegisterProcessing(Processing processing);

 private:
  void CollectProcessings(CorvaneRenderContext& context);

  rt::Ref<rt::Material> m_CopyMaterial;
  std::vector<Processing> m_Processings;
  bool m_DrawLensFlare = false;
};

}  // namespace Corvane::Rendering
