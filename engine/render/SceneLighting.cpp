#include "engine/render/SceneLighting.h"

#include "engine/core/Describe.h"
#include "engine/render/RenderContext.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Authored.h"

namespace rt {

RT_CLASS(LightmapData, RT_FIELD(lightmapColor), RT_FIELD(lightmapDir));
RT_CLASS(SceneLighting, RT_BASES(Component), RT_FIELD(fog), RT_FIELD(fogColor).Hidden().With(Serialized),
         RT_FIELD(fogDensity).Hidden().With(Serialized), RT_PROPERTY(FogColor).As("fogColor"),
         RT_PROPERTY(FogDensity).As("fogDensity"), RT_FIELD(lightmaps), RT_FIELD(lightmapsMode));

static std::vector<SceneLighting*> active;

Color SceneLighting::GetFogColor() const { return fogColor.value_or(RenderSettings::Get().fogColor); }
float SceneLighting::GetFogDensity() const { return fogDensity.value_or(RenderSettings::Get().fogDensity); }

void SceneLighting::Enter() { active.push_back(this); }
void SceneLighting::Leave() { std::erase(active, this); }

Ref<SceneLighting> SceneLighting::FindActive(const Ref<Scene>& scene) {
  auto found = std::ranges::find_if(active, [&](auto* each) { return each->GetSceneObject()->GetScene() == scene; });
  return found == active.end() ? nullptr : *found;
}
bool SceneLighting::HasLightmaps() {
  return std::ranges::any_of(active, [](auto* each) { return !each->lightmaps.empty(); });
}

Ref<SceneLighting> SceneLighting::Of(const Ref<Scene>& scene) {
  if (!scene) throw ArgumentNullException("scene");
  for (const Ref<SceneObject>& root : scene->GetRootObjects()) {
    if (auto lighting = root->GetComponent<SceneLighting>()) return lighting;
  }
  auto object = New<SceneObject>("Lighting");
  object->SetHideFlags(HideFlags::Hidden);
  if (object->GetScene() != scene) SceneManager::MoveToScene(object, scene);
  return object->AddComponent<SceneLighting>();
}

Ref<SceneLighting> SceneLighting::OfActiveScene() { return Of(SceneManager::GetActiveScene()); }

}  // namespace rt
