/*
 * Builds scene objects around a transform, adds components to them and searches the tree below,
 * above or across all scenes. Changes of structure and activity go through Lifecycle, which also
 * holds the work of destroying. Searches run depth first, an object before its children, and skip
 * inactive branches unless told otherwise. Messages go to components by method name, on one object
 * or up the chain of parents.
 */
#include "engine/scene/SceneObject.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/internal/CallByName.h"
#include "engine/scene/internal/Lifecycle.h"

namespace rt {

RT_CLASS(SceneObject, RT_BASES(EngineObject), RT_PROPERTY(Layer).As("layer"), RT_PROPERTY(Tag).As("tag"),
         RT_GETTER(ActiveSelf).As("activeSelf"), RT_GETTER(ActiveInHierarchy).As("activeInHierarchy"),
         RT_GETTER(Transform).As("transform"), RT_METHOD(SetActive));

namespace {

// The path begins with the name of `top`.
Ref<SceneObject> FindActive(const Ref<SceneObject>& top, std::string_view path) {
  if (!top->GetActiveInHierarchy()) return nullptr;
  // Compared with the whole rest of the path first, so an object whose own name contains a slash
  // can still be found.
  if (top->GetName() == path) return top;
  const size_t end = path.find('/');
  if (end == std::string_view::npos || top->GetName() != path.substr(0, end)) return nullptr;
  for (const Ref<Transform>& child : top->GetTransform()->GetChildren()) {
    // For "A/B/C" at A, each child is tried with "B/C". If one child named B has no C, the next
    // child named B gets its turn.
    if (Ref<SceneObject> found = FindActive(child->GetSceneObject(), path.substr(end + 1))) return found;
  }
  return nullptr;
}

}  // namespace

SceneObject::SceneObject(const std::string& name) : _transform(New<Transform>()) {
  SetName(name);
  Lifecycle::Attach(*this, *_transform);
  Lifecycle::PlaceNew(*this);
}

// Unlike the other constructor, this one does not place the object in a scene.
SceneObject::SceneObject(const std::string& name, const Ref<Transform>& transform) : _transform(transform) {
  SetName(name);
  Lifecycle::Attach(*this, *_transform);
}

// The scene is read from the root's transform, so a child follows its root without a record of its
// own.
Ref<Scene> SceneObject::GetScene() const { return _transform ? _transform->GetRoot()->_scene : nullptr; }

void SceneObject::SetActive(bool active) {
  if (_activeSelf == active || IsDestroyed()) return;
  // Set before the update, which works from the new flag.
  _activeSelf = active;
  Lifecycle::UpdateActivity(*this);
}

void SceneObject::SetLayer(int layer) {
  if (layer < 0 || layer > 31) throw ArgumentOutOfRangeException("layer", "A layer is a number from 0 to 31.");
  _layer = layer;
  if (_transform) Lifecycle::ReportMove(*_transform);
}

Ref<Component> SceneObject::AddComponent(const Type& type) {
  if (!type.IsSubclassOf(Component::StaticType())) {
    throw ArgumentException(std::string(type.GetFullName()) + " is no component", "type");
  }
  Ref<Component> component = Cast<Component>(type.Make());
  Add(*component);
  return component;
}

void SceneObject::Add(Component& component) {
  if (IsDestroyed()) throw InvalidOperationException("The scene object is destroyed: " + GetName());
  // An object has one transform, so a new one takes the place of the old in place of being
  // attached beside it.
  if (Ref<Transform> transform = Cast<Transform>(&component))
    Lifecycle::ReplaceTransform(*this, transform);
  else
    Lifecycle::Attach(*this, component);
  // OnAdded comes after attaching, so the component can reach its object, and before it is woken.
  component.OnAdded();
  Lifecycle::Wake(component);
}

Ref<Component> SceneObject::GetComponent(const Type& type) const {
  for (const Ref<Component>& component : _components) {
    // A component of a derived class matches too; the first in the order of the list wins.
    if (component->GetType().IsSubclassOf(type)) return component;
  }
  return nullptr;
}
std::vector<Ref<Component>> SceneObject::GetComponents(const Type& type) const {
  std::vector<Ref<Component>> result;
  for (const Ref<Component>& component : _components) {
    if (component->GetType().IsSubclassOf(type)) result.push_back(component);
  }
  return result;
}

Ref<Component> SceneObject::GetComponentInChildren(const Type& type, bool includeInactive) const {
  // Nothing below an inactive object can be active in the hierarchy, so the whole branch is left
  // out.
  if (IsDestroyed() || !(includeInactive || _activeInHierarchy)) return nullptr;
  if (Ref<Component> own = GetComponent(type)) return own;
  for (const Ref<Transform>& child : _transform->GetChildren()) {
    if (Ref<Component> found = child->GetSceneObject()->GetComponentInChildren(type, includeInactive)) return found;
  }
  return nullptr;
}
std::vector<Ref<Component>> SceneObject::GetComponentsInChildren(const Type& type, bool includeInactive) const {
  std::vector<Ref<Component>> result;
  // The lambda receives itself to recurse and fills one shared list. The order is that of
  // GetComponentInChildren, whose result would be the first entry here.
  auto visit = [&](auto& self, const SceneObject& object) -> void {
    if (object.IsDestroyed() || !(includeInactive || object._activeInHierarchy)) return;
    for (const Ref<Component>& component : object._components) {
      if (component->GetType().IsSubclassOf(type)) result.push_back(component);
    }
    for (const Ref<Transform>& child : object._transform->GetChildren()) self(self, *child->GetSceneObject());
  };
  visit(visit, *this);
  return result;
}
Ref<Component> SceneObject::GetComponentInParent(const Type& type, bool includeInactive) const {
  for (Ref<Transform> up = _transform; up; up = up->GetParent()) {
    const SceneObject& object = *up->GetSceneObject();
    // Goes on upwards, since an ancestor of an inactive object may well be active.
    if (!(includeInactive || object._activeInHierarchy)) continue;
    if (Ref<Component> found = object.GetComponent(type)) return found;
  }
  return nullptr;
}

Ref<SceneObject> SceneObject::Find(std::string_view nameOrPath) {
  const bool isFromRoot = nameOrPath.starts_with('/');
  if (isFromRoot) nameOrPath.remove_prefix(1);
  auto visit = [&](auto& self, const Ref<SceneObject>& object) -> Ref<SceneObject> {
    if (Ref<SceneObject> found = FindActive(object, nameOrPath)) return found;
    // A leading slash ties the path to the roots. Without it, "B/C" fails at root A, then is tried
    // at A's child B and finds C there.
    if (isFromRoot || !object->_activeInHierarchy) return nullptr;
    for (const Ref<Transform>& child : object->_transform->GetChildren()) {
      if (Ref<SceneObject> found = self(self, child->GetSceneObject())) return found;
    }
    return nullptr;
  };
  for (const Ref<SceneObject>& root : SceneManager::GetAllRoots()) {
    if (Ref<SceneObject> found = visit(visit, root)) return found;
  }
  return nullptr;
}

bool SceneObject::Deliver(std::string_view method, const Box& argument) {
  bool isHeard = false;
  // The list is a copy, so methods may add or remove components while it is gone through.
  for (const Ref<Component>& component : GetComponents(Component::StaticType())) {
    // A method called earlier in this loop may have destroyed the component.
    if (!component || !component->GetType().FindMethod(method)) continue;
    // Set before the call, so a method that fails still counts as a receiver.
    isHeard = true;
    Guarded([&] { CallByName(*component, method, std::span(&argument, 1)); }, component.Get());
  }
  return isHeard;
}

void SceneObject::SendMessage(std::string_view method, const Box& argument, bool requireReceiver) {
  if (Deliver(method, argument) || !requireReceiver) return;
  LogError("Nothing on " + GetName() + " receives " + std::string(method), this);
}
void SceneObject::SendMessageUpwards(std::string_view method, const Box& argument, bool requireReceiver) {
  bool isHeard = false;
  for (Ref<Transform> up = _transform; up; up = up->GetParent()) {
    // Deliver stands on the left so that it runs for every ancestor; the other way round, the
    // first receiver would end the delivery.
    isHeard = up->GetSceneObject()->Deliver(method, argument) || isHeard;
  }
  if (!isHeard && requireReceiver) {
    LogError("Nothing on " + GetName() + " or above it receives " + std::string(method), this);
  }
}

void SceneObject::DestroyImmediate() { Lifecycle::DestroyObject(*this); }

}  // namespace rt
