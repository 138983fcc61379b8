#pragma once
#include "engine/scene/SceneObject.h"

namespace rt {

// A copy of a scene object or template, with all below it and their components. Authored fields are copied, references
// within the copied tree then lead to the copies; run-time state begins as the constructors leave it. The copy keeps its
// name, active flag and local placement. Without a parent it comes to the root of the active scene. OnCreated and
// OnEnabled have run when the call returns, if the copy is active.
Ref<SceneObject> Copy(const Ref<SceneObject>& original, const Ref<Transform>& parent = nullptr);
Ref<SceneObject> Copy(const Ref<SceneObject>& original, Vector3 position, Quaternion rotation,
                      const Ref<Transform>& parent = nullptr);
// Copies the component's whole object and gives the component there.
template <class T>
  requires(std::derived_from<T, Component>)
Ref<T> Copy(const Ref<T>& original, const Ref<Transform>& parent = nullptr) {
  size_t place = 0;
  while (original->GetSceneObject()->GetAllComponents()[place] != original) ++place;
  return Cast<T>(Copy(original->GetSceneObject(), parent)->GetAllComponents()[place]);
}

// The authored fields of one object onto another of the same class or one derived from it.
void CopyAuthoredFields(const Object& from, Object& to);

}  // namespace rt
