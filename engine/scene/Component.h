#pragma once
#include <vector>

#include "engine/core/EngineObject.h"
#include "engine/core/Type.h"

namespace rt {

class SceneObject;
class Transform;

// A part of a scene object. The engine calls it in this order: constructor; authored values; OnCreated and OnEnabled,
// both inside the call that adds or copies it, or when its object is first activated; OnDisabled whenever it or its
// object is switched off; OnDestroyed, if it was ever created. An error that leaves a callback is logged, no more.
class Component : public EngineObject {
  RT_OBJECT(Component)
 public:
  // Both stay there after destruction; they then test as absent.
  const Ref<SceneObject>& GetSceneObject() const { return _sceneObject; }
  const Ref<Transform>& GetTransform() const;
  // That of its scene object.
  const std::string& GetName() const override;
  void SetName(const std::string& name) override;

  bool GetEnabled() const { return _enabled; }
  void SetEnabled(bool enabled);
  // Enabled, and its object active in the hierarchy.
  bool IsActiveAndEnabled() const;
  // Its destruction, or that of its object, has begun: what is disabled now will not be enabled again.
  bool IsEnding() const;

  void DestroyImmediate() final;

  // These look for components as the functions of the same names do on this component's SceneObject.
  template <class T>
  Ref<T> GetComponent() const;
  template <class T>
  std::vector<Ref<T>> GetComponents() const;
  template <class T>
  Ref<T> GetComponentInChildren(bool includeInactive = false) const;
  template <class T>
  std::vector<Ref<T>> GetComponentsInChildren(bool includeInactive = false) const;
  template <class T>
  Ref<T> GetComponentInParent(bool includeInactive = false) const;

 protected:
  // Code has put it on its object, which may be inactive: the moment to add what it cannot do without.
  virtual void OnAdded() {}
  virtual void OnCreated() {}
  virtual void OnEnabled() {}
  virtual void OnDisabled() {}
  virtual void OnDestroyed() {}
  // The object, or one above it, got another parent; or it moved to or from the scene's root.
  virtual void OnParentChanged() {}
  // Enters and leaves the engine's lists, just before OnEnabled and OnDisabled.
  virtual void Enter() {}
  virtual void Leave() {}
  // What runs by itself ends: the object was deactivated or, for good, the component is destroyed.
  virtual void Rest(bool forGood) {}

 private:
  friend class SceneObject;
  friend class Lifecycle;
  friend class CallList;
  Ref<SceneObject> _sceneObject;
  bool _enabled = true;
  bool _created = false;  // between OnCreated and OnDestroyed
  bool _entered = false;  // between OnEnabled and OnDisabled
  bool _ending = false;   // its destruction has begun: it wakes no more
  int16_t _order = 0;     // its class's ExecutionOrder
};

}  // namespace rt

#include "engine/scene/SceneObject.h"
