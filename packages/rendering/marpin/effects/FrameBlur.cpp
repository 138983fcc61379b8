#include "rendering/marpin/effects/FrameBlur.h"

#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/image-processing/effects/Blurs.h"
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderer.h"

namespace Marpin::Rendering {

RT_CLASS(FrameBlur, RT_BASES(rt::Behaviour, Corvane::Rendering::ICorvaneCustomPass), RT_FIELD(m_CoreShader),
         RT_FIELD(m_Iterations), RT_FIELD(m_BlurSize));

namespace Base = ::Corvane::Rendering;

void FrameBlur::OnEnabled() {
  if (!m_CoreShader) m_CoreShader = rt::Shader::Find("Marpin/Frame Blur");
  m_Pass = Base::NewPass<FrameBlurPass>("Frame Blur");
}

void FrameBlur::OnDisabled() {
  if (m_Pass) std::exchange(m_Pass, nullptr)->Dispose();
  m_Passes.clear();
}

const Base::RenderPasses& FrameBlur::GetRenderPasses() {
  m_Passes.clear();
  if (!m_Pass) return m_Passes;
  m_Pass->CoreShader = m_CoreShader;
  m_Pass->Iterations = m_Iterations;
  m_Pass->BlurSize = m_BlurSize;
  m_Passes.push_back(m_Pass);
  return m_Passes;
}

void FrameBlur::FrameBlurPass::Dispose() {
  ::Corvane::Core::Destroy(m_CoreMaterial);
  DropStill();
}

void FrameBlur::FrameBlurPass::DropStill() {
  rt::RenderTexture::ReleaseTemporary(std::exchange(BlurRenderTexture, nullptr));
}

bool FrameBlur::FrameBlurPass::OnInitialized(Base::CorvaneRenderContext& context) {
  SetColorTarget(context.GetColorTarget());
  return context.GetColorTarget() != Base::BuiltinRenderTexture::CameraTarget() &&
         ::Corvane::Core::Ensure(m_CoreMaterial, CoreShader, Base::kHideAndDontSave);
}

void FrameBlur::FrameBlurPass::OnExecute(Base::CorvaneRenderContext& context) {
  Base::EngineGraphics& graphics = context.GetGraphics();
  const rt::RenderTextureDescriptor size = context.GetColorDescriptor();
  if (BlurRenderTexture &&
      (BlurRenderTexture->GetWidth() != size.width || BlurRenderTexture->GetHeight() != size.height))
    DropStill();
  if (!BlurRenderTexture) {
    BlurRenderTexture = rt::RenderTexture::GetTemporary(size);
    Base::GaussianChain chain{size, Iterations, BlurSize};
    chain.first.filterMode = rt::FilterMode::Point;
    chain.Record(graphics, m_CoreMaterial, context.GetColorTarget(), BlurRenderTexture, size);
  }
  Base::EffectRecorder(graphics, m_CoreMaterial)
      .Draw(BlurRenderTexture, context.GetColorTarget(), size, Base::GaussianBlurImplement::Copy);
}

}  // namespace Marpin::Rendering
