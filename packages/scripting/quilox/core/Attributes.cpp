#include "scripting/quilox/core/Attributes.h"

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"

namespace Quillfox {

const rt::Tag WritableAttribute{"Writable"};
const rt::Tag IgnoreCodeGenerationAttribute{"IgnoreCodeGeneration"};
const rt::Tag ComponentRefSpecifierAttribute{"ComponentRefSpecifier"};
const rt::Tag DescriptionAttribute{"Description"};
const rt::Tag GenerateInitializerAttribute{"GenerateInitializer"};
const rt::Tag HideChildFieldAttribute{"HideChildField"};
const rt::Tag InstructionFilterAttribute{"InstructionFilter"};
const rt::Tag LinkValueTypeAttribute{"LinkValueType"};
const rt::Tag NoAutoValidateAttribute{"NoAutoValidate"};
const rt::Tag OptionalAttribute{"Optional"};
const rt::Tag PrivateBlackboardAttribute{"PrivateBlackboard"};
const rt::Tag RequireInstructionAttribute{"RequireInstruction"};
const rt::Tag SelfOnlyAttribute{"SelfOnly"};
const rt::Tag SubCategoryAttribute{"SubCategory"};
const rt::Tag TypeAttribute{"Type"};
const rt::Tag VarRefEnumAttribute{"VarRefEnum"};
const rt::Tag VarRefFilterAttribute{"VarRefFilter"};
const rt::Tag VarRefRangeAttribute{"VarRefRange"};

namespace {

struct Value {
  const rt::Tag* attribute;
  std::string_view name;
  std::string_view initial = "";  // A value that has one is a flag.
};
constexpr Value kValues[] = {
    {&ComponentRefSpecifierAttribute, "SpecifyType"},
    {&ComponentRefSpecifierAttribute, "ApplyParentGenericType", "false"},
    {&DescriptionAttribute, "Label"},
    {&DescriptionAttribute, "Tooltip"},
    {&HideChildFieldAttribute, "ChildElementPath"},
    {&HideChildFieldAttribute, "FieldName"},
    {&InstructionFilterAttribute, "BaseType"},
    {&InstructionFilterAttribute, "IncludeTypes"},
    {&InstructionFilterAttribute, "ExcludeTypes"},
    {&InstructionFilterAttribute, "IncludeNormalType", "true"},
    {&LinkValueTypeAttribute, "MemberName"},
    {&LinkValueTypeAttribute, "LinkElementType", "false"},
    {&OptionalAttribute, "IsRequireRefType", "true"},
    {&OptionalAttribute, "IsFold", "true"},
    {&RequireInstructionAttribute, "TargetType"},
    {&SubCategoryAttribute, "Name"},
    {&TypeAttribute, "Value"},
    {&VarRefEnumAttribute, "EnumType"},
    {&VarRefFilterAttribute, "ValueTypeFilters"},
    {&VarRefFilterAttribute, "RefTypeFilters"},
    {&VarRefFilterAttribute, "ValueTypeOnly", "false"},
    {&VarRefFilterAttribute, "ListOnly", "false"},
    {&VarRefFilterAttribute, "MapOnly", "false"},
    {&VarRefFilterAttribute, "ValueTypeFilterFunction"},
    {&VarRefFilterAttribute, "RefTypeFilterFunction"},
    {&VarRefRangeAttribute, "Min"},
    {&VarRefRangeAttribute, "Max"},
};

AttributeValues Parse(const rt::Tag& attribute, std::string_view text) {
  AttributeValues values;
  std::vector<const Value*> known;
  for (const Value& value : kValues) {
    if (value.attribute != &attribute) continue;
    known.push_back(&value);
    values[std::string(value.name)] = value.initial;
  }
  if (&attribute == &ComponentRefSpecifierAttribute && text.empty()) text = "ApplyParentGenericType";
  size_t unnamed = 0;
  for (const std::string& part : rt::Split(text, ";", true)) {
    size_t sign = part.find('=');
    std::string name(rt::Trim(std::string_view(part).substr(0, sign)));
    auto named = std::ranges::find(known, name, &Value::name);
    if (named != known.end() && sign != std::string::npos)
      values[name] = rt::Trim(std::string_view(part).substr(sign + 1));
    else if (named != known.end() && !(*named)->initial.empty())
      values[name] = "true";
    else if (unnamed < known.size())
      values[std::string(known[unnamed++]->name)] = rt::Trim(part);
    else
      throw rt::FormatException(std::string(attribute.name) + " has no value for: " + part);
  }
  return values;
}

}  // namespace

std::optional<AttributeValues> ReadAttribute(const rt::Member& field, const rt::Tag& attribute) {
  const char* text = field.Find(attribute);
  return text ? std::optional(Parse(attribute, text)) : std::nullopt;
}

std::vector<AttributeValues> ReadAttributes(const rt::Type& type, const rt::Tag& attribute) {
  std::vector<AttributeValues> all;
  for (const rt::Type::Ancestor& ancestor : type.GetAncestors()) {
    for (const rt::Member& line : ancestor.type->GetOwnMembers()) {
      if (line.kind != rt::MemberKind::None) continue;
      if (auto values = ReadAttribute(line, attribute)) all.push_back(std::move(*values));
    }
  }
  return all;
}

}  // namespace Quillfox
