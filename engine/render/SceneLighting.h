#pragma once
#include "engine/graphics/Texture.h"
#include "engine/math/Color.h"
#include "engine/scene/Scene.h"

namespace rt {

enum class LightmapsMode { NonDirectional, CombinedDirectional };
RT_ENUM(LightmapsMode, NonDirectional, CombinedDirectional)

// The light that was baked for a part of a scene: a texel of half brightness is full light. The direction map may be
// absent.
struct LightmapData {
  RT_RECORD(LightmapData)
  Ref<Texture> lightmapColor;
  Ref<Texture> lightmapDir;
};

// The settings of one scene's light, for pipelines and components to read. In content it stands on a root object.
class SceneLighting : public Component {
  RT_OBJECT(SceneLighting)
  // Returns that of the scene. A scene without one gets one with the defaults, on a hidden object.
  static Ref<SceneLighting> Of(const Ref<Scene>& scene);
  static Ref<SceneLighting> OfActiveScene();

  bool fog = false;
  // Those of the RenderSettings where the scene gives none.
  std::optional<Color> fogColor;
  std::optional<float> fogDensity;
  Color GetFogColor() const;
  void SetFogColor(Color color) { fogColor = color; }
  float GetFogDensity() const;
  void SetFogDensity(float density) { fogDensity = density; }
  std::vector<LightmapData> lightmaps;
  LightmapsMode lightmapsMode = LightmapsMode::CombinedDirectional;

  // Returns that of the scene, or null when it has none that is switched on.
  static Ref<SceneLighting> FindActive(const Ref<Scene>& scene);
  // Tells whether any scene has light maps.
  static bool HasLightmaps();

 protected:
  void Enter() override;
  void Leave() override;
};

}  // namespace rt
