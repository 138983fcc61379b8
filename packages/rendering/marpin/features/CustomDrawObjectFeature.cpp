#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "rendering/corvane/rendering/passes/DrawPasses.h"
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"

namespace Marpin::Rendering {

using ::Corvane::Rendering::CorvaneDrawObjectPass;
using ::Corvane::Rendering::CorvanePassEvent;

// Draws the objects' passes of one more light mode into the camera's picture, once or several times in a row. All its
// settings are authored. A blank light mode switches it off.
class CustomDrawObjectFeature : public ::Corvane::Rendering::CorvaneRenderFeature {
  RT_OBJECT(CustomDrawObjectFeature)
  const ::Corvane::Rendering::RenderPasses& GetRenderPasses() override {
    if (m_Passes.empty()) return m_Passes;
    auto& pass = *rt::Cast<CorvaneDrawObjectPass>(m_Passes[0]);
    pass.SetShaderTypes(rt::IsBlank(m_LightMode) ? rt::PassTags() : rt::PassTags{m_LightMode});
    pass.SetProfilerTag(m_LightMode);
    pass.SetLoops(m_LoopCount);
    pass.SetIsOpaque(m_IsOpaque);
    pass.SetRange(m_QueueRange);
    pass.SetRenderEvent(m_PassEvent + m_PassEventOffset);
    return m_Passes;
  }

 protected:
  void OnEnabled() override { m_Passes = {rt::New<CorvaneDrawObjectPass>()}; }

 private:
  std::string m_LightMode = "Custom";
  int m_LoopCount = 1;
  bool m_IsOpaque = true;
  rt::RenderQueueRange m_QueueRange{0, 5000};
  CorvanePassEvent m_PassEvent = CorvanePassEvent::BeforeRenderingOpaques;
  int m_PassEventOffset = 0;
};
RT_CLASS(CustomDrawObjectFeature, RT_BASES(Corvane::Rendering::CorvaneRenderFeature), RT_FIELD(m_LightMode),
         RT_FIELD(m_LoopCount), RT_FIELD(m_IsOpaque), RT_FIELD(m_QueueRange), RT_FIELD(m_PassEvent),
         RT_FIELD(m_PassEventOffset));

}  // namespace Marpin::Rendering
