/*
 * Converts lights, whether culled or scene components, into packed values for shaders, and shadow
 * biases from texels into world units. The overloads of position and attenuation gather their
 * fields and hand them to one shared function, so both kinds of light go through the same
 * formulas. Nothing is kept between calls: the index map and the biases are changed in place
 * through the caller's span or reference.
 */
#include "rendering/corvane/rendering/lighting/LightingHelper.h"

#include "engine/render/RenderContext.h"
#include "rendering/corvane/core/VectorExtensions.h"
#include "rendering/corvane/math/LightShapes.h"

namespace Corvane::Rendering::LightingHelper {
namespace {

using Vector3Extension::PackOctQuadEncode;
constexpr float kSoftSpread = 2.5f;

rt::Vector3 Backwards(const rt::VisibleLight& light) { return -light.localToWorld.GetColumn(2).XYZ().Normalized(); }

// A w of 0 marks a directional light, so the range of the others is kept above 0 even when it is
// set to 0.
rt::Vector4 PositionOf(rt::LightType type, rt::Vector3 place, rt::Vector3 direction, float range) {
  if (type == rt::LightType::Directional) return {direction.x, direction.y, direction.z, 0};
  return {place.x, place.y, place.z, std::max(range, 1e-6f)};
}

// The cone fades by cos(angle) * scale + offset, which is 0 at the outer edge and 1 at the inner.
// Cones of 90 and 60 degrees have half-angle cosines of 0.707 and 0.866, so the scale is about
// 6.29 and the offset about -4.45. The other types get scale 0 and offset 1, which is no fading by
// angle.
rt::Vector4 AttenuationOf(rt::LightType type, float range, float spotAngle, float constant, float innerSpotAngle) {
  if (type == rt::LightType::Directional) return {0, 0, 0, 1};
  const float byRange = 1 / std::max(range * range, 1e-12f);
  if (type == rt::LightType::Point) return {byRange, constant, 0, 1};
  const float outer = spotAngle / 2 * rt::kDegToRad;
  // The three quarters apply to the tangent: an outer half angle of 45 degrees gives atan(0.75),
  // about 36.9.
  const float inner = innerSpotAngle >= 0 ? innerSpotAngle / 2 * rt::kDegToRad : std::atan(std::tan(outer) * 0.75f);
  const float scale = 1 / std::max(std::cos(inner) - std::cos(outer), 0.001f);
  return {byRange, constant, scale, -std::cos(outer) * scale};
}

}  // namespace

void SetSunLightAtFirst(std::span<int> indexMap, std::span<const rt::VisibleLight> visibleLights,
                        std::span<const rt::Ref<rt::Light>> lights) {
  if (indexMap.empty()) return;
  int* chosen = &indexMap[0];
  float brightest = 0;
  for (int& entry : indexMap) {
    // The cast turns a negative entry into a huge number, so one test catches both ends of the
    // range.
    if (size_t(entry) >= std::min(visibleLights.size(), lights.size())) entry = -1;
    // Without the null test, an unset sun would match an empty light on the next line.
    if (entry < 0 || !lights[entry]) continue;
    // The sun wins whatever its type or brightness, and the entries after it stay unchecked.
    if (lights[entry] == rt::RenderSettings::Get().sun) return std::swap(indexMap[0], entry);
    // The strict comparison starts from 0, so a light without intensity is not chosen, and of
    // equals the first stays.
    if (visibleLights[entry].type != rt::LightType::Directional || !(lights[entry]->intensity > brightest)) continue;
    brightest = lights[entry]->intensity;
    chosen = &entry;
  }
  std::swap(indexMap[0], *chosen);
}

rt::Vector4 GetLightPosition(const rt::VisibleLight& light) {
  return PositionOf(light.type, light.localToWorld.GetPosition(), Backwards(light), light.range);
}
rt::Vector4 GetLightPosition(const rt::Light& light) {
  return PositionOf(light.type, light.GetTransform()->GetPosition(), light.GetTransform()->GetForward(), light.range);
}
rt::Vector2 GetLightDirection(const rt::VisibleLight& light) { return PackOctQuadEncode(Backwards(light)); }
rt::Vector2 GetLightDirection(const rt::Light& light) { return PackOctQuadEncode(light.GetTransform()->GetForward()); }
rt::Vector2 GetLightUpDirection(const rt::VisibleLight& light) {
  return PackOctQuadEncode(light.localToWorld.GetColumn(1).XYZ());
}
rt::Vector2 GetLightUpDirection(const rt::Light& light) { return PackOctQuadEncode(light.GetTransform()->GetUp()); }
rt::Color GetLightColor(const rt::VisibleLight& light) { return light.finalColor; }
rt::Color GetLightColor(const rt::Light& light) { return light.color * light.intensity; }
rt::Vector4 GetLightAttenuation(const rt::VisibleLight& light, float constant, float innerSpotAngle) {
  return AttenuationOf(light.type, light.range, light.spotAngle, constant, innerSpotAngle);
}
rt::Vector4 GetLightAttenuation(const rt::Light& light, float constant, float innerSpotAngle) {
  return AttenuationOf(light.type, light.range, light.spotAngle, constant, innerSpotAngle);
}

void ComputeDirectionalShadowBias(rt::Vector2& bias, const rt::Matrix4x4& projection, int resolution, bool soft) {
  // An orthographic projection has 2 / width in its first cell. A value of 0.1 means 20 units, so
  // at 1024 texels one texel is about 0.0195 units, or 0.049 when soft. The bias is overwritten,
  // so a second call would scale it twice.
  const float texel = 2 / projection.At(0, 0) / resolution * (soft ? kSoftSpread : 1);
  bias = {-bias.x * texel, bias.y * texel};
}
void ComputeSpotShadowBias(rt::Vector2& bias, float spotAngle, float range, int resolution, bool soft) {
  const float texel = std::tan(spotAngle / 2 * rt::kDegToRad) * range / resolution;
  bias = {-bias.x * texel * (soft ? kSoftSpread : 1), bias.y * texel};
}
float ComputePointShadowBias(int resolution, bool soft) {
  return (std::atan(1 + (soft ? 5.0f : 1.0f) / resolution) - 0.7853982f) * 286.4789f;
}

BakedLightingInfo GetBakedLightingInfo(const rt::Ref<rt::Light>& light) {
  if (!light || light->bakeType == rt::LightBakeType::Realtime) return {};
  const int channel = light->occlusionMaskChannel;
  // A fully baked light keeps its mixed mode but gets channel -1, as does a mixed one whose
  // channel is not 0 to 3.
  const bool hasChannel = light->bakeType == rt::LightBakeType::Mixed && channel >= 0 && channel <= 3;
  return {hasChannel ? channel : -1, light->mixedLightingMode};
}

}  // namespace Corvane::Rendering::LightingHelper

rt::Vector4 Corvane::VisibleLightExtension::GetBoundingSphere(const rt::VisibleLight& light) {
  if (light.type == rt::LightType::Directional) return {};
  if (light.type == rt::LightType::Spot) return Math::Spot(light).GetSphere();
  const rt::Vector3 place = light.localToWorld.GetPosition();
  return {place.x, place.y, place.z, light.range};
}
