#pragma once
#include <memory>

#include "engine/core/Delegate.h"
#include "engine/core/OrderedMap.h"
#include "engine/scene/SceneObject.h"

namespace Kestrum::Nimbo::ChangeCloth {

using ObjectList = std::shared_ptr<std::vector<rt::Ref<rt::SceneObject>>>;

// Destroys something that a character has on. It leaves the character at once: a copy that is made in this frame would
// keep it.
void Discard(const rt::Ref<rt::SceneObject>& object);

// Marks an object that a character wears. So a copy of the character knows what it has on.
class WornCloth : public rt::Component {
  RT_OBJECT(WornCloth)
  rt::Ref<rt::Component> wearer;
  std::string clothName, bodyKey;
};

// The objects that one garment has put on a character, slot by slot.
class ClothReference : public rt::Object {
  RT_LOCAL_OBJECT(ClothReference, rt::Object)
  explicit ClothReference(std::string clothName) : ClothName(std::move(clothName)) {}

  const std::string ClothName;

  bool GetHasBody() const { return !_decorations.empty(); }
  // Adds the object to the slot. A new slot counts as shown.
  void Update(const std::string& bodyKey, const rt::Ref<rt::SceneObject>& object);
  void SetActive(const std::string& bodyKey, bool active);
  bool IsShown(const std::string& bodyKey) const;
  // Destroys the slot's objects and forgets the slot. Returns false when there is no such slot.
  bool TryDestroy(const std::string& bodyKey, bool& wasShown);
  void TryDestroyInactive();
  // Destroys every slot, and calls the action with the key of each one that was shown.
  void TryDestoryAll(const rt::Action<const std::string&>& action);
  void ForEach(const rt::Action<const std::string&>& action) const;
  // Returns the slot's own list of objects, or null when there is no such slot.
  ObjectList GetList(const std::string& bodyKey) const;

 private:
  struct Decoration {
    ObjectList List = std::make_shared<ObjectList::element_type>();
    bool Active = true;
  };
  rt::OrderedMap<std::string, Decoration> _decorations;
};

}  // namespace Kestrum::Nimbo::ChangeCloth
