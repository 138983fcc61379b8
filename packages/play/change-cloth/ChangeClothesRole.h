#pragma once
#include "play/change-cloth/ClothReference.h"
#include "play/change-cloth/PartCloth.h"

namespace Kestrum::Nimbo::ChangeCloth {

// Dresses a character. A garment is copied from its template when it is first put on, and hides whatever else is in
// its slot, the character's default part too.
//
//   role->ChangeCloth("crown");            puts on every registered part of that name
//   role->ClearCloth(BodyPart::头部);      takes off what is on the head: the hair is back
//
//   object Figure
//     Kestrum.Nimbo.ChangeCloth.ChangeClothesRole
//       _rootBone: &hip
//       _curClothInfos:
//         - {_bodyPart: 头部 _clothBonePath: "Head/Hair"}
//       _partClothes: [&crown &coat]
//     object Hip &hip
//       object Head
//         object Hair
//   object Wardrobe
//     active: false
//     # A rigid part hangs on the bone at its path, with no offset and a scale of 1: what shows lies below it.
//     object Crown
//       Kestrum.Nimbo.ChangeCloth.PartCloth &crown
//         _clothName: "crown"
//         _clothInfo: {_bodyPart: 头部 _clothBonePath: "Head"}
//     # A skinned part brings bones that are named like the character's, and its meshes on objects of their own.
//     # What else hangs on its bones stays on the character for good: a stiff bow is a skinned mesh too, with one bone.
//     object Coat
//       Kestrum.Nimbo.ChangeCloth.PartCloth &coat
//         _clothName: "coat"
//         _clothInfo: {_bodyPart: 身体 _clothDecorations: [&cloth]}
//       object Hip &coatHip
//       object Cloth
//         SkinnedMeshRenderer &cloth
//           bones: [&coatHip]
class ChangeClothesRole : public rt::Component {
  RT_OBJECT(ChangeClothesRole)
  // Names a slot: a standard one, or any by its key.
  struct Slot {
    Slot(BodyPart part) : key(rt::EnumName(part)) {}
    Slot(std::string key) : key(std::move(key)) {}
    Slot(const char* key) : key(key) {}
    std::string key;
  };

  // These are read once, when the component is created: code that builds a character sets them while it is inactive.
  rt::Ref<rt::Transform> _rootBone;
  std::vector<ClothInfo> _curClothInfos;         // the character's default parts
  std::vector<rt::Ref<PartCloth>> _partClothes;  // the registry of what it may wear
  // It begins with the registered part at ClothIndex on, unless it is a copy that wears something already.
  bool IsInitClothByIndex = false;
  int ClothIndex = -1;

  const rt::Ref<rt::Transform>& GetRootBone() const { return _rootBone; }
  void SetRootBone(const rt::Ref<rt::Transform>& bone) { _rootBone = bone; }

  // The registry; what is worn stays. A part with the name and slot of a registered one only counts with `isReplace`.
  void AddCloth(const rt::Ref<PartCloth>& partCloth, bool isReplace = false);
  void AddCloth(const rt::Ref<rt::SceneObject>& partClothObj, bool isReplace = false);
  void RemoveCloth(rt::Ref<PartCloth> partCloth);
  void RemoveCloth(const rt::Ref<rt::SceneObject>& partClothObj);
  void RemoveCloth(Slot slot);
  void RemoveCloth(std::string clothName, Slot slot);
  void RemoveClothByName(std::string clothName);

  // Put parts on, registered or not. A skeleton that does not fit is an ArgumentException.
  void ChangeCloth(rt::Ref<PartCloth> partCloth);
  void ChangeCloth(const rt::Ref<rt::SceneObject>& partClothObj);
  void ChangeCloth(std::vector<rt::Ref<PartCloth>> partClothes);
  // Puts on the whole garment: what has been worn of it, and its other registered parts.
  void ChangeCloth(std::string clothName);
  void ChangeCloth(std::string clothName, Slot slot);

  // Hide garments and show the default parts. The objects stay for the next time.
  void ClearCloth(Slot slot);
  void ClearCloth(const std::string& clothName, Slot slot);
  void ClearClothByName(const std::string& clothName);
  void ClearAllCloth();

  // Destroy the objects of garments, and show the default part where one was shown.
  void DestroyCloth(Slot slot);
  void DestroyCloth(const std::string& clothName, Slot slot);
  void DestroyClothByName(const std::string& clothName);
  void DestroyInactiveCloth();
  void DestroyAllCloth();

  // Returns the objects that the garment has in the slot, or null. Without `isCopy` it is the character's own list.
  ObjectList GetCurClothSceneObjects(const std::string& clothName, Slot slot, bool isCopy);

  static void SetLayer(const rt::Ref<rt::SceneObject>& obj, int layer, bool includeChild);

 protected:
  void OnCreated() override { InitSelf(); }

 private:
  // Returns the component, which callers hold while the callbacks of garments run.
  rt::Ref<ChangeClothesRole> InitSelf();
  void AddDefaultPart(const ClothInfo& info);
  void FindWornClothes();
  void PutOn(rt::Ref<PartCloth> part, const std::string& clothName, const std::string& bodyKey);
  void Make(const rt::Ref<PartCloth>& part, const rt::Ref<ClothReference>& reference, const std::string& bodyKey);
  void ShowDefault(const std::string& bodyKey) { _defaultClothReference->SetActive(bodyKey, true); }
  void Hide(const rt::Ref<ClothReference>& reference, const std::string& bodyKey);
  void HideAll(const rt::Ref<ClothReference>& reference);
  void DestroySlot(const rt::Ref<ClothReference>& reference, const std::string& bodyKey);
  rt::Ref<ClothReference> FindReference(const std::string& clothName) const;
  rt::Ref<ClothReference> FindOrAddReference(const std::string& clothName);

  std::vector<rt::Ref<ClothReference>> _clothReferences;
  const rt::Ref<ClothReference> _defaultClothReference = rt::New<ClothReference>("Default");
  bool _isInitSelf = false;
};

}  // namespace Kestrum::Nimbo::ChangeCloth
