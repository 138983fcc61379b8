#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"
#include "rendering/marpin/volume-light/VolumeLight.h"

namespace Marpin::Rendering {

// Draws the beams of the VolumeLights at half size, and adds them to the picture after the transparent objects. It
// needs shader level 45 and a game camera with a depth texture; without them there are no beams. High quality gathers
// the beams over frames and blurs them, for which the camera must also make motion vectors and store its depth.
class VolumeLightFeature : public ::Corvane::Rendering::CorvaneRenderFeature {
  RT_OBJECT(VolumeLightFeature)
  class VolumeLightPass;

  VolumeLightFeature();

  bool GetLowQuality() const { return m_LowQuality; }
  void SetLowQuality(bool value) { m_LowQuality = value; }
  const ::Corvane::Rendering::RenderPasses& GetRenderPasses() override;

 protected:
  void OnEnabled() override;

 private:
  rt::Ref<VolumeLightPass> m_Pass;
  bool m_LowQuality = true;
};

class VolumeLightFeature::VolumeLightPass : public ::Corvane::Rendering::CorvaneBaseRenderPass {
  RT_OBJECT(VolumeLightPass)
  using Context = ::Corvane::Rendering::CorvaneRenderContext;
  enum PASSES { SCREEN_RAY_MARCHING, MESH_RAY_MARCHING, APPLY, BLUR, TEMPORYARY };

  VolumeLightPass() : CorvaneBaseRenderPass(::Corvane::Rendering::CorvanePassEvent::AfterRenderingTransparents) {}
  bool LowQuality = true;

 protected:
  bool OnInitialized(Context& context) override;
  void OnExecute(Context& context) override;
  void OnClearnup(Context&) override { m_Lights.clear(); }

 private:
  struct Beam {
    rt::Ref<VolumeLight> light;
    int slot;       // in the lighting pass
    rt::Rect area;  // in shares of the picture
  };

  bool EnsureMaterial();
  void CollectBeams(const rt::Camera& camera);
  void DrawBeam(::Corvane::Rendering::EngineGraphics& graphics, const Beam& beam, rt::Vector2 size);
  // Blends this frame's beams into the camera's history, and returns that.
  rt::TargetId Accumulate(Context& context, const rt::RenderTextureDescriptor& half);
  void Filter(::Corvane::Rendering::EngineGraphics& graphics, const rt::TargetId& source,
              const rt::TargetId& destination, PASSES pass);

  std::vector<Beam> m_Lights;
  rt::Ref<rt::Material> m_CoreMaterial;
};

}  // namespace Marpin::Rendering
