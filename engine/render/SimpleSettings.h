#pragma once
#include "engine/graphics/Material.h"
#include "engine/scene/Component.h"

// Settings that only the engine's own simple renderer follows.
namespace rt {

// Gives the camera beside it a sky of its own, in place of that of the RenderSettings.
class Skybox : public Component {
  RT_OBJECT(Skybox)
  Ref<Material> material;
};

struct LightQuality {
  // So many of the strongest lights are worked out for every pixel, the others only at the corners of triangles.
  static inline int pixelLightCount = 8;
};

}  // namespace rt
