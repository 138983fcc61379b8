#include "engine/render/SceneLighting.h"

#include "engine/core/Describe.h"
#include "engine/scene/SceneManager.h"

RT_CLASS(rt::LightmapData, RT_FIELD(lightmapColor), RT_FIELD(lightmapDir));
RT_CLASS(rt::SceneLighting, RT_BASES(rt::Component), RT_FIELD(fog), RT_FIELD(lightmaps), RT_FIELD(lightmapsMode));

namespace rt {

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
