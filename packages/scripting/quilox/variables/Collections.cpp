// Describes the lists and maps of all kinds.
#include "scripting/quilox/variables/Definitions.h"
#include "scripting/quilox/variables/Map.h"

namespace Quillfox {

RT_CLASS(IMap, RT_BASES(Collection));

template <class T>
const rt::Type& List<T>::StaticType() {
  using Self = List;
  // The InstanceOf line is what lets code at run time ask a list for its item type.
  static constexpr rt::Member members[] = {RT_BASES(UntypedList), InstanceOf<T>(&VariablesUtil::listTypeGeneric),
                                           StoredValue(RT_FIELD(_items).As("items"))};
  return DescribeKind<Self>("{}List", kKindName<T>, members);
}

template <class T>
const rt::Type& StringKeyMap<T>::StaticType() {
  using Self = StringKeyMap;
  // Keys and values are stored as two separate lists.
  static constexpr rt::Member members[] = {RT_BASES(IMap), InstanceOf<T>(&VariablesUtil::stringKeyMapType),
                                           StoredValue(RT_FIELD(_keyList)), StoredValue(RT_FIELD(_valList))};
  return DescribeKind<Self>("StringKeyMap<{}>", kKindName<T>, members);
}

template <class T>
const rt::Type& NamedMap<T>::StaticType() {
  using Self = NamedMap;
  // Has no InstanceOf line of its own, so GetGenericDefinition gives null for it; only its base
  // counts as the instance.
  static constexpr rt::Member members[] = {RT_BASES(StringKeyMap<T>)};
  return DescribeKind<Self>("StringKeyMap{}", kKindName<T>, members);
}

#define DEFINE_CLASS(...)                             \
  template const rt::Type& __VA_ARGS__::StaticType(); \
  QUILLFOX_REGISTER(__VA_ARGS__)
// Only the NamedMap is registered, so content finds a map by that name and not by the one with
// angle brackets.
#define DEFINE_MAPS(T)                                    \
  template const rt::Type& StringKeyMap<T>::StaticType(); \
  DEFINE_CLASS(NamedMap<T>)
// Gives each kind three registered classes: its list, the map of its values and the map of its
// lists.
#define DEFINE_COLLECTIONS(Kind, T) DEFINE_CLASS(List<T>) DEFINE_MAPS(T) DEFINE_MAPS(rt::Ref<List<T>>)
QUILLFOX_KINDS(DEFINE_COLLECTIONS)

}  // namespace Quillfox
