#pragma once
#include "engine/scene/SceneObject.h"
#include "engine/tasks/AsyncOperation.h"

namespace rt {

// A copy of a scene object or template, with all below it and their components. Authored fields are copied, references
// within the copied tree then lead to the copies; run-time state begins as the constructors leave it. The copy keeps
// its name, active flag and local placement. Without a parent it comes to the root of the active scene. OnCreated and
// OnEnabled have run when the call returns, if the copy is active.
Ref<SceneObject> Copy(const Ref<SceneObject>& original, const Ref<Transform>& parent = nullptr);
Ref<SceneObject> Copy(const Ref<SceneObject>& original, Vector3 position, Quaternion rotation,
                      const Ref<Transform>& parent = nullptr);
// Copies the component's whole object and gives the component there.
Ref<Component> CopyWithObject(const Ref<Component>& original, const Ref<Transform>& parent);
template <class T>
  requires(std::derived_from<T, Component>)
Ref<T> Copy(const Ref<T>& original, const Ref<Transform>& parent = nullptr) {
  Ref<Component> copy = CopyWithObject(original, parent);
  return static_cast<T*>(copy.Get());
}

// A copy that is made in a later turn of the main loop, so that whoever asks for it is not held up.
class CopyOperation : public AsyncOperation {
  RT_OBJECT(CopyOperation)
  CopyOperation(const Ref<SceneObject>& original, const Ref<Transform>& parent)
      : _original(original), _parent(parent) {}
  // Ends the operation without making a copy. Copies that were already made stay.
  void Cancel();
  // The copies; empty when it was cancelled, or the original was gone.
  const std::vector<Ref<SceneObject>>& GetResult() const { return _result; }
  std::string ToString() const override;

 private:
  friend Ref<CopyOperation> CopyAsync(const Ref<SceneObject>&, const Ref<Transform>&);
  void Run();
  Ref<SceneObject> _original;
  Ref<Transform> _parent;
  std::vector<Ref<SceneObject>> _result;
};
Ref<CopyOperation> CopyAsync(const Ref<SceneObject>& original, const Ref<Transform>& parent = nullptr);

// The authored fields of one object onto another of the same class or one derived from it.
void CopyAuthoredFields(const Object& from, Object& to);

}  // namespace rt
