#include "engine/core/Describe.h"
#include "engine/graphics/Material.h"
#include "engine/render/RenderContext.h"
#include "engine/scene/Component.h"

namespace Toybox {

// What lies behind a scene while it is there.
class Sky : public rt::Component {
  RT_OBJECT(Sky)
  rt::Ref<rt::Material> material;

 private:
  void OnEnabled() override { rt::RenderSettings::Get().skybox = material; }

  void OnDisabled() override {
    if (rt::RenderSettings::Get().skybox == material) rt::RenderSettings::Get().skybox = nullptr;
  }
};
RT_CLASS(Sky, RT_BASES(rt::Component), RT_FIELD(material));

}  // namespace Toybox
