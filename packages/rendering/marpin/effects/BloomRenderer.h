#pragma once
#include "rendering/corvane/image-processing/effects/Bloom.h"
#include "rendering/corvane/rendering/layered/IRSBaseFeature.h"

namespace Marpin::Rendering {

// In the pipeline asset's list, it has the layered renderers drawn.
class IRSFeature : public ::Corvane::Rendering::IRSBaseFeature {
  RT_OBJECT(IRSFeature)
};

}  // namespace Marpin::Rendering

// Beside a renderer: lets that object alone glow. It needs a bloom asset and a combiner shader.
class BloomRenderer : public Corvane::Rendering::IRSBaseRenderer {
  RT_OBJECT(BloomRenderer)
  Corvane::Rendering::CorvanePassEvent GetPassEvent() const override { return m_PassEvent; }
  void SetPassEvent(Corvane::Rendering::CorvanePassEvent event) override { m_PassEvent = event; }
  int GetPassOffset() const override { return m_PassOffset; }
  void SetPassOffset(int offset) override { m_PassOffset = offset; }
  bool IsValid() override { return m_Bloom && IRSBaseRenderer::IsValid(); }
  // It leaves room for the glow around the object.
  rt::Bounds GetClipBounds(const rt::Matrix4x4& clipMatrix) override;
  bool OnPostProcessing(Ruvik::IRuvikGraphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
                        const rt::RenderTextureDescriptor& descriptor) override;
  void OnCombined(Corvane::Rendering::EngineGraphics& graphics, const rt::RenderTextureDescriptor& descriptor) override;

 private:
  rt::Ref<Corvane::Rendering::Bloom> m_Bloom;
  rt::Ref<rt::Renderer> m_OverrideRenderer;  // it is drawn over the glow
  Corvane::Rendering::CorvanePassEvent m_PassEvent = Corvane::Rendering::CorvanePassEvent::BeforeRenderingOpaques;
  int m_PassOffset = -1;
};
