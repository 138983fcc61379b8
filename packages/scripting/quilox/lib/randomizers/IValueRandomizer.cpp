/*
 * Answers which randomizer classes fit a variable, a list or an authoring filter, by comparing
 * type records. CheckArguments screens the inputs first, DrawnType then finds the type a
 * randomizer draws, and the public functions compare it with the type wanted.
 */
#include "scripting/quilox/lib/randomizers/IValueRandomizer.h"

namespace Quillfox::Lib {

RT_CLASS(IValueRandomizer, RT_BASES(IRequireInitialize));

namespace {

// Returns null for a class that is no typed randomizer.
const rt::Type* DrawnType(const rt::Type* type) {
  // A class derived from IValueRandomizerOf<int> yields int.
  const rt::Type* instance = VariablesUtil::GetGenericBaseType(type, RandomizerUtil::randomizerGenType());
  return instance ? GetGenericArgument(*instance) : nullptr;
}

// Returns false when it does not throw, so that a caller can return its result directly.
bool Refuse(bool throws, const rt::Type& type, std::string_view reason) {
  if (throws) throw rt::ArgumentException(fmt::format("{}{}", type.GetFullName(), reason));
  return false;
}

bool CheckArguments(const rt::Type* randType, const rt::Type* other, const char* otherName, bool throws) {
  // Comes first, because the checks below dereference randType. If both are missing, randType is
  // the one named.
  if (!randType || !other) return throws ? throw rt::ArgumentNullException(randType ? otherName : "randType") : false;
  if (!randType->IsSubclassOf(RandomizerUtil::randomizerType()))
    return Refuse(throws, *randType, "未实现IValueRandomizer接口");
  return DrawnType(randType) || Refuse(throws, *randType, "未实现IValueRandomizer<>接口");
}

}  // namespace

const rt::Tag RandomizerFilterAttribute{"RandomizerFilter"};

const rt::Type& RandomizerUtil::randomizerGenType() {
  // Built at the first call and kept, so its address can serve as the identity of the template.
  static const GenericDefinition type("Quillfox::Lib::IValueRandomizer<>", true);
  return type;
}

const rt::Type& RandomizerUtil::listRandomizerGenType() {
  static const GenericDefinition type("Quillfox::Lib::ItemFromListRandomizer<>");
  return type;
}

bool RandomizerUtil::IsValueTypeMatch(const rt::Type* randType, const rt::Type* targetType, bool throws) {
  if (!CheckArguments(randType, targetType, "targetType", throws)) return false;
  const rt::Type* valueType =
      targetType->IsSubclassOf(randomizerType()) ? DrawnType(targetType) : VariablesUtil::GetValueType(*targetType);
  if (!valueType) return Refuse(throws, *targetType, "未实现IValueRandomizer<>接口或不是变量类型");
  // Types are compared by address, with no conversion: int does not fit float. A mere mismatch
  // gives false even with `throws`.
  return DrawnType(randType) == valueType;
}

bool RandomizerUtil::IsElementTypeMatch(const rt::Type* randType, const rt::Type* colType, bool throws) {
  if (!CheckArguments(randType, colType, "colType", throws)) return false;
  if (!VariablesUtil::IsVarRefCollection(*colType)) return Refuse(throws, *colType, "不是集合类型变量");
  // The variable's value type is the collection, and the argument of that is the item type.
  const rt::Type* elementType = GetGenericArgument(*VariablesUtil::GetValueType(*colType));
  if (!elementType) return Refuse(throws, *colType, "无法获取集合元素类型");
  return DrawnType(randType) == elementType;
}

bool ValueRandomizerUtil::IsValueTypeInFilter(const rt::Type& type, VariablesUtil::Types typeFilter) {
  const rt::Type* drawn = DrawnType(&type);
  // Without the null test, an untyped randomizer could match a null entry.
  return drawn && std::ranges::find(typeFilter, drawn) != typeFilter.end();
}

bool ValueRandomizerUtil::IsBaseTypeInFilter(const rt::Type& type, VariablesUtil::Types typeFilter) {
  return std::ranges::any_of(typeFilter, [&](const rt::Type* entry) {
    return GetGenericDefinition(*entry) ? VariablesUtil::GetGenericBaseType(&type, *entry) != nullptr : entry == &type;
  });
}

}  // namespace Quillfox::Lib
