#include "rendering/marpin/quality/CameraQuailitySetting.h"

#include "engine/core/Describe.h"

namespace Marpin::Rendering {

RT_CLASS(CameraQuailitySetting, RT_BASES(rt::DataAsset), RT_FIELD(m_MaximumResolution), RT_FIELD(m_MinimumResolution),
         RT_FIELD(m_ShadowClipPlane), RT_FIELD(m_ReadableBuffer), RT_FIELD(m_HDR), RT_FIELD(m_ForceAlpha),
         RT_FIELD(m_MultiSampleAntiAliasing), RT_FIELD(m_CreateColorTexture), RT_FIELD(m_ColorTextureMips),
         RT_FIELD(m_CreateDepthTexture), RT_FIELD(m_CreateMotionTexture), RT_FIELD(m_IsStoreColorTexture),
         RT_FIELD(m_IsStoreDepthTexture), RT_FIELD(m_PreRenderedDepth), RT_FIELD(m_PostProcessing));

void CameraQuailitySetting::Write(MarpinRenderCamera& camera) const {
  camera.SetMaximumResolution(m_MaximumResolution);
  camera.SetMinimumResolution(m_MinimumResolution);
  camera.SetShadowClipPlane(m_ShadowClipPlane);
  camera.SetReadableBuffer(m_ReadableBuffer);
  camera.SetHDR(m_HDR);
  camera.SetForceAlpha(m_ForceAlpha);
  camera.SetMultiSampleAntiAliasing(m_MultiSampleAntiAliasing);
  camera.SetCreateColorTexture(m_CreateColorTexture);
  camera.SetCreateMotionTexture(m_CreateMotionTexture);
  camera.SetIsStoreColorTexture(m_IsStoreColorTexture);
  camera.SetIsStoreDepthTexture(m_IsStoreDepthTexture);
  camera.SetPreRenderedDepth(m_PreRenderedDepth);
  camera.SetPostProcessing(m_PostProcessing);
}

void CameraQuailitySetting::Read(const MarpinRenderCamera& camera) {
  m_MaximumResolution = camera.GetMaximumResolution();
  m_MinimumResolution = camera.GetMinimumResolution();
  m_ShadowClipPlane = camera.GetShadowClipPlane();
  m_ReadableBuffer = camera.GetReadableBuffer();
  m_HDR = camera.GetHDR();
  m_ForceAlpha = camera.GetForceAlpha();
  m_MultiSampleAntiAliasing = camera.GetMultiSampleAntiAliasing();
  m_CreateColorTexture = camera.GetCreateColorTexture();
  m_CreateMotionTexture = camera.GetCreateMotionTexture();
  m_IsStoreColorTexture = camera.GetIsStoreColorTexture();
  m_IsStoreDepthTexture = camera.GetIsStoreDepthTexture();
  m_PreRenderedDepth = camera.GetPreRenderedDepth();
  m_PostProcessing = camera.GetPostProcessing();
}

}  // namespace Marpin::Rendering
