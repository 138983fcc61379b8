#include "engine/render/Culling.h"

#include "engine/core/StateReset.h"

namespace rt {

Frustum::Frustum(const Matrix4x4& m) {
  for (int i = 0; i < 6; ++i) {
    Vector4 row = i % 2 ? m.GetRow(3) - m.GetRow(i / 2) : m.GetRow(3) + m.GetRow(i / 2);
    float length = row.XYZ().Magnitude();
    _planes[i] = length > 0 ? Plane{row.XYZ() / length, row.w / length} : Plane{{}, 0};
  }
}

bool Frustum::Touches(const Bounds& b) const {
  for (const Plane& plane : _planes) {
    float reach = std::abs(plane.normal.x) * b.extents.x + std::abs(plane.normal.y) * b.extents.y +
                  std::abs(plane.normal.z) * b.extents.z;
    if (!(plane.DistanceTo(b.center) >= -reach)) return false;  // nor is anything seen that is at no place at all
  }
  return true;
}
bool Frustum::Touches(Vector3 center, float radius) const {
  return std::all_of(_planes.begin(), _planes.end(),
                     [&](const Plane& plane) { return plane.DistanceTo(center) >= -radius; });
}

bool VisibleLight::Reaches(const Bounds& b) const {
  if (type == LightType::Directional) return true;
  Vector3 to = localToWorld.GetPosition() - b.center;
  Vector3 gap{std::max(std::abs(to.x) - b.extents.x, 0.0f), std::max(std::abs(to.y) - b.extents.y, 0.0f),
              std::max(std::abs(to.z) - b.extents.z, 0.0f)};
  return Dot(gap, gap) <= range * range;
}

std::optional<CullingParameters> CullingParameters::Of(const Ref<Camera>& camera) {
  if (!camera || camera->GetPixelWidth() < 1 || camera->GetPixelHeight() < 1) return {};
  if (camera->GetNearClipPlane() == camera->GetFarClipPlane()) return {};
  return CullingParameters{camera, static_cast<uint32_t>(camera->GetCullingMask()), camera->GetFarClipPlane(), -1,
                           kShadowCasters};
}

void CullingResults::Clear() {
  camera = nullptr;
  renderers.clear();
  lights.clear();
  lightIndexMap.clear();
  shadowCasters.clear();
}

static Color FinalColorOf(const Light& light) {
  Color color = light.color;
  if (PipelineSwitches::Get().lightsUseLinearIntensity)
    color = {GammaToLinear(color.r), GammaToLinear(color.g), GammaToLinear(color.b), color.a};
  return color * Color{light.intensity, light.intensity, light.intensity, 1};
}

static void CullLights(const Frustum& frustum, int most, CullingResults& results) {
  const Vector3 eye = results.camera->GetTransform()->GetPosition();
  auto rankOf = [&](const VisibleLight& light) {
    float strength = std::max({light.finalColor.r, light.finalColor.g, light.finalColor.b});
    bool everywhere = light.type == LightType::Directional;
    return std::pair(everywhere, everywhere
                                     ? strength
                                     : strength * light.range / (1 + Distance(eye, light.localToWorld.GetPosition())));
  };
  for (Light* light : Light::GetActive()) {
    const Matrix4x4& place = light->GetTransform()->GetLocalToWorldMatrix();
    if (light->type != LightType::Directional && !frustum.Touches(place.GetPosition(), light->range)) continue;
    VisibleLight visible{light, light->type, FinalColorOf(*light), light->range, light->spotAngle, place};
    const auto rank = rankOf(visible);
    if (!(rank.second > 0)) continue;
    results.lights.insert(std::ranges::upper_bound(results.lights, rank, std::greater(), rankOf), std::move(visible));
  }
  if (most >= 0 && std::ssize(results.lights) > most) results.lights.resize(most);
  results.lightIndexMap.resize(results.lights.size());
  std::iota(results.lightIndexMap.begin(), results.lightIndexMap.end(), 0);
}

void Cull(const CullingParameters& parameters, CullingResults& results) {
  results.Clear();
  const Ref<Camera>& camera = results.camera = parameters.camera;
  if (!camera) return;
  results.shadowDistance = parameters.shadowDistance;
  const Frustum frustum(camera->GetProjectionMatrix() * camera->GetWorldToCameraMatrix());
  CullLights(frustum, parameters.maximumVisibleLights, results);
  auto castsShadows = [](const VisibleLight& visible) { return visible.light->shadows != LightShadows::None; };
  const bool needsCasters =
      parameters.options & CullingParameters::kShadowCasters && std::ranges::any_of(results.lights, castsShadows);
  auto look = [&](Renderer& renderer) {
    if (!(parameters.cullingMask >> renderer.GetSceneObject()->GetLayer() & 1) || !renderer.IsSeenBy(*camera)) return;
    const Bounds bounds = renderer.GetBounds();
    if (frustum.Touches(bounds)) results.renderers.push_back(&renderer);
    if (needsCasters && renderer.castsShadows) results.shadowCasters.push_back({&renderer, bounds});
  };
  // One that fails costs its own picture alone. By index: who hears of that may make others.
  const std::vector<Renderer*>& active = Renderer::GetActive();
  for (size_t i = 0; i < active.size(); ++i) Guarded([&] { look(*active[i]); }, active[i]);
}

CullingResults Cull(const Ref<Camera>& camera) {
  CullingResults results;
  Cull({camera, static_cast<uint32_t>(camera->GetCullingMask())}, results);
  return results;
}

PipelineSwitches& PipelineSwitches::Get() {
  static PipelineSwitches switches;
  return switches;
}
static const StateReset reset(Until::ProcessEnds, [] { PipelineSwitches::Get() = {}; });

}  // namespace rt
