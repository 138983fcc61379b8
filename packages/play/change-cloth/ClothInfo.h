#pragma once
#include "engine/render/MeshRenderer.h"

namespace Kestrum::Nimbo::ChangeCloth {

// The standard slots of a body: none, head, eyebrows, eyes, ears, nose, face markings, mouth, hands, body, feet, and
// ten for decorations. The name of a value is the key of its slot.
// clang-format off
enum class BodyPart {
  NULL_, 头部, 眉毛, 眼睛, 耳朵, 鼻子, 面纹, 嘴巴, 双手, 身体, 双脚,
  装饰0, 装饰1, 装饰2, 装饰3, 装饰4, 装饰5, 装饰6, 装饰7, 装饰8, 装饰9
};
// clang-format on
const rt::Type& RtEnumType(BodyPart);

// What fills one slot of a body: a part of a garment, or what the character wears there by default.
struct ClothInfo {
  RT_RECORD(ClothInfo)
  BodyPart _bodyPart = BodyPart::NULL_;
  std::string _bodyKey;  // names the slot in place of _bodyPart when _isCustom is set
  bool _isCustom = false;
  // The part is either these meshes, which follow the skeleton, or one rigid object at this path below the root bone.
  std::vector<rt::Ref<rt::SkinnedMeshRenderer>> _clothDecorations;
  std::string _clothBonePath;
  rt::Ref<rt::Transform> RootBone;  // the garment's own, found by Init

  std::string GetBodyKey() const;
  // Throws an ArgumentException unless the slot is a custom one.
  void SetBodyKey(const std::string& key);
  const std::vector<rt::Ref<rt::SkinnedMeshRenderer>>& GetClothDecorations() const { return _clothDecorations; }
  const std::string& GetClothBonePath() const { return _clothBonePath; }
  void SetClothBonePath(const std::string& path) { _clothBonePath = path; }
  const rt::Ref<rt::Transform>& GetRootBone() const { return RootBone; }

  // Finds the garment's bone that is named like the character's root bone. Throws an ArgumentException without one.
  void Init(const rt::Ref<rt::Transform>& part, const rt::Ref<rt::Transform>& roleRootBone);
};

}  // namespace Kestrum::Nimbo::ChangeCloth
