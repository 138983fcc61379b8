#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderer.h"

namespace Corvane::Rendering {

// Content that makes a pipeline and lists its features.
class CorvaneBaseRenderPipelineAsset : public rt::RenderPipelineAsset {
  RT_OBJECT(CorvaneBaseRenderPipelineAsset)
  // A change of the list counts from the next frame on.
  std::vector<rt::Ref<CorvaneRenderFeature>>& GetFeatures() { return m_Features; }
  virtual std::string GetShaderPath() const { return {}; }

 private:
  std::vector<rt::Ref<CorvaneRenderFeature>> m_Features;
};

// The frame loop: takes the context through its stages, and has the renderer draw each camera of each stack. Its
// making and its disposal are announced as RENDER_PIPELINE_CHANGE.
class CorvaneBaseRenderPipeline : public rt::RenderPipeline {
  RT_OBJECT(CorvaneBaseRenderPipeline)
  const rt::Ref<CorvaneRenderContext>& GetRenderContext() const { return m_RenderContext; }
  const rt::Ref<CorvaneBaseRenderer>& GetRenderer() const { return m_Renderer; }
  // A call from inside a frame, as by a listener that renders a camera of its own, is refused with an error.
  void Render(rt::RenderContext& context, const std::vector<rt::Ref<rt::Camera>>& cameras) override;
  void Dispose() override;

 protected:
  // The derived class's constructor calls it, since the factories cannot be called earlier.
  void Initialize(const rt::Ref<CorvaneBaseRenderPipelineAsset>& asset);
  virtual rt::Ref<CorvaneRenderContext> CreateContext() = 0;
  virtual rt::Ref<CorvaneBaseRenderer> CreateRenderer() = 0;

 private:
  void ReplaceDisposed();
  void SetupFeatures();
  void ClearFeatures() { m_Renderer->ClearFeature(*m_RenderContext); }
  void RenderCameras(rt::RenderContext& engine, const std::vector<rt::Ref<rt::Camera>>& cameras);
  void RenderStack(rt::RenderContext& engine);

  rt::Ref<CorvaneRenderContext> m_RenderContext;
  rt::Ref<CorvaneBaseRenderPipelineAsset> m_Asset;
  rt::Ref<CorvaneBaseRenderer> m_Renderer;
  bool m_IsRendering = false;
};

}  // namespace Corvane::Rendering
