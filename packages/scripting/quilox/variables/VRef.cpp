/*
 * Makes variables over new constant sources. The typed factories, generated per kind and form,
 * wrap their value directly, while CreateInstance finds the maker for a run-time type in a table,
 * makes the variable on its starting value and then writes the boxed value into the source.
 */
#include "scripting/quilox/variables/VRef.h"

#include "scripting/quilox/variables/VariablesUtil.h"

namespace Quillfox::VRef {
namespace {

template <class T>
rt::Ref<VariableRef<T>> Constant(T val, bool readOnly) {
  return rt::New<VariableRef<T>>(rt::New<BasicRefType<T>>(std::move(val), readOnly));
}

template <class T>
rt::Ref<VariableReferenceBase> AnyConstant(bool readOnly) {
  // Takes the starting value from a throwaway source, so that a colour starts as white whatever
  // T() gives.
  return Constant(rt::New<BasicRefType<T>>()->val, readOnly);
}

struct Maker {
  // Kept as a function so that the table can be constexpr; the search calls it and compares type
  // addresses.
  rt::TypeFn varRefType;
  rt::Ref<VariableReferenceBase> (*make)(bool readOnly);
};
#define MAKER(Name, T) {&VariableRef<T>::StaticType, &AnyConstant<T>},
#define MAKERS(Kind, T) QUILLFOX_FORMS(MAKER, Kind, T)
constexpr Maker kMakers[] = {QUILLFOX_FACTORY_KINDS(MAKERS)};

}  // namespace

#define FACTORY(Name, T) \
  rt::Ref<VariableRef<T>> Basic::Name(T val, bool readOnly) { return Constant(std::move(val), readOnly); }
#define FACTORIES(Kind, T)                         \
  FACTORY(Kind, T)                                 \
  FACTORY(Kind##List, rt::Ref<List<T>>)            \
  FACTORY(Kind##List, rt::Ref<StringKeyMap##Kind>) \
  FACTORY(Kind##List, rt::Ref<StringKeyMap##Kind##List>)
QUILLFOX_FACTORY_KINDS(FACTORIES)

rt::Ref<VariableReferenceBase> Basic::CreateInstance(const rt::Type& tVal, const rt::Box& val, bool readOnly) {
  // The type table knows a map only as the StringKeyMap that its class derives from.
  const rt::Type* map = VariablesUtil::GetGenericBaseType(&tVal, VariablesUtil::stringKeyMapType());
  const rt::Type* varRefType = VariablesUtil::GetVarRefType(map ? *map : tVal);
  auto maker = std::ranges::find(kMakers, varRefType, [](const Maker& each) { return &each.varRefType(); });
  if (maker == std::end(kMakers)) throw rt::ArgumentException(fmt::format("不支持的类型:{}", tVal.GetFullName()));
  rt::Ref<VariableReferenceBase> variable = maker->make(readOnly);
  // Writes to the source and not through the variable, so a box of another type throws to the
  // caller instead of becoming an error record. A read-only constant still takes it.
  if (!val.IsEmpty()) variable->GetRefType()->SetRawValue(val);
  return variable;
}

}  // namespace Quillfox::VRef
