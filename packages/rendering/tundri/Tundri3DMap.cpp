/*
 * Registers the fields and properties of the map, its elements, the wind field and the tuft handle
 * with the engine, and draws the size of a wind field while its object is selected.
 */
#include "rendering/tundri/Tundri3DMap.h"

#include "engine/core/Describe.h"
#include "engine/render/Gizmos.h"
#include "rendering/corvane/debug/GizmosHelper.h"

namespace Kestrum::Tundri3D {

RT_CLASS(Tundri3DMap::Element, RT_FIELD(position), RT_FIELD(rotation), RT_FIELD(color), RT_FIELD(lightmap),
         RT_FIELD(meshIndex));
RT_CLASS(Tundri3DMap, RT_BASES(rt::DataAsset), RT_FIELD(ElementSpace), RT_FIELD(Meshes), RT_FIELD(Elements),
         RT_FIELD(Version));
RT_CLASS(Tundri3DWindField, RT_BASES(rt::Component, rt::IEditorHooks), RT_FIELD(m_Radius), RT_PROPERTY(Radius));
RT_CLASS(Tundri3DElement, RT_BASES(rt::Component), RT_FIELD(m_BaseColor),
         RT_FIELD(m_MapIndex).Hidden().With(rt::Serialized), RT_PROPERTY(BaseColor));

}  // namespace Kestrum::Tundri3D

void Kestrum::Tundri3D::Tundri3DWindField::OnDrawGizmosSelected() {
  rt::Gizmos::Get().color = {0.2f, 0.2f, 1, 0.5f};
  const auto [x, y, z] = ::Corvane::Math::Coordinates::identity;
  // Moving the axes on by one place gives three planes at right angles. They come from the
  // identity, so the object's own rotation does not show.
  for (const ::Corvane::Math::Coordinates& plane : {::Corvane::Math::Coordinates{x, y, z}, {y, z, x}, {z, x, y}})
    ::Corvane::GizmosHelper::Draw(GetTransform()->GetPosition(), plane, {{m_Radius, m_Radius}}, 33);
}
