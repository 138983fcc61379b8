#pragma once
#include <unordered_set>

#include "engine/scene/SceneObject.h"

namespace rt {

// One act of copying: makes the objects, then fills them, so that references between them lead to the copies.
class Copier {
 public:
  // The copy is in no scene yet.
  Ref<SceneObject> CopyTree(SceneObject& original);
  // Returns the copy of a component of the copied tree, or none when that copy could not be made.
  Ref<Component> GetCopyOf(const Ref<Component>& original) const;
  void CopyFields(Object& from, Object& to);
  // Calls AfterLoad. Before it, nothing that was copied may be used.
  void Finish();

 private:
  Ref<SceneObject> MakeTree(SceneObject& original);
  Ref<Component> MakeComponent(Component& original);
  void CopyFields(const Type& type, const void* from, void* to);
  void CopyValue(const Type& type, const void* from, void* to, bool byReference);
  void CopyOwned(const Type& type, const void* from, void* to, bool byReference);

  std::vector<std::pair<Ref<Component>, Ref<Component>>> _components;  // original and copy
  OrderedMap<Object*, Ref<Object>> _copies;
  std::unordered_set<const Object*> _filled;  // of what the constructors had made
  std::vector<Ref<Object>> _loaded;
};

}  // namespace rt
