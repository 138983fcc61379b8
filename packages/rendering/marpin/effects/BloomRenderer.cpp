#include "rendering/marpin/effects/BloomRenderer.h"

RT_CLASS(Marpin::Rendering::IRSFeature, RT_BASES(Corvane::Rendering::IRSBaseFeature));
RT_CLASS(BloomRenderer, RT_BASES(Corvane::Rendering::IRSBaseRenderer), RT_FIELD(m_Bloom), RT_FIELD(m_OverrideRenderer),
         RT_FIELD(m_PassEvent), RT_FIELD(m_PassOffset));

rt::Bounds BloomRenderer::GetClipBounds(const rt::Matrix4x4& clipMatrix) {
  rt::Bounds bounds = IRSBaseRenderer::GetClipBounds(clipMatrix);
  const float margin = m_Bloom ? m_Bloom->GetRadius() * 0.1f : 0;
  bounds.extents = bounds.extents + rt::Vector3{margin, margin, margin};
  return bounds;
}

bool BloomRenderer::OnPostProcessing(Ruvik::IRuvikGraphics& graphics, const rt::TargetId& source,
                                     const rt::TargetId& destination, const rt::RenderTextureDescriptor& descriptor) {
  if (!m_Bloom || !m_Bloom->Initialize(graphics)) return false;
  m_Bloom->Execute(graphics, source, destination, descriptor);
  return true;
}

void BloomRenderer::OnCombined(Corvane::Rendering::EngineGraphics& graphics,
                               const rt::RenderTextureDescriptor& descriptor) {
  if (!m_OverrideRenderer) return;
  graphics.SetViewport(Corvane::RenderTextureDescriptorExtension::GetViewport(descriptor));
  graphics.DrawRenderer(m_OverrideRenderer, m_OverrideRenderer->GetSharedMaterial(), 0, 0);
}
