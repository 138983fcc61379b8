#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderPass.h"

namespace Corvane::Rendering {

// Finds out from the prepass how much ambient light reaches each pixel, and publishes that as "_AmbientTexture". It
// does not run without the prepass's depth and normals. Where content gives it no shader, it takes the app's.
class ScreenSpaceAmbientOcclusionPass : public CorvaneBaseRenderPass {
  RT_OBJECT(ScreenSpaceAmbientOcclusionPass)
  static const int CORE_ID;

  ScreenSpaceAmbientOcclusionPass() : CorvaneBaseRenderPass(CorvanePassEvent::AfterRenderingPrePasses) {
    SetProfilerTag("ScreenSpaceAmbientOcclusion");
  }

  float GetIntensity() const { return m_Intensity; }
  void SetIntensity(float value) { m_Intensity = rt::Clamp01(value); }
  // From 0 to 1, each pixel takes from 4 to 16 samples.
  float GetDensity() const { return m_Density; }
  void SetDensity(float value) { m_Density = rt::Clamp01(value); }
  float GetRadius() const { return m_Radius; }
  void SetRadius(float value) { m_Radius = std::max(value, 0.0f); }
  // From the start on, over the distance, radius and intensity turn into the fade's own. A distance of 0 means never.
  float GetFadeStart() const { return m_FadeStart; }
  void SetFadeStart(float value) { m_FadeStart = std::max(value, 0.0f); }
  float GetFadeDistance() const { return m_FadeDistance; }
  void SetFadeDistance(float value) { m_FadeDistance = std::max(value, 0.0f); }
  float GetFadeIntensity() const { return m_FadeIntensity; }
  void SetFadeIntensity(float value) { m_FadeIntensity = rt::Clamp01(value); }
  float GetFadeRadius() const { return m_FadeRadius; }
  void SetFadeRadius(float value) { m_FadeRadius = std::max(value, 0.0f); }
  // With it, the blur does not cross edges.
  bool GetNormalFilter() const { return m_NormalFilter; }
  void SetNormalFilter(bool value) { m_NormalFilter = value; }

 protected:
  bool OnInitialized(CorvaneRenderContext& context) override;
  void OnExecute(CorvaneRenderContext& context) override;
  void OnClearnup(CorvaneRenderContext& context) override;

 private:
  void Blur(EngineGraphics& graphics, rt::PropertyId source, rt::PropertyId destination, rt::Vector2 step);

  rt::Ref<rt::Shader> m_CoreShader;
  rt::Ref<rt::Material> m_Core;
  float m_Intensity = 1, m_Density = 0.75f, m_Radius = 0.5f;
  float m_FadeStart = 0, m_FadeDistance = 0, m_FadeIntensity = 0, m_FadeRadius = 0.2f;
  bool m_NormalFilter = true;
};

}  // namespace Corvane::Rendering
