/*
 * Works out which slot a part fills and where the garment's skeleton starts. Slots are compared by
 * key alone, and the key is the name of a standard part or, for a custom one, a free string.
 * PartCloth calls Init on a skinned part before it replaces any bone, since RootBone is set there.
 */
#include "play/change-cloth/ClothInfo.h"

#include <deque>

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::ChangeCloth {

RT_CLASS(ClothInfo, RT_FIELD(_bodyPart), RT_FIELD(_bodyKey), RT_FIELD(_isCustom), RT_FIELD(_clothDecorations),
         RT_FIELD(_clothBonePath), RT_FIELD(RootBone));

namespace {

// Searches breadth first, `top` included, so among several bones of that name the one nearest the
// top wins.
rt::Ref<rt::Transform> FindNearest(const rt::Ref<rt::Transform>& top, const std::string& name) {
  for (std::deque open{top}; !open.empty(); open.pop_front()) {
    rt::Ref<rt::Transform> node = open.front();
    if (node->GetName() == name) return node;
    open.insert(open.end(), node->GetChildren().begin(), node->GetChildren().end());
  }
  return nullptr;
}

}  // namespace

// Written out because the first value is named like a macro.
const rt::Type& RtEnumType(BodyPart) {
  using RtE = BodyPart;
  // These names are the slot keys, which the marks on worn objects carry too. An info with no part
  // set gets the key "NULL".
  static constexpr rt::EnumValue values[] = {
      {"NULL", 0},
      RT_EACH(RT_ENUM_VALUE, 头部, 眉毛, 眼睛, 耳朵, 鼻子, 面纹, 嘴巴, 双手, 身体, 双脚, 装饰0, 装饰1, 装饰2, 装饰3,
              装饰4, 装饰5, 装饰6, 装饰7, 装饰8, 装饰9)};
  static const rt::Type type([] {
    auto init = rt::detail::MakeInit<BodyPart>(rt::Kind::Enum, "BodyPart");
    init.ops = rt::detail::MakeComparableOps<BodyPart>();
    init.container.element = &rt::TypeOf<int>;
    init.values = values;
    return init;
  }());
  return type;
}

std::string ClothInfo::GetBodyKey() const { return _isCustom ? _bodyKey : rt::EnumName(_bodyPart); }

void ClothInfo::SetBodyKey(const std::string& key) {
  // A standard slot takes its key from _bodyPart, so a key set here would have no effect.
  if (!_isCustom) throw rt::ArgumentException("换装：动态设置部位Key仅限于自定义");
  _bodyKey = key;
}

void ClothInfo::Init(const rt::Ref<rt::Transform>& part, const rt::Ref<rt::Transform>& roleRootBone) {
  if (!roleRootBone)
    throw rt::ArgumentNullException("roleRootBone",
                                    "换装：参数异常，人物根骨骼不能为空！当前替换服装：" + part->GetName());
  const std::string& name = roleRootBone->GetName();
  RootBone = part->Find(name);
  if (!RootBone) RootBone = FindNearest(part, name);
  if (!RootBone) throw rt::ArgumentException("换装：自动获取根节点失败，无法找到与角色根骨骼同名节点：" + name);
}

}  // namespace Kestrum::Nimbo::ChangeCloth
