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

}  // namespace Marpin::Rendering
