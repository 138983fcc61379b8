#pragma once
#include "engine/core/Box.h"
#include "engine/core/Exception.h"
#include "engine/core/ShortList.h"
#include "engine/scene/Component.h"

namespace rt {

class Scene;

// A named thing in a scene; what it is and does lies in its components, the first of which is its Transform.
//
//   auto lamp = rt::New<rt::SceneObject>("lamp");          at the root of the active scene
//   auto light = lamp->AddComponent<Light>();              OnCreated and OnEnabled have run now
//   rt::Destroy(lamp);                                     at the end of the frame
class SceneObject : public EngineObject {
  RT_OBJECT(SceneObject)
 public:
  explicit SceneObject(const std::string& name = "New SceneObject");
  // In no scene yet, and so without any callback; how content comes into being.
  SceneObject(const std::string& name, const Ref<Transform>& transform);

  const Ref<Transform>& GetTransform() const { return _transform; }
  // Returns the scene that the object is in. Templates and destroyed objects have none.
  Ref<Scene> GetScene() const;

  // Its own flag, and whether it and all above it have theirs set. Callbacks run inside SetActive.
  bool GetActiveSelf() const { return _activeSelf; }
  bool GetActiveInHierarchy() const { return _activeInHierarchy; }
  void SetActive(bool active);

  void DestroyImmediate() final;

  int GetLayer() const { return _layer; }
  void SetLayer(int layer);  // 0 to 31
  const std::string& GetTag() const { return _tag; }
  void SetTag(const std::string& tag) { _tag = tag; }

  // A Transform class replaces the present one and keeps its place.
  template <class T>
  Ref<T> AddComponent() {
    Ref<T> component = New<T>();
    Add(*component);
    return component;
  }
  Ref<Component> AddComponent(const Type& type);
  template <class T>
  Ref<T> GetOrAddComponent() {
    Ref<T> found = GetComponent<T>();
    return found ? found : AddComponent<T>();
  }

  // The first, or all in component order, of a class, a base class or an interface.
  template <class T>
  Ref<T> GetComponent() const {
    return Cast<T>(GetComponent(T::StaticType()));
  }
  template <class T>
  std::vector<Ref<T>> GetComponents() const {
    return Convert<T>(GetComponents(T::StaticType()));
  }
  // The same in the object and all below it, depth first. Inactive objects are left out unless asked for.
  template <class T>
  Ref<T> GetComponentInChildren(bool includeInactive = false) const {
    return Cast<T>(GetComponentInChildren(T::StaticType(), includeInactive));
  }
  template <class T>
  std::vector<Ref<T>> GetComponentsInChildren(bool includeInactive = false) const {
    return Convert<T>(GetComponentsInChildren(T::StaticType(), includeInactive));
  }
  // The nearest on the object or above it.
  template <class T>
  Ref<T> GetComponentInParent(bool includeInactive = false) const {
    return Cast<T>(GetComponentInParent(T::StaticType(), includeInactive));
  }
  Ref<Component> GetComponent(const Type& type) const;
  std::vector<Ref<Component>> GetComponents(const Type& type) const;
  Ref<Component> GetComponentInChildren(const Type& type, bool includeInactive = false) const;
  std::vector<Ref<Component>> GetComponentsInChildren(const Type& type, bool includeInactive = false) const;
  Ref<Component> GetComponentInParent(const Type& type, bool includeInactive = false) const;
  // Without a copy. Whoever calls back from a walk through them takes GetComponents(Component::StaticType()).
  std::span<const Ref<Component>> GetAllComponents() const { return _components; }

  // Calls the method of that name on every component that has one, with the argument if it takes one; then, upwards, on
  // the objects above. Errors are logged, as is the lack of a receiver where one is required.
  void SendMessage(std::string_view method, const Box& argument = {}, bool requireReceiver = false);
  void SendMessageUpwards(std::string_view method, const Box& argument = {}, bool requireReceiver = false);

  // The first active object in the loaded scenes with that name. "hall/lamp" is a lamp right below any hall, and
  // "/hall/lamp" one below a hall that is a root.
  static Ref<SceneObject> Find(std::string_view nameOrPath);

 private:
  void Add(Component& component);
  bool Deliver(std::string_view method, const Box& argument);
  friend class Lifecycle;
  friend class CallList;
  friend class Component;
  friend class Transform;
  template <class T>
  static std::vector<Ref<T>> Convert(const std::vector<Ref<Component>>& components) {
    std::vector<Ref<T>> result;
    result.reserve(components.size());
    for (const Ref<Component>& component : components) result.push_back(Cast<T>(component));
    return result;
  }

  Ref<Transform> _transform;
  ShortList<Ref<Component>, 3> _components;
  std::string _tag;
  uint64_t _activeSince = 0;  // a running number: who was activated earlier is called earlier
  int _layer = 0;
  bool _activeSelf = true;
  bool _activeInHierarchy = false;
  bool _ending = false;
};

inline bool Component::IsActiveAndEnabled() const {
  return _enabled && _sceneObject && _sceneObject->GetActiveInHierarchy();
}
template <class T>
Ref<T> Component::GetComponent() const {
  return _sceneObject->GetComponent<T>();
}
template <class T>
std::vector<Ref<T>> Component::GetComponents() const {
  return _sceneObject->GetComponents<T>();
}
template <class T>
Ref<T> Component::GetComponentInChildren(bool includeInactive) const {
  return _sceneObject->GetComponentInChildren<T>(includeInactive);
}
template <class T>
std::vector<Ref<T>> Component::GetComponentsInChildren(bool includeInactive) const {
  return _sceneObject->GetComponentsInChildren<T>(includeInactive);
}
template <class T>
Ref<T> Component::GetComponentInParent(bool includeInactive) const {
  return _sceneObject->GetComponentInParent<T>(includeInactive);
}

}  // namespace rt

#include "engine/scene/Transform.h"
