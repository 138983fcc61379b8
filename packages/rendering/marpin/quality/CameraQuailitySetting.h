#pragma once
#include "rendering/marpin/pipeline/MarpinRenderCamera.h"

namespace Marpin::Rendering {

// A camera's settings for one level of quality, as an asset.
class CameraQuailitySetting : public rt::DataAsset {
  RT_OBJECT(CameraQuailitySetting)
  // These copy the values into the camera and out of it. Neither touches the colour texture's mip maps or the depth
  // texture.
  void Write(MarpinRenderCamera& camera) const;
  void Read(const MarpinRenderCamera& camera);

  int m_MaximumResolution = 1080, m_MinimumResolution = 0;
  float m_ShadowClipPlane = std::numeric_limits<float>::max();
  bool m_ReadableBuffer = false, m_HDR = false, m_ForceAlpha = false, m_MultiSampleAntiAliasing = false;
  bool m_CreateColorTexture = false, m_ColorTextureMips = false, m_CreateDepthTexture = false;
  bool m_CreateMotionTexture = false, m_IsStoreColorTexture = false, m_IsStoreDepthTexture = false;
  bool m_PreRenderedDepth = false;
  rt::Ref<rt::DataAsset> m_PostProcessing;
};

}  // namespace Marpin::Rendering
