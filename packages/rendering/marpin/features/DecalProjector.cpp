#include "rendering/marpin/features/DecalProjector.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/scene/Transform.h"
#include "rendering/corvane/debug/GizmosHelper.h"

namespace Marpin::Rendering {

RT_CLASS(DecalProjector, RT_BASES(rt::Behaviour, rt::IEditorHooks), RT_FIELD(m_Width), RT_FIELD(m_Height),
         RT_FIELD(m_Distance), RT_FIELD(m_FadeOff), RT_FIELD(m_NormalFade), RT_FIELD(m_NormalCutOff),
         RT_FIELD(m_NormalFadeOff), RT_FIELD(m_Pivot), RT_FIELD(m_Material));

namespace {

std::vector<rt::Ref<DecalProjector>> Projectors;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { std::exchange(Projectors, {}); });

}  // namespace

const std::vector<rt::Ref<DecalProjector>>& DecalProjector::GetProjectors() { return Projectors; }

void DecalProjector::OnEnabled() {
  UpdateLocation();
  Projectors.emplace_back(this);
}

void DecalProjector::OnDisabled() { std::erase(Projectors, rt::Ref(this)); }

rt::Bounds DecalProjector::GetLocalBox() const {
  const rt::Vector3 size{m_Width, m_Height, m_Distance};
  return rt::Bounds::FromSize(m_Pivot * size, size);
}

void DecalProjector::UpdateLocation() {
  const rt::Bounds box = GetLocalBox();
  const rt::Matrix4x4& toWorld = GetTransform()->GetLocalToWorldMatrix();
  m_LocalToWorld = toWorld * rt::Matrix4x4::TRS(box.center, rt::Quaternion::Identity(), box.GetSize());
  m_Bounds = rt::TransformBounds(toWorld, box);
}

void DecalProjector::OnDrawGizmosSelected() {
  if (std::min({m_Width, m_Height, m_Distance}) < 1e-6f) return;
  const rt::Bounds box = GetLocalBox();
  const rt::Transform& place = *GetTransform();
  ::Corvane::GizmosHelper::Draw(
      {{}, box.extents}, rt::Matrix4x4::TRS(place.TransformPoint(box.center), place.GetRotation(), rt::Vector3::One()));
}

}  // namespace Marpin::Rendering
