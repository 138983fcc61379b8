#pragma once
#include "engine/graphics/Texture.h"
#include "engine/math/Color.h"
#include "engine/scene/Component.h"

namespace rt {

enum class LightType { Spot, Directional, Point };
RT_ENUM(LightType, Spot, Directional, Point)
enum class LightShadows { None, Hard, Soft };
RT_ENUM(LightShadows, None, Hard, Soft)
enum class ShadowResolution { FromSettings = -1, Low, Medium, High, VeryHigh };
RT_ENUM(ShadowResolution, FromSettings, Low, Medium, High, VeryHigh)
enum class LightBakeType { Mixed = 1, Baked = 2, Realtime = 4 };
RT_ENUM(LightBakeType, Mixed, Baked, Realtime)
enum class MixedLightingMode { IndirectOnly, Subtractive, Shadowmask };
RT_ENUM(MixedLightingMode, IndirectOnly, Subtractive, Shadowmask)

// Lights the scene along its object's forward axis, or from its place in all directions.
class Light : public Component {
  RT_OBJECT(Light)
 public:
  static const std::vector<Light*>& GetActive();

  LightType type = LightType::Point;
  Color color = Color::White();
  float intensity = 1;
  float range = 10;
  float spotAngle = 30;  // of the whole cone, in degrees

  // The rest is for pipelines that know what to do with it; the simple one does not.
  float innerSpotAngle = 21.8f;
  uint32_t renderingLayerMask = 1;
  Ref<Texture> cookie;    // a picture that the light shines through
  float cookieSize = 10;  // of a directional light's cookie, in units
  LightShadows shadows = LightShadows::None;
  ShadowResolution shadowResolution = ShadowResolution::FromSettings;
  float shadowStrength = 1, shadowBias = 0.05f, shadowNormalBias = 0.4f, shadowNearPlane = 0.2f;
  LightBakeType bakeType = LightBakeType::Realtime;
  MixedLightingMode mixedLightingMode = MixedLightingMode::IndirectOnly;
  int occlusionMaskChannel = -1;

 protected:
  void Enter() override;
  void Leave() override;
};

}  // namespace rt
