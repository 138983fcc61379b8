#pragma once
#include "rendering/corvane/rendering/layered/IRSBaseRenderer.h"
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"

namespace Corvane::Rendering {

// Gives every event at which a layered renderer is enabled a pass, for as long as there is one.
class IRSBaseFeature : public CorvaneRenderFeature {
  RT_OBJECT(IRSBaseFeature)
  const rt::Ref<rt::Shader>& GetCoreShader() const { return m_CoreShader; }
  void SetCoreShader(const rt::Ref<rt::Shader>& shader) { m_CoreShader = shader; }

  void OnSetup(CorvaneRenderContext& context) override;
  void OnClean(CorvaneRenderContext& context) override;

 protected:
  void OnEnabled() override;
  void OnDisabled() override;

 private:
  rt::Ref<rt::Shader> m_CoreShader;
  rt::Ref<rt::Material> m_Core;
};

}  // namespace Corvane::Rendering
