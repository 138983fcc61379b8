#include "rendering/marpin/quality/CameraQuailitySetting.h"

#include "engine/core/Describe.h"

namespace Marpin::Rendering {

RT_CLASS(CameraQuailitySetting, RT_BASES(rt::DataAsset), RT_FIELD(m_MaximumResolution), RT_FIELD(m_MinimumResolution),
         RT_FIELD(m_ShadowClipPlane), RT_FIELD(m_ReadableBuffer), RT_FIELD(m_HDR), RT_FIELD(m_ForceAlpha),
         RT_FIELD(m_MultiSampleAntiAliasing), RT_FIELD(m_CreateColorTexture), RT_FIELD(m_ColorTextureMips),
         RT_FIELD(m_CreateDepthTexture), RT_FIELD(m_CreateMotionTexture), RT_FIELD(m_IsStoreColorTexture),
         RT_FIELD(m_IsStoreDepthTexture), RT_FIELD(m_PreRenderedDepth), RT_FIELD(m_PostProcessing));

// The values that the asset copies into a camera and out of it.
#define COPIED_VALUES                                                                                              \
  MaximumResolution, MinimumResolution, ShadowClipPlane, ReadableBuffer, HDR, ForceAlpha, MultiSampleAntiAliasing, \
      CreateColorTexture, CreateMotionTexture, IsStoreColorTexture, IsStoreDepthTexture, PreRenderedDepth,         \
      PostProcessing

void CameraQuailitySetting::Write(MarpinRenderCamera& camera) const {
#define WRITE(Name) camera.Set##Name(m_##Name);
  RT_EACH(WRITE, COPIED_VALUES)
}

void CameraQuailitySetting::Read(const MarpinRenderCamera& camera) {
#define READ(Name) m_##Name = camera.Get##Name();
  RT_EACH(READ, COPIED_VALUES)
}

}  // namespace Marpin::Rendering
