#pragma once
// The bodies of both tables. Each has a file of its own, since one of them alone takes half a minute to compile.
#include "engine/animation/Animator.h"
#include "engine/assets/TextAsset.h"
#include "engine/audio/AudioClip.h"
#include "engine/core/Describe.h"
#include "engine/graphics/Texture2D.h"
#include "engine/math/Gradient.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Text.h"
#include "engine/ui/UIImage.h"
#include "scene-tools/coding-tools/SceneData.h"

namespace Kestrum::CodingTools {

template <class T>
T StartingValue() {
  if constexpr (std::same_as<T, rt::Color>) return rt::Color::White();
  if constexpr (std::same_as<T, rt::AnimationCurve>) return rt::AnimationCurve::Linear(0, 0, 1, 1);
  if constexpr (std::same_as<T, rt::Ref<rt::Gradient>>) return rt::New<rt::Gradient>();
  return {};
}

template <bool IsArray, class List, class Cache>
void InitCache(Cache& cache, const List& list) {
  if (cache.size() == list.size()) return;
  cache.clear();
  for (size_t i = 0; i < list.size(); ++i) {
    if (cache.contains(list[i].Key))
      throw rt::ArgumentException("An item with the same key has already been added. Key: " + list[i].Key);
    if constexpr (IsArray)
      cache.emplace(list[i].Key, i);
    else
      cache.emplace(list[i].Key, list[i].Value);
  }
}

inline size_t CheckIndex(int index, size_t count) {
  if (index < 0 || size_t(index) >= count) throw rt::ArgumentOutOfRangeException("index");
  return index;
}

template <class T>
const rt::Type& DataBase<T>::StaticType() {
  using Self = DataBase;
  // Alone among the kinds, a gradient is neither a plain value nor an asset: it belongs to its entry.
  using Gradient = rt::Ref<rt::Gradient>;
  constexpr bool isOwned = std::same_as<T, Gradient> || std::same_as<T, std::optional<std::vector<Gradient>>>;
  static constexpr rt::Member value = RT_FIELD(Value).With(rt::Serialized);
  static constexpr rt::Member members[] = {RT_FIELD(Key), isOwned ? value.With(rt::ByReference) : value};
  static const rt::Type type(rt::detail::DescribeInit<Self>("DataBase", members));
  return type;
}

template <bool IsArray>
template <class Use>
void SceneDataTable<IsArray>::WithKind(SceneDataType kind, Use use) {
#define KIND(Name, Number, T) \
  if (kind == SceneDataType::Name) return use(Name##Datas, _cacheOf##Name);
  SCENE_DATA_KINDS(KIND)
#undef KIND
}

template <bool IsArray>
template <class T>
auto SceneDataTable<IsArray>::GetData(SceneDataType kind, std::vector<DataBase<Stored<T>>>& list, Cache<T>& cache,
                                      const std::string& label, const std::string& id) -> Result<T> {
  InitCache<IsArray>(cache, list);
  auto found = cache.find(label + id);
  if (found == cache.end()) {
    DebugError(fmt::format("找不到标签:[{}],ID:[{}]的值!({})", label, id, rt::Box(kind).ToString()));
    return {};
  }
  if constexpr (IsArray) {
    auto& entry = list[found->second];
    if (entry.Key == found->first) return entry.Value ? &*entry.Value : nullptr;
    cache.clear();  // another entry has taken that place
    return GetData<T>(kind, list, cache, label, id);
  } else {
    return found->second;
  }
}

#define KIND(Name, Number, T)                                                                           \
  template <bool IsArray>                                                                               \
  auto SceneDataTable<IsArray>::Get##Name(const std::string& id)->Result<T> {                           \
    return Get##Name(GetFirstLabel(id), id);                                                            \
  }                                                                                                     \
  template <bool IsArray>                                                                               \
  auto SceneDataTable<IsArray>::Get##Name(const std::string& label, const std::string& id)->Result<T> { \
    return GetData<T>(SceneDataType::Name, Name##Datas, _cacheOf##Name, label, id);                     \
  }
SCENE_DATA_KINDS(KIND)
#undef KIND

template <bool IsArray>
std::string SceneDataTable<IsArray>::GetFirstLabel(const std::string& id) {
  if (LabelData.empty()) DebugError("当前标签无数据或着为空! ID:" + id);
  return LabelData[CheckIndex(0, LabelData.size())];
}

template <bool IsArray>
bool SceneDataTable<IsArray>::Contain(const std::string& label, const std::string& id, SceneDataType kind) {
  bool contains = false;
  WithKind(kind, [&](auto& list, auto& cache) {
    InitCache<IsArray>(cache, list);
    contains = cache.contains(label + id);
  });
  return contains;
}

template <bool IsArray>
int SceneDataTable<IsArray>::GetIndex(SceneDataType kind, const std::string& key) {
  int index = -1;
  WithKind(kind, [&](auto& list, auto&) {
    for (size_t i = 0; i < list.size() && index < 0; ++i)
      if (list[i].Key == key) index = int(i);
  });
  if (index < 0) DebugError(rt::Box(kind).ToString() + "类型找不到key:" + key);
  return index;
}

template <bool IsArray>
void SceneDataTable<IsArray>::AddValueData(SceneDataType kind, const std::string& key) {
  WithKind(kind, [&]<class T>(std::vector<DataBase<T>>& list, auto&) { list.push_back({key, StartingValue<T>()}); });
}

template <bool IsArray>
void SceneDataTable<IsArray>::RemoveValueData(SceneDataType kind, int index) {
  WithKind(kind, [&](auto& list, auto&) { list.erase(list.begin() + CheckIndex(index, list.size())); });
}

template <bool IsArray>
void SceneDataTable<IsArray>::ChangeValueDataKey(SceneDataType kind, const std::string& oldKey,
                                                 const std::string& key) {
  const int index = GetIndex(kind, oldKey);
  WithKind(kind, [&](auto& list, auto&) { list[CheckIndex(index, list.size())].Key = key; });
}

template <bool IsArray>
void SceneDataTable<IsArray>::OnDestroyed() {
  if (rt::Action<> action = std::exchange(_destroyAction, {})) action();
}

}  // namespace Kestrum::CodingTools
