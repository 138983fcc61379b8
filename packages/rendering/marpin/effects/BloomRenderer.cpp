#include "rendering/corvane/image-processing/effects/Bloom.h"
#include "rendering/corvane/rendering/layered/IRSBaseFeature.h"

namespace Marpin::Rendering {

// In the pipeline asset's list, it has the layered renderers drawn.
class IRSFeature : public ::Corvane::Rendering::IRSBaseFeature {
  RT_OBJECT(IRSFeature)
};
RT_CLASS(IRSFeature, RT_BASES(Corvane::Rendering::IRSBaseFeature));

}  // namespace Marpin::Rendering

using Corvane::Rendering::CorvanePassEvent;

// Beside a renderer: lets that object alone glow. It needs a bloom asset and a combiner shader. Decals on the object
// are hidden, since it is drawn after them.
class BloomRenderer : public Corvane::Rendering::IRSBaseRenderer {
  RT_OBJECT(BloomRenderer)
  CorvanePassEvent GetPassEvent() const override { return m_PassEvent; }
  void SetPassEvent(CorvanePassEvent event) override { m_PassEvent = event; }
  int GetPassOffset() const override { return m_PassOffset; }
  void SetPassOffset(int offset) override { m_PassOffset = offset; }
  bool IsValid() override { return m_Bloom && IRSBaseRenderer::IsValid(); }

  // It leaves room for the glow around the object.
  rt::Bounds GetClipBounds(const rt::Matrix4x4& clipMatrix) override {
    rt::Bounds bounds = IRSBaseRenderer::GetClipBounds(clipMatrix);
    const float margin = m_Bloom ? m_Bloom->GetRadius() * 0.1f : 0;
    bounds.extents = bounds.extents + rt::Vector3{margin, margin, margin};
    return bounds;
  }

  bool OnPostProcessing(Ruvik::IRuvikGraphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
                        const rt::RenderTextureDescriptor& descriptor) override {
    if (!m_Bloom || !m_Bloom->Initialize(graphics)) return false;
    m_Bloom->Execute(graphics, source, destination, descriptor);
    return true;
  }

  void OnCombined(Corvane::Rendering::EngineGraphics& graphics,
                  const rt::RenderTextureDescriptor& descriptor) override {
    const rt::Ref<rt::Renderer>& own = GetRenderer();
    // What is transparent is drawn later anyway.
    if (!m_OverrideRenderer && own->GetSharedMaterial()->GetRenderQueue() > rt::RenderQueue::LastOpaque) return;
    graphics.SetViewport(Corvane::RenderTextureDescriptorExtension::GetViewport(descriptor));
    graphics.DrawRenderer(m_OverrideRenderer ? m_OverrideRenderer : own);
  }

 private:
  rt::Ref<Corvane::Rendering::Bloom> m_Bloom;
  rt::Ref<rt::Renderer> m_OverrideRenderer;  // it is drawn over the glow, in place of the object itself
  CorvanePassEvent m_PassEvent = CorvanePassEvent::AfterRenderingSkybox;
  int m_PassOffset = -2;  // a FrameBlur comes after it
};
RT_CLASS(BloomRenderer, RT_BASES(Corvane::Rendering::IRSBaseRenderer), RT_FIELD(m_Bloom), RT_FIELD(m_OverrideRenderer),
         RT_FIELD(m_PassEvent), RT_FIELD(m_PassOffset));
