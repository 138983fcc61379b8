#pragma once
#include "engine/scene/EditorHooks.h"
#include "rendering/marpin/pipeline/MarpinRenderPipelineGlobalSettings.h"
#include "rendering/marpin/quality/CameraQuailitySetting.h"
#include "services/zqv/sys/Sys.h"

namespace Marpin {

// Applies one of three settings by a level of performance: when it is enabled, and whenever the level changes.
template <class Setting>
class GraphicsConfigurationOf : public rt::Behaviour, public rt::IEditorHooks {
 public:
  using PerfLevel = ::ZQV::Sys::PerfLevel;

  // Returns the level that was set. For None that is the device's graphics level, or Good where nobody reports one.
  PerfLevel GetQuality() const;
  void SetQuality(PerfLevel level);
  // Every level but Poor and Average gives the high setting.
  const rt::Ref<Setting>& GetSetting(PerfLevel level) const;
  // Nothing happens while the level's setting, or what it is written to, is missing; every frame then tries again.
  void Apply(PerfLevel level);
  void OnValidate() override { Apply(GetQuality()); }

  rt::Ref<Setting> m_LowSetting, m_MiddleSetting, m_HighSetting;

 protected:
  // Returns false when there is nothing to apply the setting to.
  virtual bool Use(const rt::Ref<Setting>& setting) = 0;
  void OnEnabled() override { Apply(GetQuality()); }
  void OnFrame() override;

  PerfLevel m_Quality = PerfLevel::None;
  PerfLevel m_Current = PerfLevel::None;
};
extern template class GraphicsConfigurationOf<Rendering::CameraQuailitySetting>;
extern template class GraphicsConfigurationOf<Rendering::MarpinRenderPipelineGlobalSettings>;

// Writes its setting into the MarpinRenderCamera beside it.
class CameraGraphicsConfiguration : public GraphicsConfigurationOf<Rendering::CameraQuailitySetting> {
  RT_OBJECT(CameraGraphicsConfiguration)
  // Reads the camera's present values into the setting of the current level.
  void Save();

 protected:
  bool Use(const rt::Ref<Rendering::CameraQuailitySetting>& setting) override;
};

// Registers its setting as the pipeline's global settings, which stay until others are registered.
class SceneGraphicsConfiguration : public GraphicsConfigurationOf<Rendering::MarpinRenderPipelineGlobalSettings> {
  RT_OBJECT(SceneGraphicsConfiguration)
 protected:
  bool Use(const rt::Ref<Rendering::MarpinRenderPipelineGlobalSettings>& setting) override;
};

}  // namespace Marpin
