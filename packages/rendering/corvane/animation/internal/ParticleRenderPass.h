#pragma once
#include "rendering/corvane/animation/ParticleRenderer.h"
#include "rendering/corvane/core/Volumes.h"
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderPass.h"

namespace Corvane::Particles {

// Draws the particles that the camera sees of the renderers at one event, in batches of one mesh and one material.
class ParticleRenderPass : public Rendering::CorvaneBaseRenderPass {
  RT_OBJECT(ParticleRenderPass)
  explicit ParticleRenderPass(Rendering::CorvanePassEvent event) : CorvaneBaseRenderPass(event) {
    SetProfilerTag("Particles");
  }

  void AddRenderer(const rt::Ref<ParticleRenderer>& renderer) { m_Renderers.push_back(renderer); }
  bool HasRenderers() const { return !m_Renderers.empty(); }
  void ClearRenderers();

 protected:
  bool OnInitialized(Rendering::CorvaneRenderContext& context) override;
  void OnExecute(Rendering::CorvaneRenderContext& context) override;

 private:
  // The instances of one mesh that wait for their draw.
  struct Batch {
    std::vector<rt::Matrix4x4> transforms;
    std::vector<rt::Vector4> values;  // as "CORVANE_PARTICLES" holds them: all life times, then all colours
  };

  void Cull(const std::vector<ParticleRenderNode>& nodes);
  void DrawMaterial(Rendering::EngineGraphics& graphics, ParticleRenderer& renderer, int material);
  void Flush(Rendering::EngineGraphics& graphics, Batch& batch, const rt::Ref<rt::Mesh>& mesh,
             const rt::Ref<rt::Material>& material);

  std::vector<rt::Ref<ParticleRenderer>> m_Renderers, m_CulledRenderers;
  Math::Volume m_CullingPlanes;
  rt::Ref<rt::GraphicsBuffer> m_Buffer;  // lent while the pass executes
  // These are kept for their memory.
  std::vector<uint8_t> m_IsVisible;
  std::vector<Batch> m_Batches;
};

}  // namespace Corvane::Particles
