/*
 * Puts garments on a character, slot by slot, and takes them off again. The ChangeCloth overloads
 * all end in PutOn, which clears the slot, has Make copy a template where the garment has nothing
 * there yet, and swaps the default part for the result. _clothReferences holds the objects made
 * for each garment name, and _defaultClothReference the character's own parts. Clearing only hides
 * objects, while destroying also drops them from their reference. InitSelf fills both kinds of
 * reference, so the methods that deal with worn clothes call it first.
 */
#include "play/change-cloth/ChangeClothesRole.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/content/Copy.h"

namespace Kestrum::Nimbo::ChangeCloth {

RT_CLASS(ChangeClothesRole, RT_BASES(rt::Component), RT_FIELD(_rootBone), RT_FIELD(_curClothInfos),
         RT_FIELD(_partClothes), RT_FIELD(IsInitClothByIndex), RT_FIELD(ClothIndex), RT_PROPERTY(RootBone),
         RT_OVERLOAD(ChangeCloth, void (Self::*)(std::string)), RT_METHOD(ClearClothByName), RT_METHOD(ClearAllCloth),
         RT_METHOD(DestroyClothByName), RT_METHOD(DestroyInactiveCloth), RT_METHOD(DestroyAllCloth));

namespace {

auto IsPart(const std::string& clothName, const std::string& bodyKey) {
  return [=](const rt::Ref<PartCloth>& part) {
    return part && part->GetClothName() == clothName && part->GetBodyKey() == bodyKey;
  };
}

}  // namespace

// The flag is set before any work, as the ChangeCloth at the end calls InitSelf again and must get
// back at once. Worn clothes are looked up before ClothIndex is used: a copy that wears something
// has references by then. An index of -1, or one past the end of the registry, puts nothing on.
rt::Ref<ChangeClothesRole> ChangeClothesRole::InitSelf() {
  rt::Ref self(this);
  if (std::exchange(_isInitSelf, true)) return self;
  if (!_rootBone) {
    rt::Log("换装：初始化自身的时候RootBone为空，不再初始化自身。");
    return self;
  }
  for (const ClothInfo& info : _curClothInfos) AddDefaultPart(info);
  FindWornClothes();
  if (IsInitClothByIndex && _clothReferences.empty() && ClothIndex >= 0 && ClothIndex < std::ssize(_partClothes))
    ChangeCloth(_partClothes[ClothIndex]);
  return self;
}

// An empty path stands for skinned meshes, any other for one object below the root bone: with Hip
// as the root, "Head/Hair" is Hip/Head/Hair. A path that leads nowhere is only logged, so the
// other default parts still register.
void ChangeClothesRole::AddDefaultPart(const ClothInfo& info) {
  const std::string& path = info.GetClothBonePath();
  if (path.empty()) {
    for (const auto& skin : info.GetClothDecorations())
      if (skin) _defaultClothReference->Update(info.GetBodyKey(), skin->GetSceneObject());
  } else if (auto node = _rootBone->Find(path)) {
    _defaultClothReference->Update(info.GetBodyKey(), node->GetSceneObject());
  } else {
    rt::LogError("换装：根骨骼:" + _rootBone->GetName() + "不存在该路径节点:" + path);
  }
}

// Rebuilds the references of a copied character from the marks that Make left. Marks of another
// wearer are skipped, such as a character that hangs below this one. Update opens a slot as shown,
// so one that was hidden needs SetActive afterwards, or Hide would take it for visible.
void ChangeClothesRole::FindWornClothes() {
  for (const auto& worn : GetComponentsInChildren<WornCloth>(true)) {
    if (worn->wearer != rt::Ref(this)) continue;
    const auto reference = FindOrAddReference(worn->clothName);
    reference->Update(worn->bodyKey, worn->GetSceneObject());
    if (!worn->GetSceneObject()->GetActiveSelf()) reference->SetActive(worn->bodyKey, false);
  }
}

rt::Ref<ClothReference> ChangeClothesRole::FindOrAddReference(const std::string& clothName) {
  const auto reference = FindReference(clothName);
  return reference ? reference : _clothReferences.emplace_back(rt::New<ClothReference>(clothName));
}

rt::Ref<ClothReference> ChangeClothesRole::FindReference(const std::string& clothName) const {
  for (const auto& reference : _clothReferences)
    if (reference->ClothName == clothName) return reference;
  return nullptr;
}

void ChangeClothesRole::AddCloth(const rt::Ref<PartCloth>& partCloth, bool isReplace) {
  if (!partCloth) return;
  auto twin = std::ranges::find_if(_partClothes, IsPart(partCloth->GetClothName(), partCloth->GetBodyKey()));
  if (twin == _partClothes.end())
    _partClothes.push_back(partCloth);
  else if (isReplace)
    *twin = partCloth;
}

void ChangeClothesRole::AddCloth(const rt::Ref<rt::SceneObject>& partClothObj, bool isReplace) {
  for (const auto& part : partClothObj->GetComponents<PartCloth>()) AddCloth(part, isReplace);
}

// The part is taken by value: a reference to an element of _partClothes would change while
// std::erase shifts the others down.
void ChangeClothesRole::RemoveCloth(rt::Ref<PartCloth> partCloth) { std::erase(_partClothes, partCloth); }

void ChangeClothesRole::RemoveCloth(const rt::Ref<rt::SceneObject>& partClothObj) {
  for (const auto& part : partClothObj->GetComponents<PartCloth>()) RemoveCloth(part);
}

void ChangeClothesRole::RemoveCloth(Slot slot) {
  std::erase_if(_partClothes, [&](const auto& part) { return part && part->GetBodyKey() == slot.key; });
}

void ChangeClothesRole::RemoveCloth(std::string clothName, Slot slot) {
  std::erase_if(_partClothes, IsPart(clothName, slot.key));
}

void ChangeClothesRole::RemoveClothByName(std::string clothName) {
  std::erase_if(_partClothes, [&](const auto& part) { return part && part->GetClothName() == clothName; });
}

void ChangeClothesRole::ChangeCloth(rt::Ref<PartCloth> partCloth) {
  auto self = InitSelf();
  if (partCloth) PutOn(partCloth, partCloth->GetClothName(), partCloth->GetBodyKey());
}

void ChangeClothesRole::ChangeCloth(const rt::Ref<rt::SceneObject>& partClothObj) {
  ChangeCloth(partClothObj->GetComponents<PartCloth>());
}

void ChangeClothesRole::ChangeCloth(std::vector<rt::Ref<PartCloth>> partClothes) {
  auto self = InitSelf();
  for (const auto& part : partClothes) ChangeCloth(part);
}

// All slots are collected before the first PutOn, which changes the reference and runs callbacks.
// If "crown" has been worn in 头部 and has registered parts for 头部 and 装饰0, the list is 头部, 装饰0: the
// first is shown again, the second is copied from its part.
void ChangeClothesRole::ChangeCloth(std::string clothName) {
  auto self = InitSelf();
  std::vector<std::string> slots;
  if (auto reference = FindReference(clothName))
    reference->ForEach([&](const std::string& bodyKey) { slots.push_back(bodyKey); });
  for (const auto& part : _partClothes)
    if (part && part->GetClothName() == clothName && !std::ranges::count(slots, part->GetBodyKey()))
      slots.push_back(part->GetBodyKey());
  for (const std::string& bodyKey : slots) PutOn(nullptr, clothName, bodyKey);
}

void ChangeClothesRole::ChangeCloth(std::string clothName, Slot slot) {
  auto self = InitSelf();
  PutOn(nullptr, clothName, slot.key);
}

// An animator needs no word of the new meshes: it looks for its renderers in every frame.
void ChangeClothesRole::PutOn(rt::Ref<PartCloth> part, const std::string& clothName, const std::string& bodyKey) {
  const rt::Ref<ClothReference> reference = FindOrAddReference(clothName);
  // Objects that the garment already has in the slot are used again, and `part` is ignored then,
  // even if it is another template.
  const bool isNew = !reference->GetList(bodyKey);
  if (isNew && !part) {
    auto registered = std::ranges::find_if(_partClothes, IsPart(clothName, bodyKey));
    // Returns before ClearCloth, so that what is on stays on when there is nothing to replace it.
    if (registered == _partClothes.end()) return;
    part = *registered;
  }
  // Shows the default part as well, which so remains if Make throws or adds nothing.
  ClearCloth(bodyKey);
  if (isNew) Make(part, reference, bodyKey);
  // There is no list if, for example, the bone of a rigid part was not found.
  if (!reference->GetList(bodyKey)) return;
  reference->SetActive(bodyKey, true);  // a new one, too: its template may be inactive
  _defaultClothReference->SetActive(bodyKey, false);
}

void ChangeClothesRole::Make(const rt::Ref<PartCloth>& part, const rt::Ref<ClothReference>& reference,
                             const std::string& bodyKey) {
  rt::Ref<PartCloth> worn = rt::Copy(part, GetTransform());
  // The layer is set while the copy is still one tree: ChangeCloth may spread its bones and meshes
  // over the character.
  SetLayer(worn->GetSceneObject(), GetSceneObject()->GetLayer(), true);
  try {
    worn->ChangeCloth(this, reference);
  } catch (...) {
    Discard(worn->GetSceneObject());  // one that does not fit would hang on the character
    throw;
  }
  const ObjectList objects = reference->GetList(bodyKey);
  if (!objects) return;
  for (const auto& object : std::vector(*objects)) {
    const auto mark = object->AddComponent<WornCloth>();
    mark->wearer = rt::Ref(this);
    mark->clothName = reference->ClothName;
    mark->bodyKey = bodyKey;
  }
}

void ChangeClothesRole::Hide(const rt::Ref<ClothReference>& reference, const std::string& bodyKey) {
  // Without this check, clearing a hidden garment would bring back the default part under another
  // one. With a hat on the head and a crown hidden there, clearing the crown must leave the hair
  // hidden.
  if (!reference->IsShown(bodyKey)) return;
  ShowDefault(bodyKey);
  reference->SetActive(bodyKey, false);
}

void ChangeClothesRole::HideAll(const rt::Ref<ClothReference>& reference) {
  reference->ForEach([&](const std::string& bodyKey) { Hide(reference, bodyKey); });
}

void ChangeClothesRole::ClearCloth(Slot slot) {
  auto self = InitSelf();
  for (const auto& reference : std::vector(_clothReferences)) reference->SetActive(slot.key, false);
  ShowDefault(slot.key);
}

void ChangeClothesRole::ClearCloth(const std::string& clothName, Slot slot) {
  auto self = InitSelf();
  if (auto reference = FindReference(clothName)) Hide(reference, slot.key);
}

void ChangeClothesRole::ClearClothByName(const std::string& clothName) {
  auto self = InitSelf();
  if (auto reference = FindReference(clothName)) HideAll(reference);
}

void ChangeClothesRole::ClearAllCloth() {
  auto self = InitSelf();
  for (const auto& reference : std::vector(_clothReferences)) HideAll(reference);
}

// `reference` must not be an element of _clothReferences itself, since the erase would change it:
// callers pass a local or an element of a copy. The default part returns only if this garment was
// visible, as another may still cover the slot.
void ChangeClothesRole::DestroySlot(const rt::Ref<ClothReference>& reference, const std::string& bodyKey) {
  bool wasShown = false;
  reference->TryDestroy(bodyKey, wasShown);
  if (!reference->GetHasBody()) std::erase(_clothReferences, reference);
  if (wasShown) ShowDefault(bodyKey);
}

void ChangeClothesRole::DestroyCloth(Slot slot) {
  auto self = InitSelf();
  for (const auto& reference : std::vector(_clothReferences.rbegin(), _clothReferences.rend()))
    DestroySlot(reference, slot.key);
}

void ChangeClothesRole::DestroyCloth(const std::string& clothName, Slot slot) {
  auto self = InitSelf();
  if (auto reference = FindReference(clothName)) DestroySlot(reference, slot.key);
}

void ChangeClothesRole::DestroyClothByName(const std::string& clothName) {
  auto self = InitSelf();
  rt::Ref<ClothReference> reference = FindReference(clothName);
  if (!reference) return;
  // The reference leaves the list before its objects go, so a callback that puts the same garment
  // on gets a fresh one.
  std::erase(_clothReferences, reference);
  reference->TryDestoryAll({this, &ChangeClothesRole::ShowDefault});
}

// Hidden slots cover no default part, so none has to be shown here. References without any slot go
// too, such as one that PutOn added for a name it then found no part for.
void ChangeClothesRole::DestroyInactiveCloth() {
  auto self = InitSelf();
  for (const auto& reference : _clothReferences) reference->TryDestroyInactive();
  std::erase_if(_clothReferences, [](const auto& reference) { return !reference->GetHasBody(); });
}

void ChangeClothesRole::DestroyAllCloth() {
  auto self = InitSelf();
  for (const auto& reference : std::exchange(_clothReferences, {}))
    reference->TryDestoryAll({this, &ChangeClothesRole::ShowDefault});
}

// `isCopy` copies the list, not the scene objects in it, so a caller can change it without
// touching the reference.
ObjectList ChangeClothesRole::GetCurClothSceneObjects(const std::string& clothName, Slot slot, bool isCopy) {
  auto self = InitSelf();
  rt::Ref<ClothReference> reference = FindReference(clothName);
  ObjectList list = reference ? reference->GetList(slot.key) : nullptr;
  return list && isCopy ? std::make_shared<ObjectList::element_type>(*list) : list;
}

void ChangeClothesRole::SetLayer(const rt::Ref<rt::SceneObject>& obj, int layer, bool includeChild) {
  obj->SetLayer(layer);
  if (!includeChild) return;
  for (const auto& node : obj->GetComponentsInChildren<rt::Transform>(true)) node->GetSceneObject()->SetLayer(layer);
}

}  // namespace Kestrum::Nimbo::ChangeCloth
