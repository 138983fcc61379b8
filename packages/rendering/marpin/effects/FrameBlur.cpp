#include "rendering/marpin/effects/FrameBlur.h"

#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/image-processing/effects/Blurs.h"
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderer.h"

namespace Marpin::Rendering {

RT_CLASS(FrameBlur, RT_BASES(rt::Behaviour, Corvane::Rendering::ICorvaneCustomPass), RT_FIELD(m_CoreShader),
         RT_FIELD(m_Iterations), RT_FIELD(m_BlurSize));

namespace Base = ::Corvane::Rendering;

class FrameBlur::FrameBlurPass : public Base::CorvaneBaseRenderPass {
  RT_LOCAL_OBJECT(FrameBlurPass, Base::CorvaneBaseRenderPass)
  FrameBlurPass() : CorvaneBaseRenderPass(Base::CorvanePassEvent::AfterRenderingSkybox + -1) {}
  void Dispose() {
    ::Corvane::Core::Destroy(m_CoreMaterial);
    DropStill();
  }

  rt::Ref<rt::RenderTexture> BlurRenderTexture;
  rt::Ref<rt::Shader> CoreShader;
  int Iterations = 0;
  float BlurSize = 0;

 private:
  bool OnInitialized(Base::CorvaneRenderContext& context) override {
    SetColorTarget(context.GetColorTarget());
    return context.GetColorTarget() != Base::BuiltinRenderTexture::CameraTarget() &&
           ::Corvane::Core::Ensure(m_CoreMaterial, CoreShader, Base::kHideAndDontSave);
  }

  void OnExecute(Base::CorvaneRenderContext& context) override {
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

  void DropStill() { rt::RenderTexture::ReleaseTemporary(std::exchange(BlurRenderTexture, nullptr)); }

  rt::Ref<rt::Material> m_CoreMaterial;
};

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

}  // namespace Marpin::Rendering
