#pragma once
#include "play/change-cloth/ClothInfo.h"

namespace Kestrum::Nimbo::ChangeCloth {

class ChangeClothesRole;
class ClothReference;

// One part of a garment, on the garment's template. ChangeClothesRole.h shows how both are authored.
class PartCloth : public rt::Component {
  RT_OBJECT(PartCloth)
  std::string _clothName;
  ClothInfo _clothInfo;

  const std::string& GetClothName() const { return _clothName; }
  void SetClothName(const std::string& name) { _clothName = name; }
  std::string GetBodyKey() const { return _clothInfo.GetBodyKey(); }
  void SetBodyKey(const std::string& key) { _clothInfo.SetBodyKey(key); }
  const std::string& GetClothBonePath() const { return _clothInfo.GetClothBonePath(); }
  void SetClothBonePath(const std::string& path) { _clothInfo.SetClothBonePath(path); }

  // Called on a fresh copy of the template: hangs it on its bone, or hands its meshes over to the character's skeleton
  // and destroys the rest of it. What stays on the character is entered in `reference`.
  void ChangeCloth(const rt::Ref<ChangeClothesRole>& role, const rt::Ref<ClothReference>& reference);

  // Returns the names from below `rootParent` down to `transform`, joined with "/"; none for a missing transform. For
  // a transform that is not below the root, the path begins at the top of its tree.
  static std::optional<std::string> GetRelativePath(const rt::Ref<rt::Transform>& transform,
                                                    const rt::Ref<rt::Transform>& rootParent, bool isIncludeRoot);
  // The same, with the nearest node that is named like `rootParent` as the root.
  static std::optional<std::string> GetRelativePathByName(const rt::Ref<rt::Transform>& transform,
                                                          const rt::Ref<rt::Transform>& rootParent, bool isIncludeRoot);

 private:
  void HangOnBone(const rt::Ref<rt::Transform>& roleRoot, ClothReference& reference);
  rt::Ref<rt::Transform> FindReplaceBone(const rt::Ref<rt::Transform>& bone,
                                         const rt::Ref<rt::Transform>& roleRoot) const;
};

}  // namespace Kestrum::Nimbo::ChangeCloth
