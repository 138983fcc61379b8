#pragma once
#include "engine/core/Type.h"

// Marks for the descriptions of instructions and their fields:
//
//   RT_FIELD(result).With(Quillfox::WritableAttribute).With(Quillfox::LinkValueTypeAttribute, "list; LinkElementType")
//
// The first two take effect when a script is initialised. All others are for authoring tools, which read them with
// ReadAttribute. A mark's text holds its values between semicolons: first those that must be given, in their order and
// without names, then any others as Name=value, or as Name alone for true. Types are given by their full names.
namespace Quillfox {

// The instruction writes this variable, so a read-only one is an error.
extern const rt::Tag WritableAttribute;
// The class initialises this field itself, or, on a class, all the fields that the class declares.
extern const rt::Tag IgnoreCodeGenerationAttribute;

extern const rt::Tag ComponentRefSpecifierAttribute;  // SpecifyType; ApplyParentGenericType, true without a text
extern const rt::Tag DescriptionAttribute;            // Label; Tooltip
extern const rt::Tag GenerateInitializerAttribute;
extern const rt::Tag HideChildFieldAttribute;     // ChildElementPath; FieldName. A class may carry several.
extern const rt::Tag InstructionFilterAttribute;  // BaseType; IncludeTypes; ExcludeTypes; IncludeNormalType
extern const rt::Tag LinkValueTypeAttribute;      // MemberName; LinkElementType
extern const rt::Tag NoAutoValidateAttribute;
extern const rt::Tag OptionalAttribute;  // IsRequireRefType; IsFold
extern const rt::Tag PrivateBlackboardAttribute;
extern const rt::Tag RequireInstructionAttribute;  // TargetType
extern const rt::Tag SelfOnlyAttribute;
extern const rt::Tag SubCategoryAttribute;  // Name
extern const rt::Tag TypeAttribute;         // Value
extern const rt::Tag VarRefEnumAttribute;   // EnumType
// ValueTypeFilters; RefTypeFilters; ValueTypeOnly; ListOnly; MapOnly; ValueTypeFilterFunction; RefTypeFilterFunction
extern const rt::Tag VarRefFilterAttribute;
extern const rt::Tag VarRefRangeAttribute;  // Min; Max

using AttributeValues = rt::OrderedMap<std::string, std::string>;

// Returns all values of the mark by name, defaults included, or none where the field does not carry it. A text that
// does not fit the mark throws FormatException.
std::optional<AttributeValues> ReadAttribute(const rt::Member& field, const rt::Tag& attribute);
// Returns the same for each such mark on the class and its bases.
std::vector<AttributeValues> ReadAttributes(const rt::Type& type, const rt::Tag& attribute);

}  // namespace Quillfox
