#pragma once
#include "engine/core/Event.h"
#include "engine/scene/Scene.h"

namespace rt {

enum class LoadSceneMode { Single, Additive };
RT_ENUM(LoadSceneMode, Single, Additive)

// The loaded scenes. One of them is active: new objects are made there.
class SceneManager {
 public:
  static Ref<Scene> GetActiveScene();
  // False for a scene that is not loaded.
  static bool SetActiveScene(const Ref<Scene>& scene);
  // In the order of loading; the one for objects that survive scene loads is not among them.
  static const std::vector<Ref<Scene>>& GetScenes();
  static Ref<Scene> GetSceneByName(std::string_view name);

  static Ref<Scene> CreateScene(const std::string& name);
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
};

}  // namespace rt
