/*
 * Copies trees of scene objects, and the authored fields of single objects. For a tree, all
 * objects and components are made first and noted in a map from original to copy; the fields are
 * filled after that, so a reference into the tree finds its counterpart whatever the order.
 * AfterLoad is called once all fields are filled. Only then does the copy go to its parent or the
 * active scene, get its position and become active. CopyAsync leaves the same work to a later turn
 * of the main thread.
 */
#include "engine/scene/content/Copy.h"

#include <unordered_set>

#include "engine/core/Describe.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/internal/AuthoredLayout.h"
#include "engine/scene/internal/Lifecycle.h"
#include "engine/tasks/Threads.h"

namespace rt {

RT_CLASS(CopyOperation, RT_BASES(AsyncOperation));

namespace {

template <class F>
void CallBack(Object& object, F call) {
  if (!object.GetType().IsSubclassOf(ISaveCallbacks::StaticType())) return;
  Guarded([&] { call(*Cast<ISaveCallbacks>(&object)); }, &object);
}

// One act of copying: makes the objects, then fills them, so that references between them lead to the copies.
class Copier {
 public:
  // The copy is in no scene yet.
  Ref<SceneObject> CopyTree(SceneObject& original) {
    Ref<SceneObject> copy = MakeTree(original);
    // Filling adds nothing to _components, so the references into it hold during the loop.
    for (auto& [from, to] : _components) CopyFields(*from, *to);
    return copy;
  }

  // Returns the copy of a component of the copied tree, or none when that copy could not be made.
  Ref<Component> GetCopyOf(const Ref<Component>& original) const {
    for (const auto& [from, to] : _components) {
      if (from == original) return to;
    }
    return nullptr;
  }

  void CopyFields(Object& from, Object& to) {
    // Comes before any field is read, so that the object can first bring its fields up to date.
    CallBack(from, [](ISaveCallbacks& callbacks) { callbacks.BeforeSave(); });
    const Type& type = from.GetType();
    CopyFields(type, Type::Cast(&from, type), Type::Cast(&to, type));
    // Noted after the fields were filled, so an object owned by this one and copied along with it
    // hears AfterLoad earlier.
    if (type.IsSubclassOf(ISaveCallbacks::StaticType())) _loaded.push_back(&to);
  }

  // Calls AfterLoad. Before it, nothing that was copied may be used.
  void Finish() {
    for (const Ref<Object>& object : std::exchange(_loaded, {})) {
      CallBack(*object, [](ISaveCallbacks& callbacks) { callbacks.AfterLoad(); });
    }
  }

 private:
  Ref<SceneObject> MakeTree(SceneObject& original) {
    // The transform comes first because the scene object is constructed with it; the loop over
    // components leaves it out for that reason.
    Ref<Transform> transform = Cast<Transform>(MakeComponent(*original.GetTransform()));
    Lifecycle::CopyAngles(*original.GetTransform(), *transform);
    Ref<SceneObject> copy = New<SceneObject>(original.GetName(), transform);
    copy->SetActive(original.GetActiveSelf());
    copy->SetLayer(original.GetLayer());
    copy->SetTag(original.GetTag());
    _copies[&original] = copy;
    // A component that is made may change the original.
    for (const Ref<Component>& component : original.GetComponents(Component::StaticType())) {
      if (!component || component == original.GetTransform()) continue;
      if (Ref<Component> made = MakeComponent(*component)) Lifecycle::Attach(*copy, *made);
    }
    // Walks a copy of the list, since making components runs constructors that may change the
    // children.
    for (const Ref<Transform>& child : std::vector(original.GetTransform()->GetChildren())) {
      if (!child) continue;
      Lifecycle::MoveTo(*MakeTree(*child->GetSceneObject())->GetTransform(), transform.Get(), nullptr);
    }
    return copy;
  }

  // Returns none when the constructor throws. The error is logged, the tree is copied without that
  // component, and as _copies has no entry for it, references to it still lead to the original.
  Ref<Component> MakeComponent(Component& original) {
    Ref<Component> copy;
    try {
      copy = Cast<Component>(original.GetType().Make());
    } catch (...) {
      return LogException(std::current_exception(), &original), nullptr;
    }
    copy->SetEnabled(original.GetEnabled());
    _copies[&original] = copy;
    _components.emplace_back(&original, copy);
    return copy;
  }

  void CopyFields(const Type& type, const void* from, void* to) {
    for (const AuthoredLayout::Part& part : AuthoredLayout::Of(type).GetParts()) {
      // A base class may lie at another address within the object, so the pointer is moved to the
      // class that declares the part before its fields are looked up.
      void* source = type.Adjust(const_cast<void*>(from), *part.owner);
      void* target = type.Adjust(to, *part.owner);
      for (const AuthoredField& field : part.fields) {
        CopyValue(*field.type, field.member->AddressIn(source), field.member->AddressIn(target), field.byReference);
      }
    }
  }

