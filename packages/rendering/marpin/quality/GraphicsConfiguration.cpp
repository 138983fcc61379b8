#include "rendering/marpin/quality/GraphicsConfiguration.h"

#include "engine/core/Describe.h"
#include "rendering/marpin/pipeline/MarpinRenderPipeline.h"

namespace Marpin {

RT_CLASS(CameraGraphicsConfiguration, RT_BASES(rt::Behaviour, rt::IEditorHooks), RT_FIELD(m_LowSetting),
         RT_FIELD(m_MiddleSetting), RT_FIELD(m_HighSetting), RT_FIELD(m_Quality), RT_FIELD(m_Current));
RT_CLASS(SceneGraphicsConfiguration, RT_BASES(rt::Behaviour, rt::IEditorHooks), RT_FIELD(m_LowSetting),
         RT_FIELD(m_MiddleSetting), RT_FIELD(m_HighSetting), RT_FIELD(m_Quality), RT_FIELD(m_Current));

template <class Setting>
::ZQV::Sys::PerfLevel GraphicsConfigurationOf<Setting>::GetQuality() const {
  if (m_Quality != PerfLevel::None) return m_Quality;
  const rt::Ref<::ZQV::Sys::IPerf> perf = ::ZQV::Sys::GetPerf();
  return perf ? perf->GetGraphics() : PerfLevel::Good;
}

template <class Setting>
void GraphicsConfigurationOf<Setting>::SetQuality(PerfLevel level) {
  m_Quality = level;
  Apply(GetQuality());
}

template <class Setting>
const rt::Ref<Setting>& GraphicsConfigurationOf<Setting>::GetSetting(PerfLevel level) const {
  return level == PerfLevel::Poor ? m_LowSetting : level == PerfLevel::Average ? m_MiddleSetting : m_HighSetting;
}

template <class Setting>
void GraphicsConfigurationOf<Setting>::Apply(PerfLevel level) {
  if (GetSetting(level) && Use(GetSetting(level))) m_Current = level;
}

template <class Setting>
void GraphicsConfigurationOf<Setting>::OnFrame() {
  if (const PerfLevel level = GetQuality(); level != m_Current) Apply(level);
}

template class GraphicsConfigurationOf<Rendering::CameraQuailitySetting>;
template class GraphicsConfigurationOf<Rendering::MarpinRenderPipelineGlobalSettings>;

bool CameraGraphicsConfiguration::Use(const rt::Ref<Rendering::CameraQuailitySetting>& setting) {
  const auto camera = GetComponent<Rendering::MarpinRenderCamera>();
  if (camera) setting->Write(*camera);
  return bool(camera);
}

void CameraGraphicsConfiguration::Save() {
  const auto camera = GetComponent<Rendering::MarpinRenderCamera>();
  if (const auto setting = GetSetting(GetQuality()); setting && camera) setting->Read(*camera);
}

bool SceneGraphicsConfiguration::Use(const rt::Ref<Rendering::MarpinRenderPipelineGlobalSettings>& setting) {
  using Settings = Rendering::MarpinRenderPipelineGlobalSettings;
  Settings::Helper<Rendering::MarpinRenderPipeline, Settings>::UpdateGraphicsSettings(setting);
  return true;
}

}  // namespace Marpin
