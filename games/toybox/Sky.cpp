#include "games/toybox/Sky.h"

#include "engine/core/Describe.h"
#include "engine/render/RenderContext.h"

namespace Toybox {

void Sky::OnEnabled() { rt::RenderSettings::Get().skybox = material; }
void Sky::OnDisabled() {
  if (rt::RenderSettings::Get().skybox == material) rt::RenderSettings::Get().skybox = nullptr;
}

RT_CLASS(Sky, RT_BASES(rt::Component), RT_FIELD(material));

}  // namespace Toybox
