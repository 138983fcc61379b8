#pragma once
#include "scripting/quilox/variables/VariableRef.h"

namespace Quillfox::VRef {

// Makes variables over new constant sources. They read and write at once; a list or map is held, not copied.
//
//   rt::Ref<IntRef> loops = VRef::Basic::Int(1);
//   rt::Ref<IntListRef> steps = VRef::Basic::IntList(NewList<int>({1, 2, 3}), true);
struct Basic {
#define QUILLFOX_FACTORIES(Kind, T)                                                                \
  static rt::Ref<Kind##Ref> Kind(T val, bool readOnly = false);                                    \
  static rt::Ref<Kind##ListRef> Kind##List(rt::Ref<List<T>> val, bool readOnly = false);           \
  static rt::Ref<Kind##MapRef> Kind##List(rt::Ref<StringKeyMap##Kind> val, bool readOnly = false); \
  static rt::Ref<Kind##MapListRef> Kind##List(rt::Ref<StringKeyMap##Kind##List> val, bool readOnly = false);
  QUILLFOX_FACTORY_KINDS(QUILLFOX_FACTORIES)
#undef QUILLFOX_FACTORIES

  // Makes the variable of a value type, as ValueTypeOf or a variable's GetValueType gives it. Without `val` the source
  // keeps its starting value. ArgumentException for a type without a factory.
  static rt::Ref<VariableReferenceBase> CreateInstance(const rt::Type& tVal, const rt::Box& val = {},
                                                       bool readOnly = false);
  template <class TVal>
  static rt::Ref<VariableReferenceBaseOf<TVal>> CreateInstance(std::type_identity_t<TVal> val, bool readOnly = false) {
    return CreateInstance<VariableReferenceBaseOf<TVal>, TVal>(std::move(val), readOnly);
  }
  template <class TRef, class TVal>
  static rt::Ref<TRef> CreateInstance(std::type_identity_t<TVal> val, bool readOnly = false) {
    return rt::Cast<TRef>(CreateInstance(ValueTypeOf<TVal>(), rt::Box(std::move(val)), readOnly));
  }
};

}  // namespace Quillfox::VRef
