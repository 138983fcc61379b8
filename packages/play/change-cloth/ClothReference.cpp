/*
 * Keeps the scene objects of one garment by slot, with a flag for whether each slot is shown.
 * ChangeClothesRole fills it through Update, then switches or destroys slots, and learns which
 * were shown so that it can bring back the default parts. The record changes before the objects
 * do, so a callback that asks in between finds the new state.
 */
#include "play/change-cloth/ClothReference.h"

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"

RT_CLASS(Kestrum::Nimbo::ChangeCloth::WornCloth, RT_BASES(rt::Component),
         RT_FIELD(wearer).Hidden().With(rt::Serialized), RT_FIELD(clothName).Hidden().With(rt::Serialized),
         RT_FIELD(bodyKey).Hidden().With(rt::Serialized));

// Showing and hiding run the objects' callbacks, which may change clothes themselves: every walk is over a copy.
namespace Kestrum::Nimbo::ChangeCloth {

void Discard(const rt::Ref<rt::SceneObject>& object) {
  if (!object) return;
  object->SetActive(false);
  // The object is tested again because deactivating it runs callbacks, and one of them may have
  // destroyed it.
  if (object) object->GetTransform()->SetParent(nullptr, false);
  rt::Destroy(object);
}

static void Discard(const ObjectList& objects) {
  for (const auto& object : std::vector(*objects)) Discard(object);
}

void ClothReference::Update(const std::string& bodyKey, const rt::Ref<rt::SceneObject>& object) {
  _decorations[bodyKey].List->push_back(object);
}

void ClothReference::SetActive(const std::string& bodyKey, bool active) {
  auto slot = _decorations.find(bodyKey);
  if (slot == _decorations.end()) return;
  slot->second.Active = active;
  for (const auto& object : std::vector(*slot->second.List))
    if (object) object->SetActive(active);
}

bool ClothReference::IsShown(const std::string& bodyKey) const {
  auto slot = _decorations.find(bodyKey);
  return slot != _decorations.end() && slot->second.Active;
}

bool ClothReference::TryDestroy(const std::string& bodyKey, bool& wasShown) {
  wasShown = IsShown(bodyKey);
  const ObjectList objects = GetList(bodyKey);
  if (!objects) return false;
  _decorations.erase(bodyKey);
  Discard(objects);
  return true;
}

// The copy also keeps `key` alive, which TryDestroy still needs while it erases that slot from the
// map.
void ClothReference::TryDestroyInactive() {
  bool wasShown;
  for (const auto& [key, slot] : rt::OrderedMap(_decorations))
    if (!slot.Active) TryDestroy(key, wasShown);
}

// The action runs once a slot's objects are gone, so a default part never shows together with the
// garment it replaces.
void ClothReference::TryDestoryAll(const rt::Action<const std::string&>& action) {
  for (const auto& [key, slot] : std::exchange(_decorations, {})) {
    Discard(slot.List);
    if (slot.Active && action) action(key);
  }
}

void ClothReference::ForEach(const rt::Action<const std::string&>& action) const {
  for (const auto& [key, slot] : rt::OrderedMap(_decorations)) action(key);
}

ObjectList ClothReference::GetList(const std::string& bodyKey) const {
  auto slot = _decorations.find(bodyKey);
  return slot == _decorations.end() ? nullptr : slot->second.List;
}

}  // namespace Kestrum::Nimbo::ChangeCloth
