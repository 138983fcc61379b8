#include "rendering/marpin/features/CustomDrawObjectFeature.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"

namespace Marpin::Rendering {

RT_CLASS(CustomDrawObjectFeature, RT_BASES(Corvane::Rendering::CorvaneRenderFeature), RT_FIELD(m_LightMode),
         RT_FIELD(m_LoopCount), RT_FIELD(m_IsOpaque), RT_FIELD(m_QueueRange), RT_FIELD(m_PassEvent),
         RT_FIELD(m_PassEventOffset));

void CustomDrawObjectFeature::OnEnabled() { m_Passes = {rt::New<::Corvane::Rendering::CorvaneDrawObjectPass>()}; }

const ::Corvane::Rendering::RenderPasses& CustomDrawObjectFeature::GetRenderPasses() {
  if (m_Passes.empty()) return m_Passes;
  auto& pass = *rt::Cast<::Corvane::Rendering::CorvaneDrawObjectPass>(m_Passes[0]);
  pass.SetShaderTypes(rt::IsBlank(m_LightMode) ? rt::PassTags() : rt::PassTags{m_LightMode});
  pass.SetProfilerTag(m_LightMode);
  pass.SetLoops(m_LoopCount);
  pass.SetIsOpaque(m_IsOpaque);
  pass.SetRange(m_QueueRange);
  pass.SetRenderEvent(m_PassEvent + m_PassEventOffset);
  return m_Passes;
}

}  // namespace Marpin::Rendering
