#include "rendering/corvane/animation/ParticleFeature.h"

#include "engine/core/Describe.h"
#include "rendering/corvane/animation/ParticleRenderer.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/core/ShapeExtensions.h"
#include "rendering/corvane/core/Volumes.h"
#include "rendering/corvane/rendering/graphics/CameraExtension.h"

namespace Corvane::Particles {

RT_CLASS(ParticleFeature, RT_BASES(Rendering::CorvaneRenderFeature));

namespace {

const rt::PropertyId ID_PARTICLES_BUFFER("CORVANE_PARTICLES"), kLegacyValuesId("_ParticleValues"),
    kLargeBatchKeyword("PARTICLES_LARGE_BATCH");

int GetBatchSize() { return GraphicsInfo::Get().EngineInstancedArraySize; }

}  // namespace

// Draws the particles that the camera sees of the renderers at one event, in batches of one mesh and one material.
class ParticleRenderPass : public Rendering::CorvaneBaseRenderPass {
  RT_OBJECT(ParticleRenderPass)
  explicit ParticleRenderPass(Rendering::CorvanePassEvent event) : CorvaneBaseRenderPass(event) {
    SetProfilerTag("Particles");
  }

  void AddRenderer(const rt::Ref<ParticleRenderer>& renderer) { m_Renderers.push_back(renderer); }
  bool HasRenderers() const { return !m_Renderers.empty(); }
  void ClearRenderers() {
    m_Renderers.clear();
    m_CulledRenderers.clear();
  }

 protected:
  bool OnInitialized(Rendering::CorvaneRenderContext& context) override {
    const rt::Camera& camera = *context.GetCurrentCamera();
    m_CullingPlanes = CameraExtension::GetViewVolume(camera);
    m_CulledRenderers.clear();
    for (const rt::Ref<ParticleRenderer>& renderer : m_Renderers) {
      if (renderer->GetNodeCount() == 0 || !(camera.GetCullingMask() >> renderer->GetSceneObject()->GetLayer() & 1))
        continue;
      if (BoundsExtension::IsOverlapVolume(renderer->GetBox(), m_CullingPlanes)) m_CulledRenderers.push_back(renderer);
    }
    UseCameraTargets(context);
    return !m_CulledRenderers.empty();
  }

  void OnExecute(Rendering::CorvaneRenderContext& context) override {
    Rendering::EngineGraphics& graphics = context.GetGraphics();
    SetRenderTarget(graphics);
    graphics.UploadCameraProperties();
    graphics.SetShaderKeyword(kLargeBatchKeyword, GetBatchSize() > 128);
    m_Buffer =
        graphics.GetTemporaryBuffer(rt::GraphicsBuffer::Target::Constant, 2 * GetBatchSize(), sizeof(rt::Vector4));
    graphics.SetGlobalConstantBuffer(ID_PARTICLES_BUFFER, m_Buffer);
    for (const rt::Ref<ParticleRenderer>& renderer : m_CulledRenderers) {
      for (int material = 0; material < std::ssize(renderer->GetSubRenderers()); ++material)
        DrawMaterial(graphics, *renderer, material);
    }
    graphics.ReleaseTemporaryBuffer(std::exchange(m_Buffer, nullptr));
  }

 private:
  // The instances of one mesh that wait for their draw.
  struct Batch {
    std::vector<rt::Matrix4x4> transforms;
    std::vector<rt::Vector4> values;  // as "CORVANE_PARTICLES" holds them: all life times, then all colours
  };

  void Cull(const std::vector<ParticleRenderNode>& nodes) {
    m_IsVisible.resize(nodes.size());
    Core::RunParallel([&](int i) { m_IsVisible[i] = BoundsExtension::IsOverlapVolume(nodes[i].box, m_CullingPlanes); },
                      int(nodes.size()));
  }

  void DrawMaterial(Rendering::EngineGraphics& graphics, ParticleRenderer& renderer, int material) {
    const std::vector<ParticleRenderNode>& nodes = renderer.GetSubRenderers()[material].render_nodes;
    if (nodes.empty()) return;
    Cull(nodes);
    const size_t size = GetBatchSize();
    if (std::ssize(m_Batches) < renderer.GetMeshCount()) m_Batches.resize(renderer.GetMeshCount());
    for (Batch& batch : m_Batches) {
      batch.transforms.clear();
      batch.values.resize(2 * size);
    }
    auto flush = [&](int mesh) {
      Flush(graphics, m_Batches[mesh], renderer.GetMesh(mesh), renderer.GetMaterial(material));
    };
    for (size_t i = 0; i < nodes.size(); ++i) {
      if (!m_IsVisible[i]) continue;
      const ParticleRenderNode& node = nodes[i];
      Batch& batch = m_Batches.at(node.mesh_index);
      const size_t slot = batch.transforms.size();
      batch.transforms.push_back(node.localToWorld);
      batch.values[slot] = {node.life_time, 0, 0, 0};
      batch.values[size + slot] = {node.color.r, node.color.g, node.color.b, node.color.a};
      if (slot + 1 == size) flush(node.mesh_index);
    }
    for (int mesh = 0; mesh < renderer.GetMeshCount(); ++mesh) flush(mesh);
  }

  void Flush(Rendering::EngineGraphics& graphics, Batch& batch, const rt::Ref<rt::Mesh>& mesh,
             const rt::Ref<rt::Material>& material) {
    const int count = int(batch.transforms.size());
    if (count > 0 && mesh && material) {
      if (Rendering::CorvaneRenderContext::IsLegacy()) graphics.SetGlobalVectorArray(kLegacyValuesId, batch.values);
      for (int start : {0, GetBatchSize()}) graphics.SetBufferData(m_Buffer, batch.values, start, start, count);
      graphics.DrawMeshInstanced(mesh, 0, material, 0, batch.transforms, count);
    }
    batch.transforms.clear();
  }

  std::vector<rt::Ref<ParticleRenderer>> m_Renderers, m_CulledRenderers;
  Math::Volume m_CullingPlanes;
  rt::Ref<rt::GraphicsBuffer> m_Buffer;  // lent while the pass executes
  // These are kept for their memory.
  std::vector<uint8_t> m_IsVisible;
  std::vector<Batch> m_Batches;
};
RT_CLASS(ParticleRenderPass, RT_BASES(Rendering::CorvaneBaseRenderPass));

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
