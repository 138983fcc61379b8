#pragma once
#include "engine/core/Event.h"
#include "engine/scene/loading/SceneOperation.h"

namespace rt {

enum class LoadingPriority { Normal, High };
RT_ENUM(LoadingPriority, Normal, High)

// The loaded scenes. One of them is active: new objects are made there.
class SceneManager {
 public:
  static Ref<Scene> GetActiveScene();
  // Makes the scene the active one. Returns false when the scene is not loaded, or is being unloaded.
  static bool SetActiveScene(const Ref<Scene>& scene);
  // In the order of loading; the one for objects that survive scene loads is not among them.
  static const std::vector<Ref<Scene>>& GetScenes();
  static Ref<Scene> GetSceneByName(std::string_view name);

  static Ref<Scene> CreateScene(const std::string& name);

  // By name or path, from the providers; "__Empty__", "__Loading__" and "__Launch__" are always there. The scenes that
  // are left go first, objects with all their callbacks; then those of the new one wake, then the events are raised.
  // Callbacks may load scenes themselves; one loaded by an object that is being cleared away goes with it.
  // At once: none, and an error in the log, when the scene cannot be loaded.
  static Ref<Scene> LoadScene(std::string_view nameOrPath, LoadSceneMode mode = LoadSceneMode::Single);
  static Ref<SceneOperation> LoadSceneAsync(std::string_view nameOrPath, LoadSceneMode mode = LoadSceneMode::Single);
  static Ref<SceneOperation> LoadSceneAsync(SceneSource source, LoadSceneMode mode);
  // In the next frame. None for a scene that is not loaded and for the last one.
  static Ref<AsyncOperation> UnloadSceneAsync(const Ref<Scene>& scene);
  // High: as much of the loading in one frame as can be done, in place of one step a frame.
  static LoadingPriority GetLoadingPriority();
  static void SetLoadingPriority(LoadingPriority priority);
  static void AddProvider(const Ref<SceneProvider>& provider);
  static void RemoveProvider(const Ref<SceneProvider>& provider);

  // Root objects alone can be moved. ArgumentException for a scene that is not loaded or is being unloaded.
  static void MoveToScene(const Ref<SceneObject>& object, const Ref<Scene>& scene);
  // From now on the root object survives scene loads.
  static void KeepAcrossLoads(const Ref<SceneObject>& object);

  static Event<const Ref<Scene>&, LoadSceneMode> SceneLoaded;
  static Event<const Ref<Scene>&> SceneUnloaded;
  static Event<const Ref<Scene>&, const Ref<Scene>&> ActiveSceneChanged;  // old, new

  // The first, or all, in the loaded scenes: of active objects, unless inactive ones are asked for.
  template <class T>
  static Ref<T> FindComponent(bool includeInactive = false) {
    return Cast<T>(FindComponent(T::StaticType(), includeInactive));
  }
  template <class T>
  static std::vector<Ref<T>> FindComponents(bool includeInactive = false) {
    std::vector<Ref<T>> result;
    for (auto& component : FindComponents(T::StaticType(), includeInactive)) result.push_back(Cast<T>(component));
    return result;
  }
  static Ref<Component> FindComponent(const Type& type, bool includeInactive = false);
  static std::vector<Ref<Component>> FindComponents(const Type& type, bool includeInactive = false);
  // The roots of all loaded scenes, then those that survive scene loads.
  static std::vector<Ref<SceneObject>> GetAllRoots();

  // Destroys everything and starts again with one empty scene. For the end of the app, and for tests.
  static void Reset();

 private:
  friend class SceneLoading;
  static SceneSource FindSource(std::string_view nameOrPath);
  static void Activate(const Ref<Scene>& scene, const std::vector<Ref<SceneObject>>& roots, LoadSceneMode mode);
  static void Unload(const Ref<Scene>& scene);
  static void EndScene(const Ref<Scene>& scene);
};

}  // namespace rt
