#pragma once
#include "engine/render/Culling.h"

// Turns lights into the numbers that shaders read. Angles are those of whole cones, in degrees.
namespace Corvane::Rendering::LightingHelper {

// Swaps the scene's sun, or else the brightest directional light, to the front of the map. Entries on the way that name
// no visible light become -1.
void SetSunLightAtFirst(std::span<int> indexMap, std::span<const rt::VisibleLight> visibleLights,
                        std::span<const rt::Ref<rt::Light>> lights);

// Returns the place and the range, or a directional light's direction and 0. Here and in GetLightDirection, the
// direction of a visible light points towards it, and that of a component the way it shines.
rt::Vector4 GetLightPosition(const rt::VisibleLight& light);
rt::Vector4 GetLightPosition(const rt::Light& light);
// These four are folded into two numbers.
rt::Vector2 GetLightDirection(const rt::VisibleLight& light);
rt::Vector2 GetLightDirection(const rt::Light& light);
rt::Vector2 GetLightUpDirection(const rt::VisibleLight& light);
rt::Vector2 GetLightUpDirection(const rt::Light& light);
rt::Color GetLightColor(const rt::VisibleLight& light);
rt::Color GetLightColor(const rt::Light& light);
// Returns 1 / range squared, the constant, and the scale and offset from the cosine of the angle to the cone's fading.
// A negative inner angle stands for a cone three quarters as wide.
rt::Vector4 GetLightAttenuation(const rt::VisibleLight& light, float constant, float innerSpotAngle);
rt::Vector4 GetLightAttenuation(const rt::Light& light, float constant, float innerSpotAngle);

// These turn the depth and the normal bias from texels of a shadow map with that side into units.
void ComputeDirectionalShadowBias(rt::Vector2& bias, const rt::Matrix4x4& projection, int resolution, bool soft);
void ComputeSpotShadowBias(rt::Vector2& bias, float spotAngle, float range, int resolution, bool soft);
// Returns by how many degrees a cube's face is widened, so that filtering at its edge stays inside it.
float ComputePointShadowBias(int resolution, bool soft);

struct BakedLightingInfo {
  int occlusionChannel = -1;
  rt::MixedLightingMode mode = rt::MixedLightingMode::IndirectOnly;
};
BakedLightingInfo GetBakedLightingInfo(const rt::Ref<rt::Light>& light);

}  // namespace Corvane::Rendering::LightingHelper

namespace Corvane::VisibleLightExtension {
// Returns the centre and the radius of what the light reaches; all zero for a directional light.
rt::Vector4 GetBoundingSphere(const rt::VisibleLight& light);
}  // namespace Corvane::VisibleLightExtension
