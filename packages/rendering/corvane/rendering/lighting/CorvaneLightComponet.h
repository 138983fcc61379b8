#pragma once
#include "engine/render/Light.h"

namespace Corvane::Rendering {

// How a directional light's shadow is cut into cascades along the view.
class CascadeConfig {
 public:
  RT_RECORD(CascadeConfig)
  // The count is held to 1 to 4, also where content says otherwise.
  int GetCascadeCount() const { return std::clamp(m_CascadeCount, 1, 4); }
  void SetCascadeCount(int count) { m_CascadeCount = std::clamp(count, 1, 4); }
  // These are the first three cascades' shares of the shadow distance. What exceeds 1 is taken from the last ones.
  rt::Vector3 GetCascadeSplits() const { return m_CascadeSplits; }
  void SetCascadeSplits(rt::Vector3 splits);

 private:
  int m_CascadeCount = 1;
  rt::Vector3 m_CascadeSplits{1, 0, 0};
};

// The pipeline's settings for the light beside it.
class CorvaneLightComponet : public rt::Component {
  RT_OBJECT(CorvaneLightComponet)
  CascadeConfig& GetCascade() { return m_Cascade; }
  const rt::Ref<rt::Light>& GetLight() const { return m_Light; }
  operator rt::Ref<rt::Light>() const { return m_Light; }
  // Finds the light, unless one is set.
  void Initialize();

 protected:
  void OnCreated() override { Initialize(); }

 private:
  CascadeConfig m_Cascade;
  rt::Ref<rt::Light> m_Light;
};

}  // namespace Corvane::Rendering
