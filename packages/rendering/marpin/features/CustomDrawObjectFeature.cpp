#include "rendering/marpin/features/CustomDrawObjectFeature.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"

namespace Marpin::Rendering {

RT_CLASS(CustomDrawObjectFeature, RT_BASES(Corvane::Rendering::CorvaneRenderFeature), RT_FIELD(m_LightMode),
         RT_FIELD(m_LoopCount), RT_FIELD(m_IsOpaque), RT_FIELD(m_QueueRange), RT_FIELD(m_PassEvent),
         RT_FIELD(m_PassEventOffset));

void CustomDrawObjectFeature::OnEnabled() {
  m_CurrentLightMode.clear();
  m_Pass = rt::New<::Corvane::Rendering::CorvaneDrawObjectPass>();
  m_Passes = {m_Pass};
}

const ::Corvane::Rendering::RenderPasses& CustomDrawObjectFeature::GetRenderPasses() {
  if (m_Pass) Setup();
  return m_Passes;
}

void CustomDrawObjectFeature::Setup() {
  if (m_LightMode != m_CurrentLightMode) {
    m_CurrentLightMode = m_LightMode;
    m_Pass->SetShaderTypes(rt::IsBlank(m_LightMode) ? rt::PassTags() : rt::PassTags{m_LightMode});
    m_Pass->SetProfilerTag(m_LightMode);
  }
  m_Pass->SetLoops(m_LoopCount);
  m_Pass->SetIsOpaque(m_IsOpaque);
  m_Pass->SetRange(m_QueueRange);
  m_Pass->SetRenderEvent(m_PassEvent + m_PassEventOffset);
}

}  // namespace Marpin::Rendering
