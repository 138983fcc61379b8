#pragma once
#include "engine/graphics/Material.h"
#include "engine/scene/Component.h"

namespace Toybox {

// What lies behind a scene while it is there.
class Sky : public rt::Component {
  RT_OBJECT(Sky)
  rt::Ref<rt::Material> material;

 protected:
  void OnEnabled() override;
  void OnDisabled() override;
};

}  // namespace Toybox
