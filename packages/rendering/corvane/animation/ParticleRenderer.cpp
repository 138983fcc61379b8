#include "rendering/corvane/animation/ParticleRenderer.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/scene/Transform.h"
#include "rendering/corvane/core/Core.h"

namespace Corvane::Particles {

RT_CLASS(ParticleRenderer, RT_BASES(rt::Behaviour), RT_FIELD(m_PassEvent), RT_FIELD(m_PassEventOffset),
         RT_FIELD(m_Materials), RT_FIELD(m_Meshes));

namespace {

std::vector<rt::Ref<ParticleRenderer>> rendererList;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { std::exchange(rendererList, {}); });

struct ConstructNodeJob {
  ParticleRenderer::SubRenderer* sub;
  rt::Matrix4x4 localToWorld;
  std::span<const rt::Bounds> meshBoxes;

  void Execute(int index) const {
    const ParticleElement& element = *sub->elements[index];
    const rt::Matrix4x4 matrix =
        localToWorld * rt::Matrix4x4::TRS(element.GetPosition(), element.GetRotation(), element.GetScale());
    const int mesh = int(element.mesh_index % meshBoxes.size());
    sub->render_nodes[index] = {matrix, rt::TransformBounds(matrix, meshBoxes[mesh]), element.color, element.life_time,
                                mesh};
  }
};

struct CalculateBoxJob {
  std::span<const ParticleRenderer::SubRenderer> subs;
  rt::Bounds* box;

  void Execute() const {
    std::optional<rt::Bounds> around;
    for (const ParticleRenderer::SubRenderer& sub : subs) {
      for (const ParticleRenderNode& node : sub.render_nodes) {
        if (!around) around = node.box;
        around->Encapsulate(node.box);
      }
    }
    *box = around.value_or(rt::Bounds{});
  }
};

}  // namespace

const std::vector<rt::Ref<ParticleRenderer>>& ParticleRenderer::GetRendererList() { return rendererList; }

const rt::Ref<rt::Mesh>& ParticleRenderer::GetMesh(int index) const {
  rt::CheckRange(index, 1, GetMeshCount());
  return m_Meshes[index];
}

const rt::Ref<rt::Material>& ParticleRenderer::GetMaterial(int index) const {
  rt::CheckRange(index, 1, GetMaterialCount());
  return m_Materials[index];
}

rt::Bounds ParticleRenderer::GetBox() {
  Complete();
  return m_Box;
}

const std::vector<ParticleRenderer::SubRenderer>& ParticleRenderer::GetSubRenderers() {
  Complete();
  return m_SubRenderers;
}

void ParticleRenderer::OnEnabled() { rendererList.emplace(rendererList.begin(), this); }

void ParticleRenderer::OnLateFrame() {
  if (!UpdateInternal()) m_NodeCount = 0;
}

void ParticleRenderer::OnDisabled() {
  Complete();
  m_SubRenderers.clear();
  m_Managers.clear();
  m_NodeCount = 0;
  std::erase(rendererList, rt::Ref(this));
}

bool ParticleRenderer::UpdateInternal() {
  Complete();
  m_Managers = GetComponents<ParticleManager>();
  if (m_Managers.empty() || !ReadMeshes() || !CheckMaterials()) return false;
  SortByMaterial();
  if (m_NodeCount > 0) ScheduleNodes();
  return m_NodeCount > 0;
}

bool ParticleRenderer::ReadMeshes() {
  m_MeshBoxes.clear();
  for (const rt::Ref<rt::Mesh>& mesh : m_Meshes) {
    if (!mesh) {
      rt::LogError(fmt::format("the mesh {} is null.", m_MeshBoxes.size()));
      return false;
    }
    m_MeshBoxes.push_back(mesh->GetBounds());
  }
  return !m_Meshes.empty();
}

bool ParticleRenderer::CheckMaterials() const {
  auto unfit =
      std::ranges::find_if(m_Materials, [](auto& material) { return !material || !material->enableInstancing; });
  if (unfit == m_Materials.end()) return !m_Materials.empty();
  rt::LogError(*unfit ? "the material " + (*unfit)->GetName() + " is not suppored instancing."
                      : fmt::format("the material {} is null.", unfit - m_Materials.begin()));
  return false;
}

void ParticleRenderer::SortByMaterial() {
  m_SubRenderers.resize(m_Materials.size());
  for (SubRenderer& sub : m_SubRenderers) sub.elements.clear();
  m_NodeCount = 0;
  for (const rt::Ref<ParticleManager>& manager : m_Managers) {
    for (const ParticleElement& element : manager->GetElements()) {
      m_SubRenderers[element.material_index % m_SubRenderers.size()].elements.push_back(&element);
      ++m_NodeCount;
    }
  }
  for (SubRenderer& sub : m_SubRenderers) sub.render_nodes.resize(sub.elements.size());
}

void ParticleRenderer::ScheduleNodes() {
  rt::JobHandle nodes;
  for (SubRenderer& sub : m_SubRenderers) {
    if (sub.elements.empty()) continue;
    const ConstructNodeJob job{&sub, GetTransform()->GetLocalToWorldMatrix(), m_MeshBoxes};
    nodes = rt::JobHandle::Combine(nodes, Core::ScheduleParallel(job, int(sub.elements.size())));
  }
  for (const rt::Ref<ParticleManager>& manager : m_Managers) manager->AddReader(nodes);
  m_AsyncHandle = rt::Schedule(CalculateBoxJob{m_SubRenderers, &m_Box}, nodes);
}

}  // namespace Corvane::Particles
