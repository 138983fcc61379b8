#pragma once
#include "engine/scene/Behaviour.h"
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"

namespace Marpin::Rendering {

// Beside a camera with a readable buffer: freezes its opaque objects, their decals and glow, and the sky as a blurred
// still, for example behind a menu. Transparent objects and all later passes still draw on top. Each enabling takes a
// new still.
class FrameBlur : public rt::Behaviour, public ::Corvane::Rendering::ICorvaneCustomPass {
  RT_OBJECT(FrameBlur)
  const rt::Ref<rt::Shader>& GetCoreShader() const { return m_CoreShader; }
  void SetCoreShader(const rt::Ref<rt::Shader>& shader) { m_CoreShader = shader; }
  int GetIterations() const { return m_Iterations; }
  void SetIterations(int iterations) { m_Iterations = std::clamp(iterations, 1, 4); }
  float GetBlurSize() const { return m_BlurSize; }
  void SetBlurSize(float size) { m_BlurSize = std::clamp(size, 0.5f, 2.0f); }
  const ::Corvane::Rendering::RenderPasses& GetRenderPasses() override;

 protected:
  void OnEnabled() override;
  void OnDisabled() override;

 private:
  class FrameBlurPass;

  rt::Ref<rt::Shader> m_CoreShader;
  int m_Iterations = 2;
  float m_BlurSize = 1;
  rt::Ref<FrameBlurPass> m_Pass;
  ::Corvane::Rendering::RenderPasses m_Passes;
};

}  // namespace Marpin::Rendering
