#include "engine/render/Light.h"

#include "engine/core/Describe.h"

namespace rt {

static std::vector<Light*> active;

void Light::Enter() { active.push_back(this); }
void Light::Leave() { std::erase(active, this); }
const std::vector<Light*>& Light::GetActive() { return active; }

}  // namespace rt

RT_CLASS(rt::Light, RT_BASES(rt::Component), RT_FIELD(type), RT_FIELD(color), RT_FIELD(intensity), RT_FIELD(range),
         RT_FIELD(spotAngle));
