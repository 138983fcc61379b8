#include "engine/render/Shadows.h"

namespace rt {
namespace {

const VisibleLight* Find(const CullingResults& visible, int index) {
  return visible.camera && static_cast<size_t>(index) < visible.lights.size() ? &visible.lights[index] : nullptr;
}

Matrix4x4 ViewFrom(Vector3 position, Quaternion rotation) {
  return Matrix4x4::TRS(position, rotation, {1, 1, -1}).Inverse();
}

Vector4 Sphere(Vector3 center, float radius) { return {center.x, center.y, center.z, radius}; }

// Around what the camera sees between the two distances. Its size does not change while the camera turns.
Vector4 SphereAroundSlice(const Camera& camera, float near, float far) {
  auto corner = [&](float distance) { return camera.ViewportToWorldPoint({1, 1, distance}); };
  Vector3 front = camera.ViewportToWorldPoint({0.5f, 0.5f, near}),
          back = camera.ViewportToWorldPoint({0.5f, 0.5f, far});
  float small = Distance(corner(near), front), large = Distance(corner(far), back),
        length = std::max(far - near, 1e-4f);
  float share = std::min(0.5f + (large * large - small * small) / (2 * length * length), 1.0f);
  Vector3 center = front + (back - front) * share;
  float radius = std::max(Distance(center, corner(near)), Distance(center, corner(far)));
  return Sphere(center, std::ceil(radius * 64) / 64);
}

ShadowSplit PerspectiveSplit(const VisibleLight& light, Quaternion rotation, float fieldOfView) {
  float far = std::max(light.range, 1e-3f);
  float near = std::clamp(light.light->shadowNearPlane, far * 1e-3f, far / 2);
  Vector3 position = light.localToWorld.GetPosition();
  return {ViewFrom(position, rotation), Matrix4x4::Perspective(std::clamp(fieldOfView, 1.0f, 179.0f), 1, near, far),
          Sphere(position, far)};
}

}  // namespace

std::optional<Bounds> GetShadowCasterBounds(const CullingResults& visible, int lightIndex) {
  const VisibleLight* light = Find(visible, lightIndex);
  if (!light || !light->light || light->light->shadows == LightShadows::None) return {};
  float distance = Distance(visible.camera->GetTransform()->GetPosition(), light->localToWorld.GetPosition());
  if (light->type != LightType::Directional && distance - light->range > visible.shadowDistance) return {};
  std::optional<Bounds> all;
  for (const ShadowCaster& caster : visible.shadowCasters) {
    if (!light->Reaches(caster.bounds)) continue;
    if (!all) all = caster.bounds;
    all->Encapsulate(caster.bounds);
  }
  return all;
}

std::optional<ShadowSplit> ComputeDirectionalShadow(const CullingResults& visible, int lightIndex, int cascade,
                                                    int count, Vector3 shares, int resolution, float nearPlaneOffset) {
  const VisibleLight* light = Find(visible, lightIndex);
  if (!light || cascade < 0 || cascade >= count || count > 4 || resolution < 3) return {};
  const Camera& camera = *visible.camera;
  const float ends[] = {0, shares.x, shares.x + shares.y, shares.x + shares.y + shares.z};
  auto distanceAt = [&](int border) {
    float near = camera.GetNearClipPlane(), share = border == count ? 1 : std::clamp(ends[border], 0.0f, 1.0f);
    return near + std::max(visible.shadowDistance - near, 0.0f) * share;
  };
  const Vector4 sphere = SphereAroundSlice(camera, distanceAt(cascade), distanceAt(cascade + 1));

  const Matrix4x4 view = ViewFrom({}, light->localToWorld.GetRotation());
  const Vector3 center = view.MultiplyPoint3x4(sphere.XYZ());
  // One texel more on each side leaves room for the rounding.
  const float texel = 2 * sphere.w / (resolution - 2), half = sphere.w + texel;
  const float x = std::round(center.x / texel) * texel, y = std::round(center.y / texel) * texel;
  // What stands between the light and the sphere casts its shadow into it.
  float near = -center.z - sphere.w;
  if (auto casters = GetShadowCasterBounds(visible, lightIndex))
    near = std::min(near, -TransformBounds(view, *casters).Max().z);
  return ShadowSplit{
      view, Matrix4x4::Ortho(x - half, x + half, y - half, y + half, near - nearPlaneOffset, -center.z + sphere.w),
      sphere};
}

std::optional<ShadowSplit> ComputeSpotShadow(const CullingResults& visible, int lightIndex) {
  const VisibleLight* light = Find(visible, lightIndex);
  if (!light) return {};
  return PerspectiveSplit(*light, light->localToWorld.GetRotation(), light->spotAngle);
}

std::optional<ShadowSplit> ComputePointShadow(const CullingResults& visible, int lightIndex, int face,
                                              float fieldOfViewBias) {
  const Vector3 forward[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
  const Vector3 up[] = {{0, 1, 0}, {0, 1, 0}, {0, 0, -1}, {0, 0, 1}, {0, 1, 0}, {0, 1, 0}};
  const VisibleLight* light = Find(visible, lightIndex);
  if (!light || face < 0 || face > 5) return {};
  ShadowSplit split = PerspectiveSplit(*light, Quaternion::LookRotation(forward[face], up[face]), 90 + fieldOfViewBias);
  split.view.SetRow(1, split.view.GetRow(1) * -1);
  return split;
}

}  // namespace rt
