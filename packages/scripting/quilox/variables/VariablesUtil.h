#pragma once
#include <span>

#include "scripting/quilox/conversion/ConversionCenter.h"
#include "scripting/quilox/variables/Generics.h"

namespace Quillfox {

class VariableReferenceBase;

// Answers questions about reference classes and their value types. A null result means that there is no such type.
class VariablesUtil {
 public:
  using Types = std::span<const rt::Type* const>;

  static const rt::Type& varRefType();
  // The definitions of VariableReferenceBaseOf, List, StringKeyMap, IReferenceTypeOf and BasicRefType.
  static const rt::Type& varRefTypeGeneric();
  static const rt::Type& listTypeGeneric();
  static const rt::Type& stringKeyMapType();
  static const rt::Type& refTypeGeneric();
  static const rt::Type& basicRefTypeGeneric();

  // Returns the reference class of exactly this value type. Maps are known as StringKeyMap<T>; gradients, logic units
  // and blackboards are not known.
  static const rt::Type* GetVarRefType(const rt::Type& valueType);
  // Returns the instance of the target's template among `t` and its first `depth` bases (all, when it is negative), or
  // among their interfaces.
  static const rt::Type* GetGenericBaseType(const rt::Type* t, const rt::Type& targetType, int depth = -1);
  static const rt::Type* GetValueType(const rt::Type& varRefType);

  static bool IsValueTypeList(const rt::Type* t);
  static bool IsValueTypeMap(const rt::Type* t);
  static bool IsValueTypeCollection(const rt::Type* t) { return IsValueTypeList(t) || IsValueTypeMap(t); }
  static bool IsVarRefList(const rt::Type& t) { return IsValueTypeList(GetValueType(t)); }
  static bool IsVarRefMap(const rt::Type& t) { return IsValueTypeMap(GetValueType(t)); }
  static bool IsVarRefCollection(const rt::Type& t) { return IsValueTypeCollection(GetValueType(t)); }

  // With `throws`, a class of the wrong sort is an ArgumentException; so is a map whose elements do not match.
  static bool IsValueTypeMatch(const rt::Type& varRefType1, const rt::Type& varRefType2, bool throws = false);
  static bool IsListMapElementTypeMatch(const rt::Type& listVarRef, const rt::Type& mapVarRef, bool throws = false);
  static bool IsElementVarRefTypeMatch(const rt::Type& collectionVarRef, const rt::Type& elementVarRef,
                                       bool throws = false);

  static bool IsValueTypeInFilter(const rt::Type& varRefType, Types types);
  // Tells whether the class of the variable's source is one of the types, or an instance of a generic one.
  static bool IsRefTypeInFilter(const VariableReferenceBase& vrb, Types types);

  // Tells whether `to` can be assigned from `from`, or converted from it where that is allowed.
  static bool CheckTypeCompatible(const rt::Type& from, const rt::Type& to, bool allowConversion, ConversionMode mode);
  template <class To>
  static bool CheckTypeCompatible(const rt::Type& from, bool allowConversion, ConversionMode mode) {
    return CheckTypeCompatible(from, ValueTypeOf<To>(), allowConversion, mode);
  }
  template <class From, class To>
  static bool CheckTypeCompatible(bool allowConversion, ConversionMode mode) {
    return CheckTypeCompatible<To>(ValueTypeOf<From>(), allowConversion, mode);
  }
};

}  // namespace Quillfox
