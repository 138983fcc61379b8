/*
 * Registers the components of the older fur and fills in two of them. A Tundri takes its height
 * and material from the mesh and renderer beside it when it starts. A TundriAttacher bakes its
 * skinned mesh when first asked in a frame and answers later calls in that frame from the same
 * result.
 */
#include "rendering/tundri/groups/Tundri.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"

namespace Kestrum::Tundri {

RT_CLASS(BaseTundri, RT_BASES(rt::Behaviour), RT_FIELD(Mixer), RT_FIELD(Strength));
RT_CLASS(Tundri, RT_BASES(BaseTundri), RT_FIELD(Offset), RT_FIELD(Mat), RT_FIELD(AttachIndex),
         RT_FIELD(AttachPosition));
RT_CLASS(TundriAttacher, RT_BASES(rt::Component));
RT_CLASS(TundriSway, RT_BASES(rt::Behaviour), RT_FIELD(m_Speed), RT_FIELD(m_Strength), RT_FIELD(m_PressStrength),
         RT_FIELD(m_PressSpeed), RT_PROPERTY(Speed), RT_PROPERTY(Strength), RT_PROPERTY(PressStrength),
         RT_PROPERTY(PressSpeed));

void Tundri::OnStarted() {
  if (const auto filter = GetComponent<rt::MeshFilter>(); filter && filter->mesh)
    Offset = filter->mesh->GetBounds().center.y;
  if (const auto renderer = GetComponent<rt::Renderer>()) Mat = renderer->GetMaterial();
}

void TundriAttacher::OnCreated() {
  m_Mesh = rt::New<rt::Mesh>();
  m_Mesh->SetName("Tundri Attacher");
  m_Renderer = GetComponent<rt::SkinnedMeshRenderer>();
}
void TundriAttacher::OnDisabled() {
  // Forgetting the frame as well makes the next request bake again, even within the same frame.
  m_Surface = {};
  m_FrameCount = -1;
}
void TundriAttacher::OnDestroyed() {
  m_IsDestoryd = true;
  rt::DestroyImmediate(m_Mesh);
}

void TundriAttacher::Ensure() {
  // Both getters come through here, so whichever is called first in a frame pays for the bake.
  // Without a renderer the surface stays empty.
  if (!m_Mesh || !m_Renderer || m_FrameCount == rt::Time::GetFrameCount()) return;
  m_FrameCount = rt::Time::GetFrameCount();
  m_Renderer->BakeMesh(*m_Mesh);
  m_Surface = Tundri3D::Surface(*m_Mesh);
}
const Tundri3D::Surface& TundriAttacher::GetSurface() {
  Ensure();
  return m_Surface;
}
const rt::Ref<rt::Mesh>& TundriAttacher::GetMesh() {
  Ensure();
  return m_Mesh;
}

}  // namespace Kestrum::Tundri
