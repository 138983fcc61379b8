#pragma once
#include "engine/render/RenderPipeline.h"

namespace Corvane::Rendering {

// The shaders of the built-in passes and what is asked for with each object, for all cameras of a pipeline.
class CorvaneRenderPipelineGlobalSettings : public rt::RenderPipelineGlobalSettings {
  RT_OBJECT(CorvaneRenderPipelineGlobalSettings)
  // Registers settings of the class S for the pipelines of the class R.
  template <class R, class S>
  struct Helper {
    // None takes the settings away. Nothing happens for those that are set already.
    static void UpdateGraphicsSettings(const rt::Ref<S>& settings) {
      if (settings == rt::RenderLoop::GetGlobalSettings(R::StaticType())) return;
      rt::RenderLoop::SetGlobalSettings(R::StaticType(), settings);
      if (settings) settings->Setup();
    }
  };

  const rt::Ref<rt::Shader>& GetCopyColorShader() const { return m_CopyColorShader; }
  const rt::Ref<rt::Shader>& GetCopyDepthShader() const { return m_CopyDepthShader; }
  const rt::Ref<rt::Shader>& GetMotionVectorShader() const { return m_MotionVectorShader; }
  const rt::Ref<rt::Shader>& GetDepthOnlyShader() const { return m_DepthOnlyShader; }
  bool GetUseLightProbe() const { return m_UseLightProbe; }
  void SetUseLightProbe(bool value) { m_UseLightProbe = value; }
  bool GetUseReflectionProbes() const { return m_UseReflectionProbes; }
  void SetUseReflectionProbes(bool value) { m_UseReflectionProbes = value; }
  bool GetReflectionBoxProjection() const { return m_ReflectionBoxProjection; }
  void SetReflectionBoxProjection(bool value) { m_ReflectionBoxProjection = value; }

  // Finds the shaders that are not set by their names, and tells whether there was any.
  bool LoadAssets();
  // Takes over the values of other settings, apart from the box projection. Any other object is ignored.
  virtual void Clone(const rt::Ref<rt::Object>& other);
  void Setup() { OnSetup(); }

 protected:
  void OnEnabled() override { LoadAssets(); }
  virtual void OnSetup() {}

 private:
  rt::Ref<rt::Shader> m_CopyColorShader, m_CopyDepthShader, m_MotionVectorShader, m_DepthOnlyShader;
  bool m_UseLightProbe = true, m_UseReflectionProbes = false, m_ReflectionBoxProjection = false;
};

}  // namespace Corvane::Rendering
