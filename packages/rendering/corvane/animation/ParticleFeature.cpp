#include "rendering/corvane/animation/ParticleFeature.h"

#include "engine/core/Describe.h"
#include "rendering/corvane/animation/internal/ParticleRenderPass.h"

namespace Corvane::Particles {

RT_CLASS(ParticleFeature, RT_BASES(Rendering::CorvaneRenderFeature));

void ParticleFeature::OnEnabled() {
  m_Passes = {rt::New<ParticleRenderPass>(Rendering::CorvanePassEvent::BeforeRenderingOpaques + 1)};
}

void ParticleFeature::OnSetup(Rendering::CorvaneRenderContext&) {
  for (const rt::Ref<ParticleRenderer>& renderer : ParticleRenderer::GetRendererList()) {
    if (renderer->GetNodeCount() <= 0) continue;
    const Rendering::CorvanePassEvent event = renderer->GetPassEvent() + renderer->GetPassEventOffset();
    auto pass = std::ranges::find(m_Passes, event, [](auto& each) { return each->GetRenderEvent(); });
    if (pass == m_Passes.end()) pass = m_Passes.emplace(pass, rt::New<ParticleRenderPass>(event));
    rt::Cast<ParticleRenderPass>(*pass)->AddRenderer(renderer);
  }
  std::erase_if(m_Passes, [](auto& pass) { return !rt::Cast<ParticleRenderPass>(pass)->HasRenderers(); });
}

void ParticleFeature::OnClean(Rendering::CorvaneRenderContext&) {
  for (const auto& pass : m_Passes) rt::Cast<ParticleRenderPass>(pass)->ClearRenderers();
}

}  // namespace Corvane::Particles
