#include "engine/render/Light.h"

#include "engine/core/Describe.h"

namespace rt {

static std::vector<Light*> active;

void Light::Enter() { active.push_back(this); }
void Light::Leave() { std::erase(active, this); }
const std::vector<Light*>& Light::GetActive() { return active; }

RT_CLASS(Light, RT_BASES(Component), RT_FIELD(type), RT_FIELD(color), RT_FIELD(intensity), RT_FIELD(range),
         RT_FIELD(spotAngle), RT_FIELD(innerSpotAngle), RT_FIELD(renderingLayerMask), RT_FIELD(cookie),
         RT_FIELD(cookieSize), RT_FIELD(shadows), RT_FIELD(shadowResolution), RT_FIELD(shadowStrength),
         RT_FIELD(shadowBias), RT_FIELD(shadowNormalBias), RT_FIELD(shadowNearPlane), RT_FIELD(bakeType),
         RT_FIELD(mixedLightingMode), RT_FIELD(occlusionMaskChannel));

}  // namespace rt
