/*
 * Supplies the kernel for tiled light culling when the settings are enabled without one, and
 * copies one settings object into another.
 */
#include "rendering/marpin/pipeline/MarpinRenderPipelineGlobalSettings.h"

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/graphics/ComputeShader.h"

namespace Marpin::Rendering {

// The fields are listed by hand here and again in Clone, so a new one has to be added in both
// places.
RT_CLASS(MarpinRenderPipelineGlobalSettings, RT_BASES(Corvane::Rendering::CorvaneRenderPipelineGlobalSettings),
         RT_FIELD(m_LightCulling), RT_FIELD(m_LightsTilesResolution), RT_FIELD(m_LightTilesCullingShader),
         RT_FIELD(m_ShadowClipPlane), RT_FIELD(m_ShadowmapResolution), RT_FIELD(m_SoftShadow),
         RT_FIELD(m_LightCookiesResolution), RT_FIELD(m_Stripping), RT_FIELD(m_RetainLightMode));

void MarpinRenderPipelineGlobalSettings::OnEnabled() {
  CorvaneRenderPipelineGlobalSettings::OnEnabled();
  // A kernel that the asset brings is left alone, and with any other culling mode nothing is
  // loaded.
  if (m_LightCulling == LightCullingType::PerTile && !m_LightTilesCullingShader)
    m_LightTilesCullingShader = rt::Resources::Load<rt::ComputeShader>("Corvane/LightTiles");
}

void MarpinRenderPipelineGlobalSettings::Clone(const rt::Ref<rt::Object>& object) {
  CorvaneRenderPipelineGlobalSettings::Clone(object);
  const auto other = rt::Cast<MarpinRenderPipelineGlobalSettings>(object);
  // An object of another type has only been passed to the base class by now, and the fields below
  // keep their values.
  if (!other) return;
  m_LightCulling = other->m_LightCulling;
  m_LightsTilesResolution = other->m_LightsTilesResolution;
  // Only the reference is copied, so both settings share one shader.
  m_LightTilesCullingShader = other->m_LightTilesCullingShader;
  m_ShadowClipPlane = other->m_ShadowClipPlane;
  m_ShadowmapResolution = other->m_ShadowmapResolution;
  m_SoftShadow = other->m_SoftShadow;
  m_LightCookiesResolution = other->m_LightCookiesResolution;
  m_Stripping = other->m_Stripping;
  m_RetainLightMode = other->m_RetainLightMode;
}

}  // namespace Marpin::Rendering
