#pragma once
#include "engine/graphics/CommandBuffer.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"

namespace rt {

// A glow that a camera's lens makes around this object, usually a light. Pipelines draw it after the scene.
class LensFlare : public Component {
  RT_OBJECT(LensFlare)
  // Returns the flares that are active and enabled.
  static const std::vector<LensFlare*>& GetActive();

  // Returns how much of the light shines in the direction, from 0 to 1. The light may be absent.
  using Attenuation = float (*)(const Ref<Light>& light, const Camera& camera, Vector3 direction);
  // Draws a full-screen triangle for each flare in front of the camera into the bound target. The material's first pass
  // gets "_FlareTex", "_FlareColorValue", "_FlareData0" (the flare's middle and its half size, in clip coordinates) and
  // "_FlareData1" (x: the depth of its object's front as a depth texture has it).
  static void DrawAll(CommandBuffer& commands, const Ref<Material>& material, const Camera& camera,
                      Attenuation attenuation);

  Ref<Texture> texture;
  Color color = Color::White();
  float size = 0.3f;  // as a share of the picture's height

 protected:
  void Enter() override;
  void Leave() override;
};

}  // namespace rt
