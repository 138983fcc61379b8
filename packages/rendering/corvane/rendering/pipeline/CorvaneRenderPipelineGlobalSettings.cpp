/*
 * Fills empty shader slots by looking the shaders up by name, and copies the shaders and the probe
 * switches from one settings object to another.
 */
#include "rendering/corvane/rendering/pipeline/CorvaneRenderPipelineGlobalSettings.h"

#include "engine/core/Describe.h"

namespace Corvane::Rendering {

RT_CLASS(CorvaneRenderPipelineGlobalSettings, RT_BASES(rt::RenderPipelineGlobalSettings), RT_FIELD(m_CopyColorShader),
         RT_FIELD(m_CopyDepthShader), RT_FIELD(m_MotionVectorShader), RT_FIELD(m_DepthOnlyShader),
         RT_FIELD(m_UseLightProbe), RT_FIELD(m_UseReflectionProbes), RT_FIELD(m_ReflectionBoxProjection));

bool CorvaneRenderPipelineGlobalSettings::LoadAssets() {
  const std::pair<rt::Ref<rt::Shader>&, const char*> shaders[] = {
      {m_CopyColorShader, "Hidden/Corvane/Copy Color"},
      {m_CopyDepthShader, "Hidden/Corvane/Copy Depth"},
      {m_MotionVectorShader, "Hidden/Corvane/Motion Vectors"},
      {m_DepthOnlyShader, "Hidden/Corvane/Depth Only"}};
  bool lookedUp = false;
  // The pairs hold references, so assigning to shader writes the member itself although the array
  // is const. A slot that is already set is left alone, and true means that a lookup was made,
  // even if it found nothing.
  for (auto& [shader, name] : shaders) {
    if (shader) continue;
    shader = rt::Shader::Find(name);
    lookedUp = true;
  }
  return lookedUp;
}

void CorvaneRenderPipelineGlobalSettings::Clone(const rt::Ref<rt::Object>& object) {
  const auto other = rt::Cast<CorvaneRenderPipelineGlobalSettings>(object);
  if (!other) return;
  // Empty slots are copied too, so a shader that was loaded here is lost when the other settings
  // have none.
  m_CopyColorShader = other->m_CopyColorShader;
  m_CopyDepthShader = other->m_CopyDepthShader;
  m_MotionVectorShader = other->m_MotionVectorShader;
  m_DepthOnlyShader = other->m_DepthOnlyShader;
  m_UseLightProbe = other->m_UseLightProbe;
  m_UseReflectionProbes = other->m_UseReflectionProbes;
}

}  // namespace Corvane::Rendering
