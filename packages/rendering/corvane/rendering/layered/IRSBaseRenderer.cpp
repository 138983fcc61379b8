/*
 * Links the enabled layers into a list through weak references, so the list itself keeps no
 * component alive. Enabling puts a component at the head, disabling joins its two neighbours, and
 * destruction frees the combiner material.
 */
#include "rendering/corvane/rendering/layered/IRSBaseRenderer.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/ShapeExtensions.h"

namespace Corvane::Rendering {

RT_CLASS(IRSBaseRenderer, RT_BASES(rt::Behaviour), RT_FIELD(m_CombinerShader), RT_FIELD(m_Layer));

namespace {

rt::WeakRef<IRSBaseRenderer> m_Current;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { m_Current = {}; });

}  // namespace

rt::Ref<IRSBaseRenderer> IRSBaseRenderer::GetCurrent() { return m_Current.Lock(); }

void IRSBaseRenderer::OnCreated() { m_Renderer = GetComponent<rt::Renderer>(); }

void IRSBaseRenderer::OnEnabled() {
  m_Next = std::exchange(m_Current, rt::WeakRef(this));
  if (auto next = GetNext()) next->m_Previous = m_Current;
}

void IRSBaseRenderer::OnDisabled() {
  // Both neighbours are joined before this node's own links are cleared, because both steps read
  // them. With C, B, A in the list, disabling B gives A the previous C and C the next A.
  if (auto next = GetNext()) next->m_Previous = m_Previous;
  const rt::Ref<IRSBaseRenderer> previous = GetPrevious();
  (previous ? previous->m_Next : m_Current) = m_Next;
  m_Previous = m_Next = {};
}

void IRSBaseRenderer::OnDestroyed() { Core::Destroy(m_Combiner); }

bool IRSBaseRenderer::IsValid() { return bool(Core::Ensure(m_Combiner, m_CombinerShader, kHideAndDontSave)); }

rt::Bounds IRSBaseRenderer::GetClipBounds(const rt::Matrix4x4& clipMatrix) {
  const rt::Bounds box = m_Renderer->GetBounds();
  // Corners behind the eye have no place on the screen: a box that has some may cover all of it.
  const rt::Vector4 w = clipMatrix.GetRow(3);
  // The fourth row yields clip w for a point, so it serves as the plane through the eye. A box
  // wholly behind it gets zero size.
  const int side = BoundsExtension::PlaneTest(box, {w.XYZ(), w.w});
  if (side > 0) return Matrix4x4Extension::Multiply(clipMatrix, box);
  return {{}, side == 0 ? rt::Vector3::One() : rt::Vector3{}};
}

}  // namespace Corvane::Rendering
