#pragma once
#include "engine/graphics/Material.h"
#include "engine/graphics/Mesh.h"
#include "rendering/corvane/animation/ParticleManager.h"
#include "rendering/corvane/rendering/pipeline/CorvanePassEvent.h"

namespace Corvane::Particles {

// What is drawn of one particle. It holds copies, so that its manager may go before the frame is drawn.
struct ParticleRenderNode {
  rt::Matrix4x4 localToWorld;
  rt::Bounds box;  // in the world
  rt::Color color;
  float life_time = 0;
  int mesh_index = 0;
};

// Has the particles of the managers on its object drawn as instances of meshes, by the ParticleFeature of the pipeline
// asset. Each particle takes one of the meshes and one of the materials, which must have instancing enabled and a
// shader such as "Corvane/Particles/Opaque", "Transparent" or "Additive". Both lists are authored.
class ParticleRenderer : public rt::Behaviour {
  RT_OBJECT(ParticleRenderer)
  // The particles of one material.
  struct SubRenderer {
    std::vector<ParticleRenderNode> render_nodes;
    std::vector<const ParticleElement*> elements;  // what the jobs make the nodes of
  };

  // Returns the enabled ones, the newest first.
  static const std::vector<rt::Ref<ParticleRenderer>>& GetRendererList();

  Rendering::CorvanePassEvent GetPassEvent() const { return m_PassEvent; }
  void SetPassEvent(Rendering::CorvanePassEvent event) { m_PassEvent = event; }
  int GetPassEventOffset() const { return m_PassEventOffset; }
  void SetPassEventOffset(int offset) { m_PassEventOffset = offset; }
  int GetMeshCount() const { return int(m_Meshes.size()); }
  const rt::Ref<rt::Mesh>& GetMesh(int index) const;
  int GetMaterialCount() const { return int(m_Materials.size()); }
  const rt::Ref<rt::Material>& GetMaterial(int index) const;

  const std::vector<rt::Ref<ParticleManager>>& GetManagers() const { return m_Managers; }
  // Returns how many particles it has in this frame, and 0 when they cannot be drawn.
  int GetNodeCount() const { return m_NodeCount; }
  // Waits for the jobs that make this frame's nodes and the box around them.
  void Complete() { std::exchange(m_AsyncHandle, {}).Complete(); }
  // These wait as well. The nodes are good until the next frame, or until the component is disabled.
  rt::Bounds GetBox();
  const std::vector<SubRenderer>& GetSubRenderers();

 protected:
  void OnEnabled() override;
  void OnLateFrame() override;
  void OnDisabled() override;

 private:
  bool UpdateInternal();
  bool ReadMeshes();
  bool CheckMaterials() const;
  void SortByMaterial();
  void ScheduleNodes();

  Rendering::CorvanePassEvent m_PassEvent = Rendering::CorvanePassEvent::BeforeRenderingOpaques;
  int m_PassEventOffset = 1;
  std::vector<rt::Ref<rt::Material>> m_Materials;
  std::vector<rt::Ref<rt::Mesh>> m_Meshes;
  std::vector<rt::Ref<ParticleManager>> m_Managers;
  int m_NodeCount = 0;

  // While m_AsyncHandle runs, these belong to its jobs.
  std::vector<SubRenderer> m_SubRenderers;
  std::vector<rt::Bounds> m_MeshBoxes;
  rt::Bounds m_Box;
  rt::JobHandle m_AsyncHandle;
};

}  // namespace Corvane::Particles
