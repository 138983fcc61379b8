/*
 * Owns the list of loaded scenes, the active one and a separate persistent scene for objects that
 * survive loads. A load finds its source through the providers, passes through SceneLoading and
 * ends in Activate, which empties the old scenes, puts the new one in their place, wakes its
 * objects and raises the events. Clean-up and events run callbacks that may load, unload or move
 * things themselves, so lists are copied or exchanged before use and state is checked again
 * afterwards. The same code serves the end of a game and of the process.
 */
#include "engine/scene/SceneManager.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "engine/scene/KeepForApp.h"
#include "engine/scene/internal/Lifecycle.h"
#include "engine/scene/internal/SceneLoading.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"

namespace rt {

RT_CLASS(Scene, RT_GETTER(Name).As("name"), RT_GETTER(Path).As("path"), RT_GETTER(IsLoaded).As("isLoaded"));

Event<const Ref<Scene>&, LoadSceneMode> SceneManager::SceneLoaded;
Event<const Ref<Scene>&> SceneManager::SceneUnloaded;
Event<const Ref<Scene>&, const Ref<Scene>&> SceneManager::ActiveSceneChanged;

namespace {

std::vector<Ref<Scene>> scenes;
Ref<Scene> active;
Ref<Scene> persistent;

struct Kept {
  WeakRef<SceneObject> object;  // it may have gone, or have come back into a scene
  bool isForApp = false;
};
std::vector<Kept> keptObjects;
// The pointer leads into the vector, so it holds only until an entry is added or removed.
Kept* FindKept(const Ref<SceneObject>& object) {
  const auto found = std::ranges::find(keptObjects, WeakRef(object), &Kept::object);
  return found == keptObjects.end() ? nullptr : &*found;
}

std::vector<Ref<SceneProvider>> providers;
LoadingPriority priority = LoadingPriority::Normal;

// Destroys all objects of the scenes that `getScenes` finds. Clean-up may make new ones, also in a scene that was
// through; they go as well, unless it never ends. What it takes to a scene that stays is saved.
void Empty(auto getScenes) {
  // A round that destroys anything is followed by another. Three roots with quiet clean-up take
  // two rounds: the first destroys them, the second finds nothing and returns. The limit of 100
  // ends a clean-up that makes new objects each time.
  for (int round = 0; round < 100; ++round) {
    bool isDone = true;
    // Asked anew each round, so that scenes added by the last round's clean-up are included.
    const std::vector<Ref<Scene>> all = getScenes();
    for (const Ref<Scene>& scene : all) {
      for (const Ref<SceneObject>& root : scene->GetRootObjects()) {
        // The root list is a snapshot. Clean-up of an earlier root may have destroyed this one or
        // moved it to another scene, where it is spared.
        if (!(root->GetScene() == scene)) continue;
        DestroyImmediate(root);
        // One that is still there is in its own last callback.
        if (!root) isDone = false;
      }
    }
    if (isDone) return;
  }
}

// No object may outlast its scene as a root of it, not even one in whose last callback the scene is ended.
void TakeRootsOut(const Scene& scene) {
  // Each root leaves the scene before it is destroyed, so the count falls and the loop ends even
  // if the object is in its last callback and cannot go yet.
  while (scene.GetRootCount() > 0) {
    Ref<SceneObject> root = scene.GetRootObjects().back();
    Lifecycle::MoveTo(*root->GetTransform(), nullptr, nullptr);
    DestroyImmediate(root);
  }
}

}  // namespace

std::vector<Ref<SceneObject>> Scene::GetRootObjects() const {
  std::vector<Ref<SceneObject>> result;
  for (const Ref<Transform>& root : _roots.GetItems()) result.push_back(root->GetSceneObject());
  return result;
}

Scene& Lifecycle::GetActiveScene() {
  // Made on first need, also after Reset. ActiveSceneChanged is not raised for it.
  if (!active) active = SceneManager::CreateScene("");
  return *active;
}
Ref<Scene> SceneManager::GetActiveScene() { return &Lifecycle::GetActiveScene(); }

bool SceneManager::SetActiveScene(const Ref<Scene>& scene) {
  if (!scene || !scene->_isLoaded || scene->_isUnloading) return false;
  // Already active counts as success, but raises no event.
  if (scene == active) return true;
  Ref<Scene> old = std::exchange(active, scene);
  // As a copy: `scene` may lie in a list that listeners change.
  ActiveSceneChanged.Raise(old, Ref(scene));
  return true;
}

const std::vector<Ref<Scene>>& SceneManager::GetScenes() { return scenes; }

Ref<Scene> SceneManager::GetSceneByName(std::string_view name) {
  for (const Ref<Scene>& scene : scenes) {
    if (scene->GetName() == name) return scene;
  }
  return nullptr;
}

// The new scene is listed as loaded at once, without becoming active and without SceneLoaded.
Ref<Scene> SceneManager::CreateScene(const std::string& name) {
  Ref<Scene> scene = New<Scene>(name, "");
  scene->_isLoaded = true;
  scenes.push_back(scene);
  return scene;
}

LoadingPriority SceneManager::GetLoadingPriority() { return priority; }
void SceneManager::SetLoadingPriority(LoadingPriority value) { priority = value; }

void SceneManager::AddProvider(const Ref<SceneProvider>& provider) { providers.push_back(provider); }
// The copy is needed because `provider` may refer to an element of the very list that is being
// changed.
void SceneManager::RemoveProvider(const Ref<SceneProvider>& provider) { std::erase(providers, Ref(provider)); }

SceneSource SceneManager::FindSource(std::string_view nameOrPath) {
  // A copy, as a provider may add or remove providers while it searches.
  const std::vector<Ref<SceneProvider>> all = providers;
  // The provider added last is asked first, so it can replace scenes of earlier ones. The built-in
  // names come after all providers and can be replaced too.
  for (size_t i = all.size(); i-- > 0;) {
    if (std::optional<SceneSource> source = all[i]->Find(nameOrPath)) return *std::move(source);
  }
  for (std::string_view name : {"__Empty__", "__Loading__", "__Launch__"}) {
    if (nameOrPath == name) return {std::string(name), std::string(name) + ".scene", nullptr, nullptr};
  }
  throw ArgumentException("There is no scene " + std::string(nameOrPath), "nameOrPath");
}

Ref<Scene> SceneManager::LoadScene(std::string_view nameOrPath, LoadSceneMode mode) {
  // Made with the bare name first, so that Fail has an operation to report on when FindSource
  // throws.
  auto operation = New<SceneOperation>(SceneSource{std::string(nameOrPath), "", nullptr, nullptr}, mode);
  try {
    operation->_source = FindSource(nameOrPath);
    SceneLoading::FinishNow(operation);
  } catch (...) {
    SceneLoading::Fail(*operation, std::current_exception());
  }
  return operation->GetScene();
}

Ref<SceneOperation> SceneManager::LoadSceneAsync(std::string_view nameOrPath, LoadSceneMode mode) {
  try {
    return LoadSceneAsync(FindSource(nameOrPath), mode);
  } catch (...) {
    // An unknown name does not throw to the caller: the operation comes back already completed,
    // with its error set.
    auto operation = New<SceneOperation>(SceneSource{std::string(nameOrPath), "", nullptr, nullptr}, mode);
    SceneLoading::Fail(*operation, std::current_exception());
    return operation;
  }
}

Ref<SceneOperation> SceneManager::LoadSceneAsync(SceneSource source, LoadSceneMode mode) {
  auto operation = New<SceneOperation>(std::move(source), mode);
  SceneLoading::Add(operation);
  return operation;
}

Ref<AsyncOperation> SceneManager::UnloadSceneAsync(const Ref<Scene>& scene) {
  // Checked again in Unload, since the state may change before the next step.
  if (!scene || !scene->_isLoaded || scenes.size() == 1) {
    LogWarning("The scene cannot be unloaded: " + (scene ? scene->GetName() : "none"));
    return nullptr;
  }
  return SceneLoading::AddUnload(scene);
}

void SceneManager::Activate(const Ref<Scene>& scene, const std::vector<Ref<SceneObject>>& roots, LoadSceneMode mode) {
  std::vector<SceneObject*> objects;
  for (const Ref<SceneObject>& root : roots) {
    // A root can have been destroyed between loading and activation.
    if (!root) continue;
    // The new scene is not in the list yet, so the clean-up below does not touch the objects moved
    // into it. They wake only in UpdateActivity, after the old scenes have ended.
    Lifecycle::MoveTo(*root->GetTransform(), nullptr, scene.Get());
    objects.push_back(root.Get());
  }

  std::vector<Ref<Scene>> gone;
  if (mode == LoadSceneMode::Single) {
    // Scenes that the clean-up loads go with the others.
    Empty([] {
      // The mark makes SetActiveScene and MoveToScene refuse these scenes. It is set again each
      // round to catch those that were added meanwhile.
      for (const Ref<Scene>& each : scenes) each->_isUnloading = true;
      return scenes;
    });
    gone = std::exchange(scenes, {});
    Time::MarkSceneLoaded();
  }
  Ref<Scene> old = active;
  scenes.push_back(scene);
  scene->_isLoaded = true;
  // An additive load leaves the active scene as it is, unless there is none.
  if (!gone.empty() || !active) active = scene;
  // By now the new scene is listed, so listeners of SceneUnloaded can already find it.
  for (const Ref<Scene>& each : gone) EndScene(each);

  Lifecycle::UpdateActivity(objects);
  // A waking object may have made another scene active, and then this change is no longer news.
  if (active == scene && old != scene) ActiveSceneChanged.Raise(old, scene);
  // A callback may have loaded another in its place by now.
  if (scene) SceneLoaded.Raise(scene, mode);
  MainLoop::RunLoadHooks();
}

void SceneManager::EndScene(const Ref<Scene>& scene) {
  // A scene ends once: a second call finds it unloaded and raises nothing.
  if (!std::exchange(scene->_isLoaded, false)) return;
  TakeRootsOut(*scene);
  scene->MarkDestroyed();
  SceneUnloaded.Raise(scene);
  // The owner of the content is let go last, after the objects have gone and the listeners have
  // run.
  scene->_owner = nullptr;
}

void SceneManager::Unload(const Ref<Scene>& scene) {
  // Another load may have been quicker, or left nothing else.
  if (!scene->_isLoaded || scenes.size() == 1) return;
  scene->_isUnloading = true;
  Empty([&] { return std::vector{scene}; });
  // Removed before a successor is chosen, so that front() is a different scene. If a clean-up
  // callback has loaded a scene in Single mode, this one has already ended and the remaining steps
  // do nothing.
  std::erase(scenes, scene);
  if (active == scene) SetActiveScene(scenes.front());
  EndScene(scene);
}

void SceneManager::MoveToScene(const Ref<SceneObject>& object, const Ref<Scene>& scene) {
  if (!object) throw ArgumentNullException("object");
  if (!scene || !scene->_isLoaded || scene->_isUnloading) {
    throw ArgumentException("The scene is not loaded or is being unloaded", "scene");
  }
  if (object->GetTransform()->GetParent()) throw ArgumentException("Only root objects change their scene", "object");
  // Makes repeated calls harmless, such as keeping an object that is kept already.
  if (object->GetScene() == scene) return;
  Lifecycle::MoveTo(*object->GetTransform(), nullptr, scene.Get());
  Lifecycle::UpdateActivity(*object);
}

void SceneManager::KeepAcrossLoads(const Ref<SceneObject>& object) {
  if (object->GetTransform()->GetParent()) {
    return LogWarning("Only root objects survive scene loads: " + object->GetName(), object.Get());
  }
  if (!persistent) {
    // Not made by CreateScene, which would list it among the scenes that a Single load clears.
    persistent = New<Scene>("Persistent", "");
    persistent->_isLoaded = true;
  }
  MoveToScene(object, persistent);
  // Entries of destroyed objects are dropped here, so the list does not grow with them.
  std::erase_if(keptObjects, [](const Kept& kept) { return !kept.object.Lock(); });
  // An existing entry stays as it is, with its mark for the app.
  if (!FindKept(object)) keptObjects.push_back({object});
}

void KeepForApp(const Ref<SceneObject>& object) {
  SceneManager::KeepAcrossLoads(object);
  // There is no entry when KeepAcrossLoads has refused a child object.
  if (Kept* kept = FindKept(object)) kept->isForApp = true;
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
  SceneLoading::Clear();
  // The list is already empty when the old providers are released, so one that removes itself on
  // the way out does not disturb it.
  std::exchange(providers, {});
  priority = LoadingPriority::Normal;
  // The persistent scene is looked up each round, as clean-up may be the first to make it.
  Empty([] {
    std::vector<Ref<Scene>> all = scenes;
    if (persistent) all.push_back(persistent);
    return all;
  });
  SceneLoading::Clear();  // what the clean-up has begun
  std::vector<Ref<Scene>> gone = std::exchange(scenes, {});
  if (persistent) gone.push_back(std::exchange(persistent, nullptr));
  active = nullptr;
  // These scenes end without SceneUnloaded, unlike in EndScene.
  for (const Ref<Scene>& scene : gone) {
    scene->_isLoaded = false;
    TakeRootsOut(*scene);
    scene->MarkDestroyed();
  }
  SceneLoaded.Clear();
  SceneUnloaded.Clear();
  ActiveSceneChanged.Clear();
}

void KeepForApp(const Component& single) {
  if (single.GetType().IsUnloadable())
    SceneManager::KeepAcrossLoads(single.GetSceneObject());
  else
    KeepForApp(single.GetSceneObject());
}

void DestroyKeptObjects() {
  for (const Kept& kept : TakeOut(keptObjects, [](const Kept& each) { return !each.isForApp; })) {
    // An object that was moved back to an ordinary scene is spared and ends with that scene.
    if (Ref<SceneObject> root = kept.object.Lock(); root && root->GetScene() == persistent) DestroyImmediate(root);
  }
}

static const StateReset reset(Until::ProcessEnds, &SceneManager::Reset);

static const StateReset gameReset(&DestroyKeptObjects);

// A game's components may sit on objects of the app.
static const ModuleRelease release([](const Module& module) {
  for (const Ref<Object>& object : module.GetLiveObjects()) {
    // Only components are destroyed; the scene objects that carry them stay.
    if (Ref<Component> component = Cast<Component>(object)) component->DestroyImmediate();
  }
});

}  // namespace rt