  // Copies one value by the way it is stored, calling itself for the elements of containers.
  void CopyValue(const Type& type, const void* from, void* to, bool byReference) {
    const ContainerOps& ops = type.GetContainer();
    void* source = const_cast<void*>(from);
    // The items of a container hear of the copying, and may change it.
    const size_t size = ops.size ? ops.size(from) : 0;
    switch (AuthoredLayout::StorageOf(type, byReference, true)) {
      case Storage::None:
        break;
      case Storage::Plain:
        type.GetOps().assign(to, from);
        break;
      case Storage::Record:
        CopyFields(type, from, to);
        break;
      case Storage::List:
      case Storage::Optional: {
        if (!ops.fixedSize) ops.resize(to, 0);
        for (size_t i = 0; i < size && i < ops.size(from); ++i) {
          // Grows with each element instead of at once. If a callback cuts a source of 3 down to
          // 2, the loop stops at 2 and the target has no empty third; elements added meanwhile are
          // not copied, as size was read before.
          if (!ops.fixedSize) ops.resize(to, i + 1);
          CopyValue(ops.element(), ops.at(source, i), ops.at(to, i), byReference);
        }
        break;
      }
      case Storage::Map:
        // Only the values go through CopyValue; the keys are passed on as they are.
        ops.resize(to, 0);
        for (size_t i = 0; i < size && i < ops.size(from); ++i) {
          CopyValue(ops.element(), ops.at(source, i), ops.insert(to, ops.keyAt(from, i)), byReference);
        }
        break;
      case Storage::Reference: {
        Ref<Object> target = ops.get(from);
        // A target that has a copy is replaced by it. Anything else, such as an asset or an object
        // outside the tree, is shared with the original.
        auto copy = _copies.find(target.Get());
        ops.set(to, copy != _copies.end() ? copy->second.Get() : target.Get());
        break;
      }
      case Storage::Owned:
        CopyOwned(type, from, to, byReference);
        break;
    }
  }

  void CopyOwned(const Type& type, const void* from, void* to, bool byReference) {
    const ContainerOps& ops = type.GetContainer();
    Ref<Object> original = ops.get(from);
    if (!original) {
      // A field that is not held by reference keeps what the constructor has put there.
      if (byReference) ops.set(to, nullptr);
      return;
    }
    // One that several fields refer to stays one.
    if (auto copy = _copies.find(original.Get()); copy != _copies.end()) return (void)ops.set(to, copy->second.Get());
    // What the constructor has put there is filled, unless another field has it too.
    Ref<Object> copy = ops.get(to);
    // The constructor's object is reused only if it has exactly the original's class and was not
    // filled before. If the constructor gave two fields the same object but the originals differ,
    // the first field fills it and the second gets a new one.
    if (!copy || &copy->GetType() != &original->GetType() || !_filled.insert(copy.Get()).second)
      copy = original->GetType().Make();
    // Has to be noted before the fields are filled: an object that leads back to itself finds this
    // entry instead of being copied without end.
    _copies[original.Get()] = copy;
    CopyFields(*original, *copy);
    ops.set(to, copy.Get());
  }

  // The references keep both sides alive while callbacks run.
  std::vector<std::pair<Ref<Component>, Ref<Component>>> _components;  // original and copy
  // Holds scene objects, components and owned objects alike, which is how Reference and Owned
  // fields find what was made.
  OrderedMap<Object*, Ref<Object>> _copies;
  std::unordered_set<const Object*> _filled;  // of what the constructors had made
  std::vector<Ref<Object>> _loaded;
};

}  // namespace

// By value: whoever is told of the copy may change the fields that the two stand in.
static Ref<SceneObject> Copy(Ref<SceneObject> original, Ref<Transform> parent, auto beforeWaking) {
  if (!original) throw ArgumentNullException("original", "The object to copy is absent or destroyed.");
  Copier copier;
  Ref<SceneObject> copy = copier.CopyTree(*original);
  copier.Finish();
  // AfterLoad may have destroyed the copy, which then joins no scene.
  if (!copy) return copy;
  Lifecycle::MoveTo(*copy->GetTransform(), parent ? parent.Get() : nullptr, SceneManager::GetActiveScene().Get());
  // Runs between the move and the waking: a position set here holds under the new parent, and is
  // in place when the copy becomes active.
  beforeWaking(*copy->GetTransform(), copier);
  Lifecycle::UpdateActivity(*copy);
  return copy;
}

Ref<SceneObject> Copy(const Ref<SceneObject>& original, const Ref<Transform>& parent) {
  return Copy(original, parent, [](Transform&, const Copier&) {});
}
Ref<SceneObject> Copy(const Ref<SceneObject>& original, Vector3 position, Quaternion rotation,
                      const Ref<Transform>& parent) {
  return Copy(original, parent,
              [&](Transform& transform, const Copier&) { transform.SetPositionAndRotation(position, rotation); });
}
// None is returned when the component itself could not be made, though the object's copy exists.
// An absent original makes Copy throw.
Ref<Component> CopyWithObject(const Ref<Component>& original, const Ref<Transform>& parent) {
  Ref<Component> copy;
  Copy(original ? original->GetSceneObject() : nullptr, parent,
       [&copy, original](Transform&, const Copier& copier) { copy = copier.GetCopyOf(original); });
  return copy;
}

Ref<CopyOperation> CopyAsync(const Ref<SceneObject>& original, const Ref<Transform>& parent) {
  // Checked here so that the caller gets the exception, and not the main loop later.
  if (!original) throw ArgumentNullException("original", "The object to copy is absent or destroyed.");
  auto operation = New<CopyOperation>(original, parent);
  PostToMainThread({operation, &CopyOperation::Run});
  return operation;
}
void CopyOperation::Run() {
  // A parent that went in between takes the copy with it.
  if (!IsDone() && _original && (_parent || _parent.IsNull())) _result.push_back(Copy(_original, _parent));
  Complete();
}
// The posted Run still comes, finds the operation done and copies nothing.
void CopyOperation::Cancel() { Complete(); }
std::string CopyOperation::ToString() const { return "CopyOperation (" + _original->GetName() + ")"; }

void CopyAuthoredFields(const Object& from, Object& to) {
  if (!to.GetType().IsSubclassOf(from.GetType())) throw ArgumentException("the classes differ", "to");
  Copier copier;
  // The const is cast away because BeforeSave is called on the source and may change it.
  copier.CopyFields(const_cast<Object&>(from), to);
  copier.Finish();
}

}  // namespace rt
