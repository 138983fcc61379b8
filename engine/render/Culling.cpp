#include "engine/render/Culling.h"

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
    float reach = std::abs(plane.normal.x) * b.extents.x + std::abs(plane.normal.y) * b.extents.y + std::abs(plane.normal.z) * b.extents.z;
    if (!(plane.DistanceTo(b.center) >= -reach)) return false;  // nor is anything seen that is at no place at all
  }
  return true;
}
bool Frustum::Touches(Vector3 center, float radius) const {
  return std::all_of(_planes.begin(), _planes.end(), [&](const Plane& plane) { return plane.DistanceTo(center) >= -radius; });
}

CullingResults Cull(const Ref<Camera>& camera) {
  CullingResults result{camera, {}, {}};
  Frustum frustum(camera->GetProjectionMatrix() * camera->GetWorldToCameraMatrix());
  for (Renderer* renderer : Renderer::GetActive()) {
    bool inMask = static_cast<uint32_t>(camera->GetCullingMask()) >> renderer->GetSceneObject()->GetLayer() & 1;
    if (inMask && renderer->IsSeenBy(*camera) && frustum.Touches(renderer->GetBounds())) result.renderers.push_back(renderer);
  }

  Vector3 eye = camera->GetTransform()->GetPosition();
  std::vector<std::pair<float, VisibleLight>> lights;
  for (Light* light : Light::GetActive()) {
    const Matrix4x4& place = light->GetTransform()->GetLocalToWorldMatrix();
    bool everywhere = light->type == LightType::Directional;
    if (!everywhere && !frustum.Touches(place.GetPosition(), light->range)) continue;
    float strength = light->intensity * std::max({light->color.r, light->color.g, light->color.b});
    if (strength <= 0) continue;
    float distance = Distance(eye, place.GetPosition());
    float rank = everywhere ? 1e9f + strength : strength * light->range / (1 + distance);
    Color color = light->color * light->intensity;
    color.a = light->color.a;
    lights.push_back({rank, {light, light->type, color, light->range, light->spotAngle, place}});
  }
  std::sort(lights.begin(), lights.end(), [](auto& a, auto& b) { return a.first > b.first; });
  for (auto& [rank, light] : lights) result.lights.push_back(std::move(light));
  return result;
}

}  // namespace rt
