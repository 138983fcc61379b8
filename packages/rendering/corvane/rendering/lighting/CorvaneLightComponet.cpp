/*
 * Keeps the cascade shares within a total of 1 and finds the light on the same object.
 */
#include "rendering/corvane/rendering/lighting/CorvaneLightComponet.h"

#include "engine/core/Describe.h"
#include "engine/scene/SceneObject.h"

namespace Corvane::Rendering {

RT_CLASS(CascadeConfig, RT_FIELD(m_CascadeCount), RT_FIELD(m_CascadeSplits));
RT_CLASS(CorvaneLightComponet, RT_BASES(rt::Component), RT_FIELD(m_Cascade), RT_FIELD(m_Light));

void CascadeConfig::SetCascadeSplits(rt::Vector3 splits) {
  float left = 1;
  for (float* share : {&splits.x, &splits.y, &splits.z}) {
    *share = std::clamp(*share, 0.0f, left);
    // Each share is limited to what the earlier ones left: {0.5, 0.4, 0.3} becomes {0.5, 0.4,
    // 0.1}.
    left -= *share;
  }
  m_CascadeSplits = splits;
}

void CorvaneLightComponet::Initialize() {
  if (!m_Light) m_Light = GetComponent<rt::Light>();
}

}  // namespace Corvane::Rendering
