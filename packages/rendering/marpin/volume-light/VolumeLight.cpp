#include "rendering/marpin/volume-light/VolumeLight.h"

#include "engine/core/Describe.h"
#include "engine/render/Light.h"
#include "engine/scene/SceneObject.h"
#include "rendering/corvane/math/Algorithm.h"

namespace Marpin::Rendering {

RT_CLASS(VolumeLight, RT_BASES(rt::Behaviour), RT_FIELD(m_Alpha), RT_FIELD(m_NearRadius), RT_FIELD(m_Scatter),
         RT_FIELD(m_Density), RT_FIELD(m_DensityNoise2D), RT_FIELD(m_DensityNoiseTilling),
         RT_FIELD(m_DensityNoiseVelocity), RT_FIELD(m_DensityNoiseStrength), RT_FIELD(m_AngleFade),
         RT_FIELD(m_DistanceFade), RT_FIELD(m_IgnoreInside));

void VolumeLight::OnEnabled() {
  m_Mesh = rt::New<rt::Mesh>();
  m_Mesh->SetName(GetSceneObject()->GetName() + "_VolumeLightMesh");
}

void VolumeLight::OnDisabled() {
  rt::Destroy(std::exchange(m_Mesh, nullptr));
  m_MeshCone = {};
}

void VolumeLight::OnLateFrame() {
  const rt::Ref<rt::Light> light = GetComponent<rt::Light>();
  if (!light || light->type != rt::LightType::Spot) return;
  m_Cone = {*light, m_NearRadius};
  if (m_IgnoreInside && m_Cone != m_MeshCone) RebuildMesh();

  // An inner cone as wide as the outer one would leave no room to fade in.
  const float outer = light->spotAngle * rt::kDegToRad,
              inner = std::min(light->innerSpotAngle * rt::kDegToRad, outer * 0.99f);
  const rt::Vector2 rim = ::Corvane::Math::Algorithm::ConeAngleAttenuationParams(inner, outer, m_AngleFade);
  const rt::Vector3 up = GetTransform()->GetUp();
  const rt::Color color = light->color;
  m_Params0 = {light->intensity * m_Alpha * color.a, m_Density, m_NearRadius / std::tan(outer / 2), 1 - m_Scatter};
  m_Params1 = {rim.x, rim.y, up.x, up.y};
  m_Params2 = {m_DensityNoiseTilling.x, m_DensityNoiseTilling.y, m_DensityNoiseVelocity.x, m_DensityNoiseVelocity.y};
  m_Color = {color.r, color.g, color.b, up.z};
}

void VolumeLight::RebuildMesh() {
  constexpr int kSides = 8;
  rt::Vector3 vertices[2 * kSides + 4];
  int indices[12 * kSides];
  m_Cone.CreateMesh(vertices, indices, kSides, true);
  m_Mesh->Clear();
  m_Mesh->SetVertices(vertices);
  m_Mesh->SetTriangles(indices);
  m_Mesh->RecalculateBounds();
  m_MeshCone = m_Cone;
}

}  // namespace Marpin::Rendering
