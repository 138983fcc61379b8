#pragma once
#include "rendering/corvane/core/Enumerations.h"
#include "rendering/corvane/rendering/pipeline/CorvaneRenderPipelineGlobalSettings.h"

namespace Marpin::Rendering {

// The values are flags.
enum class RemainMixedLightMode { IndirectOnly = 1, Subtractive = 2, Shadowmask = 4 };
RT_ENUM(RemainMixedLightMode, IndirectOnly, Subtractive, Shadowmask)

// How lights are culled, and how fine shadows and cookies are. A resolution of 0 switches them off.
class MarpinRenderPipelineGlobalSettings : public ::Corvane::Rendering::CorvaneRenderPipelineGlobalSettings {
  RT_OBJECT(MarpinRenderPipelineGlobalSettings)
  using LightCullingType = ::Corvane::Rendering::LightCullingType;
  using LightTilesResolution = ::Corvane::Rendering::LightTilesResolution;
  using TextureResolution = ::Corvane::Rendering::TextureResolution;

  LightCullingType GetLightCulling() const { return m_LightCulling; }
  LightTilesResolution GetLightsTilesResolution() const { return m_LightsTilesResolution; }
  const rt::Ref<rt::ComputeShader>& GetLightTilesCullingShader() const { return m_LightTilesCullingShader; }
  // No camera draws shadows beyond this distance.
  float GetShadowClipPlane() const { return m_ShadowClipPlane; }
  void SetShadowClipPlane(float distance) { m_ShadowClipPlane = std::max(distance, 0.0f); }
  TextureResolution GetShadowmapResolution() const { return m_ShadowmapResolution; }
  void SetShadowmapResolution(TextureResolution resolution) { m_ShadowmapResolution = resolution; }
  bool GetSoftShadow() const { return m_SoftShadow; }
  void SetSoftShadow(bool soft) { m_SoftShadow = soft; }
  TextureResolution GetLightCookiesResolution() const { return m_LightCookiesResolution; }
  void SetLightCookiesResolution(TextureResolution resolution) { m_LightCookiesResolution = resolution; }
  // These two are for the tools that build content; the running app does not read them.
  bool GetStripping() const { return m_Stripping; }
  void SetStripping(bool stripping) { m_Stripping = stripping; }
  RemainMixedLightMode GetRetainLightMode() const { return m_RetainLightMode; }
  void SetRetainLightMode(RemainMixedLightMode mode) { m_RetainLightMode = mode; }

  void Clone(const rt::Ref<rt::Object>& other) override;

 protected:
  // Settings that ask for tiled culling and bring no kernel get the app's.
  void OnEnabled() override;

 private:
  LightCullingType m_LightCulling = LightCullingType::PerObject;
  LightTilesResolution m_LightsTilesResolution = LightTilesResolution::Middle;
  rt::Ref<rt::ComputeShader> m_LightTilesCullingShader;
  float m_ShadowClipPlane = 1000;
  TextureResolution m_ShadowmapResolution = TextureResolution::_0;
  bool m_SoftShadow = false;
  TextureResolution m_LightCookiesResolution = TextureResolution::_0;
  bool m_Stripping = true;
  RemainMixedLightMode m_RetainLightMode = RemainMixedLightMode::IndirectOnly;
};

}  // namespace Marpin::Rendering
