/*
 * Answers type questions by walking the reflected class hierarchy and comparing the addresses of
 * rt::Type objects, so two types are equal only when they are the same object. Questions about a
 * reference class mostly begin with GetValueType, which finds the template instance through
 * GetGenericBaseType and takes its argument. A null passes through these steps as "no such type",
 * and Refuse turns a failed check into false or an exception.
 */
#include "scripting/quilox/variables/VariablesUtil.h"

#include "scripting/quilox/variables/VariableRef.h"

namespace Quillfox {
namespace {

struct TypeMapping {
  rt::TypeFn valueType, varRefType;
};
// Gives four rows to a kind: for int they lead to IntRef, IntListRef, IntMapRef and IntMapListRef.
#define MAPPINGS(Kind, T)                                                                        \
  {&ValueTypeOf<T>, &Kind##Ref::StaticType}, {&List<T>::StaticType, &Kind##ListRef::StaticType}, \
      {&StringKeyMap<T>::StaticType, &Kind##MapRef::StaticType},                                 \
      {&StringKeyMap<rt::Ref<List<T>>>::StaticType, &Kind##MapListRef::StaticType},
constexpr TypeMapping kTypeMappings[] = {QUILLFOX_FACTORY_KINDS(MAPPINGS)};

// Returns the type argument of the instance of `definition` that `t` is or derives from.
const rt::Type* ArgumentOf(const rt::Type* t, const rt::Type& definition) {
  const rt::Type* instance = VariablesUtil::GetGenericBaseType(t, definition);
  return instance ? GetGenericArgument(*instance) : nullptr;
}

bool Refuse(bool throws, std::string_view pattern, const rt::Type& first, const rt::Type* second = nullptr) {
  if (!throws) return false;
  throw rt::ArgumentException(
      fmt::format(fmt::runtime(pattern), first.GetFullName(), second ? second->GetFullName() : ""));
}

}  // namespace

const rt::Type& VariablesUtil::varRefType() { return VariableReferenceBase::StaticType(); }

// The static local gives one object per definition, whose address IsRefTypeInFilter compares.
#define DEFINITION(Getter, name)               \
  const rt::Type& VariablesUtil::Getter() {    \
    static const GenericDefinition type(name); \
    return type;                               \
  }
DEFINITION(varRefTypeGeneric, "Quillfox::VariableReferenceBase<>")
DEFINITION(listTypeGeneric, "Quillfox::List<>")
DEFINITION(stringKeyMapType, "Quillfox::StringKeyMap<>")
DEFINITION(refTypeGeneric, "Quillfox::IReferenceType<>")
DEFINITION(basicRefTypeGeneric, "Quillfox::BasicRefType<>")

const rt::Type* VariablesUtil::GetVarRefType(const rt::Type& valueType) {
  for (const TypeMapping& mapping : kTypeMappings) {
    // Bases are not tried: StringKeyMapInt derives from StringKeyMap<int>, yet it finds no row and
    // gives null.
    if (&mapping.valueType() == &valueType) return &mapping.varRefType();
  }
  return nullptr;
}

const rt::Type* VariablesUtil::GetGenericBaseType(const rt::Type* t, const rt::Type& targetType, int depth) {
  // A definition and an instance of it serve alike as the target, as both are reduced to the
  // definition.
  const rt::Type* definition = GetGenericDefinition(targetType);
  if (!definition) throw rt::ArgumentException("targetType必须是一个泛型类");
  // Interfaces are not on the chain of GetBase, so they are sought among the ancestors, and
  // `depth` has no effect.
  if (t && definition->IsInterface()) {
    for (const rt::Type::Ancestor& ancestor : t->GetAncestors()) {
      if (GetGenericDefinition(*ancestor.type) == definition) return ancestor.type;
    }
    return nullptr;
  }
  // The depth is tested after `t`, so 0 looks at `t` alone and 2 at `t` and two bases; a negative
  // depth does not stop the walk before the root.
  for (; t; t = depth-- == 0 ? nullptr : t->GetBase()) {
    if (GetGenericDefinition(*t) == definition) return t;
  }
  return nullptr;
}

const rt::Type* VariablesUtil::GetValueType(const rt::Type& varRefType) {
  return ArgumentOf(&varRefType, varRefTypeGeneric());
}

// Depth 0 admits List<T> itself but no class derived from it, while a map may be a derived class
// such as StringKeyMapInt.
bool VariablesUtil::IsValueTypeList(const rt::Type* t) { return GetGenericBaseType(t, listTypeGeneric(), 0); }

bool VariablesUtil::IsValueTypeMap(const rt::Type* t) { return GetGenericBaseType(t, stringKeyMapType()); }

bool VariablesUtil::IsValueTypeMatch(const rt::Type& varRefType1, const rt::Type& varRefType2, bool throws) {
  if (!GetValueType(varRefType1)) return Refuse(throws, "varRefType1不是变量类型", varRefType1);
  if (!GetValueType(varRefType2)) return Refuse(throws, "varRefType2不是变量类型", varRefType2);
  return GetValueType(varRefType1) == GetValueType(varRefType2);
}

bool VariablesUtil::IsListMapElementTypeMatch(const rt::Type& listVarRef, const rt::Type& mapVarRef, bool throws) {
  // The element of a map of lists is itself a list type, so IntMapListRef does not match
  // IntListRef, whose item is int.
  const rt::Type* element = ArgumentOf(GetValueType(mapVarRef), stringKeyMapType());
  if (!element) return Refuse(throws, "不支持的变量类型:{}", mapVarRef);
  const rt::Type* item = ArgumentOf(GetValueType(listVarRef), listTypeGeneric());
  if (!item) return Refuse(throws, "不支持的变量类型:{}", listVarRef);
  return element == item || Refuse(throws, "map的类型{},list的类型{}，他们的值类型不匹配", mapVarRef, &listVarRef);
}

bool VariablesUtil::IsElementVarRefTypeMatch(const rt::Type& collectionVarRef, const rt::Type& elementVarRef,
                                             bool throws) {
  const rt::Type* collection = GetValueType(collectionVarRef);
  const rt::Type* element = GetValueType(elementVarRef);
  if (!collection || !element) return Refuse(throws, "不支持的类型: {}", collection ? elementVarRef : collectionVarRef);
  if (IsValueTypeList(collection)) return GetGenericArgument(*collection) == element;
  // Goes down through nested arguments: IntMapListRef leads from the map to List<int> and on to
  // int, which has no argument, so IntRef matches. A collection that is neither list nor map
  // leaves null here, which equals no element.
  const rt::Type* innermost = GetGenericBaseType(collection, stringKeyMapType());
  while (innermost && GetGenericArgument(*innermost)) innermost = GetGenericArgument(*innermost);
  return innermost == element || Refuse(throws, "值类型{}与集合类型{}的值类型不匹配", elementVarRef, &collectionVarRef);
}

bool VariablesUtil::IsValueTypeInFilter(const rt::Type& varRefType, Types types) {
  const rt::Type* valueType = GetValueType(varRefType);
  return valueType && std::ranges::find(types, valueType) != types.end();
}

bool VariablesUtil::IsRefTypeInFilter(const VariableReferenceBase& vrb, Types types) {
  if (!vrb.GetRefType()) return false;
  const rt::Type* source = &vrb.GetRefType()->GetType();
  // BasicIntRefType and its like are instances of a template too, but as a filter each admits only itself.
  return std::ranges::any_of(types, [&](const rt::Type* type) {
    const rt::Type* definition = GetGenericDefinition(*type);
    // A definition, or an instance of a template other than BasicRefType, admits by template
    // alone: GetGenericBaseType ignores the argument of the instance.
    bool isGeneric = definition && (definition == type || definition != &basicRefTypeGeneric());
    return isGeneric ? GetGenericBaseType(source, *type) != nullptr : type == source;
  });
}

bool VariablesUtil::CheckTypeCompatible(const rt::Type& from, const rt::Type& to, bool allowConversion,
                                        ConversionMode mode) {
  return &from == &to || from.IsSubclassOf(to) || (allowConversion && ConversionCenter::Convertable(from, to, mode));
}

}  // namespace Quillfox
