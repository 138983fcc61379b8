#include "engine/scene/SceneManager.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/Lifecycle.h"

RT_CLASS(rt::Scene, RT_GETTER(Name).As("name"), RT_GETTER(Path).As("path"), RT_GETTER(IsLoaded).As("isLoaded"));

namespace rt {

Event<const Ref<Scene>&, LoadSceneMode> SceneManager::SceneLoaded;
Event<const Ref<Scene>&> SceneManager::SceneUnloaded;
Event<const Ref<Scene>&, const Ref<Scene>&> SceneManager::ActiveSceneChanged;

namespace {

std::vector<Ref<Scene>> scenes;
Ref<Scene> active;
Ref<Scene> persistent;

}  // namespace

std::vector<Ref<SceneObject>> Scene::GetRootObjects() const {
  std::vector<Ref<SceneObject>> result;
  for (const Ref<Transform>& root : _roots.GetItems()) result.push_back(root->GetSceneObject());
  return result;
}

Ref<Scene> SceneManager::GetActiveScene() {
  if (!active) active = CreateScene("");
  return active;
}

bool SceneManager::SetActiveScene(const Ref<Scene>& scene) {
  if (!scene || !scene->_isLoaded) return false;
  if (scene == active) return true;
  Ref<Scene> old = std::exchange(active, scene);
  ActiveSceneChanged.Raise(old, scene);
  return true;
}

const std::vector<Ref<Scene>>& SceneManager::GetScenes() { return scenes; }

Ref<Scene> SceneManager::GetSceneByName(std::string_view name) {
  for (const Ref<Scene>& scene : scenes) {
    if (scene->GetName() == name) return scene;
  }
  return nullptr;
}

Ref<Scene> SceneManager::CreateScene(const std::string& name) {
  Ref<Scene> scene = New<Scene>(name, "");
  scene->_isLoaded = true;
  scenes.push_back(scene);
  return scene;
}

void SceneManager::MoveToScene(const Ref<SceneObject>& object, const Ref<Scene>& scene) {
  if (!object) throw ArgumentNullException("object");
  if (!scene || !scene->_isLoaded || scene->_isUnloading) {
    throw ArgumentException("The scene is not loaded or is being unloaded", "scene");
  }
  if (object->GetTransform()->GetParent()) throw ArgumentException("Only root objects change their scene", "object");
  if (object->GetScene() == scene) return;
  Lifecycle::MoveTo(*object->GetTransform(), nullptr, scene.Get());
  Lifecycle::UpdateActivity(*object);
}

void SceneManager::KeepAcrossLoads(const Ref<SceneObject>& object) {
  if (object->GetTransform()->GetParent()) {
    return LogWarning("Only root objects survive scene loads: " + object->GetName(), object.Get());
  }
  if (!persistent) {
    persistent = New<Scene>("Persistent", "");
    persistent->_isLoaded = true;
  }
  MoveToScene(object, persistent);
}

std::vector<Ref<SceneObject>> SceneManager::GetAllRoots() {
  std::vector<Ref<SceneObject>> result;
  auto add = [&](const Ref<Scene>& scene) {
    for (const Ref<Transform>& root : scene->_roots.GetItems()) result.push_back(root->GetSceneObject());
  };
  for (const Ref<Scene>& scene : scenes) add(scene);
  if (persistent) add(persistent);
  return result;
}

Ref<Component> SceneManager::FindComponent(const Type& type, bool includeInactive) {
  for (const Ref<SceneObject>& root : GetAllRoots()) {
    if (Ref<Component> found = root->GetComponentInChildren(type, includeInactive)) return found;
  }
  return nullptr;
}

std::vector<Ref<Component>> SceneManager::FindComponents(const Type& type, bool includeInactive) {
  std::vector<Ref<Component>> result;
  for (const Ref<SceneObject>& root : GetAllRoots()) {
    auto found = root->GetComponentsInChildren(type, includeInactive);
    result.insert(result.end(), found.begin(), found.end());
  }
  return result;
}

void SceneManager::Reset() {
  for (const Ref<SceneObject>& root : GetAllRoots()) DestroyImmediate(root);
  for (const Ref<Scene>& scene : scenes) scene->MarkDestroyed();
  scenes.clear();
  active = nullptr;
  persistent = nullptr;
  SceneLoaded.Clear();
  SceneUnloaded.Clear();
  ActiveSceneChanged.Clear();
}

}  // namespace rt
