#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"

namespace Corvane::Particles {

// Draws the ParticleRenderers, with one pass for each event at which one of them has particles.
class ParticleFeature : public Rendering::CorvaneRenderFeature {
  RT_OBJECT(ParticleFeature)
  const Rendering::RenderPasses& GetRenderPasses() override { return m_Passes; }
  void OnSetup(Rendering::CorvaneRenderContext& context) override;
  void OnClean(Rendering::CorvaneRenderContext& context) override;

 protected:
  void OnEnabled() override;
  void OnDisabled() override { m_Passes.clear(); }

 private:
  Rendering::RenderPasses m_Passes;
};

}  // namespace Corvane::Particles
