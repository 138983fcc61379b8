#include "app-3d/hotfix-core/ComplexData.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/scene/content/Authored.h"

namespace App::Main {

RT_CLASS(ColorItem, RT_FIELD(key), RT_FIELD(value));
RT_CLASS(CurveItem, RT_FIELD(key), RT_FIELD(value));
RT_CLASS(ComplexData, RT_BASES(rt::DataAsset), RT_FIELD(_colors).As("colors").Hidden().With(rt::Serialized),
         RT_FIELD(_curves).As("curves").Hidden().With(rt::Serialized));

namespace {
template <class Item>
auto Find(const std::vector<Item>& items, const std::string& key, decltype(Item::value) fallback) {
  if (rt::IsBlank(key)) {
    rt::LogError("[ComplexData] 无效的Key：" + key);
    return fallback;
  }
  auto found = std::ranges::find(items, key, &Item::key);
  if (found != items.end()) return found->value;
  rt::LogError("[ComplexData] 不存在Key：" + key);
  return fallback;
}
}  // namespace

rt::Color ComplexData::GetColor(const std::string& key) const { return Find(_colors, key, {0, 0, 0, 1}); }
rt::AnimationCurve ComplexData::GetCurve(const std::string& key) const {
  return Find(_curves, key, rt::AnimationCurve::Constant(0, 1, 1));
}

}  // namespace App::Main
