#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"

namespace Corvane::Particles {

// Draws the ParticleRenderers, with one pass for each event at which one of them has particles.
class ParticleFeature : public Rendering::CorvaneRenderFeature {
  RT_OBJECT(ParticleFeature)
  void OnSetup(Rendering::CorvaneRenderContext& context) override;
  void OnClean(Rendering::CorvaneRenderContext& context) override;

 protected:
  void OnEnabled() override;
};

}  // namespace Corvane::Particles
