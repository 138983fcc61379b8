#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"

namespace Marpin::Rendering {

// Draws the objects' passes of one light mode into textures of its own, which all later shaders of the camera can read
// by their names. Without such objects in view they read as clear and far away. A blank name switches the feature off.
class EasyDrawFeature : public ::Corvane::Rendering::CorvaneRenderFeature {
  RT_OBJECT(EasyDrawFeature)
  class EasyDrawPass;

  const std::string& GetLightMode() const { return m_LightMode; }
  void SetLightMode(const std::string& name) { m_LightMode = name; }
  const std::string& GetColorPropertyName() const { return m_ColorPropertyName; }
  void SetColorPropertyName(const std::string& name) { m_ColorPropertyName = name; }
  rt::TextureFormat GetColorFormat() const { return m_ColorFormat; }
  void SetColorFormat(rt::TextureFormat format) { m_ColorFormat = format; }
  rt::FilterMode GetColorFilter() const { return m_ColorFilter; }
  void SetColorFilter(rt::FilterMode filter) { m_ColorFilter = filter; }
  // With the name of the colour, one texture holds both. Without a format there is no depth test.
  const std::string& GetDepthPropertyName() const { return m_DepthPropertyName; }
  void SetDepthPropertyName(const std::string& name) { m_DepthPropertyName = name; }
  rt::TextureFormat GetDepthFormat() const { return m_DepthFormat; }
  void SetDepthFormat(rt::TextureFormat format) { m_DepthFormat = format; }
  // The textures have this share of the render size. Below 0.05 nothing is drawn.
  float GetRangeScale() const { return m_RenderScale; }
  void SetRangeScale(float scale) { m_RenderScale = rt::Clamp01(scale); }
  rt::RenderQueueRange GetQueueRange() const { return m_QueueRange; }
  void SetQueueRange(rt::RenderQueueRange range) { m_QueueRange = range; }
  // These are flags of rt::PerObjectData and of rt::SortFlags.
  int GetObjectData() const { return m_ObjectData; }
  void SetObjectData(int flags) { m_ObjectData = flags; }
  int GetCriteria() const { return m_Criteria; }
  void SetCriteria(int flags) { m_Criteria = flags; }
  ::Corvane::Rendering::CorvanePassEvent GetPassEvent() const { return m_PassEvent; }
  void SetPassEvent(::Corvane::Rendering::CorvanePassEvent event) { m_PassEvent = event; }
  // The offset is authored; the setter does nothing.
  int GetPassEventOffset() const { return m_PassEventOffset; }
  void SetPassEventOffset(int) {}

  const ::Corvane::Rendering::RenderPasses& GetRenderPasses() override;

 protected:
  void OnEnabled() override;

 private:
  std::string m_LightMode = "EasyDraw", m_ColorPropertyName = "_EasyDrawColorTexture";
  rt::TextureFormat m_ColorFormat = rt::TextureFormat::RGBA8;
  rt::FilterMode m_ColorFilter = rt::FilterMode::Bilinear;
  std::string m_DepthPropertyName = "_EasyDrawDepthTexture";
  rt::TextureFormat m_DepthFormat = rt::TextureFormat::D24S8;
  float m_RenderScale = 1;
  rt::RenderQueueRange m_QueueRange{0, 5000};
  int m_ObjectData = rt::PerObjectData::None, m_Criteria = 0;
  ::Corvane::Rendering::CorvanePassEvent m_PassEvent = ::Corvane::Rendering::CorvanePassEvent::BeforeRenderingOpaques;
  int m_PassEventOffset = -1;  // before the opaque things that show its texture
};

}  // namespace Marpin::Rendering
