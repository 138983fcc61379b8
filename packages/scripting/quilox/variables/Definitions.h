/*
 * Connects a variable to its source. A VariableRef starts on the source that StartingSource names
 * and reaches it through _typedView, which is null when there is none. ReadSource and SetValue
 * catch what a source throws and pass it to EncounterCurrentError, whereas RequireSource lets the
 * caller know by throwing. Each template describes itself through DescribeKind, which derives its
 * name from that of the value's kind.
 */
#pragma once
// The bodies of the variable templates. Only the file that defines the classes of a value type includes this; everybody
// else links against those, and compiles none of it.
#include "engine/core/Describe.h"
#include "scripting/quilox/variables/Generics.h"
#include "scripting/quilox/variables/VariableRef.h"
#include "scripting/quilox/variables/VariablesUtil.h"

// Lets content find an instance of a template by its name.
#define QUILLFOX_REGISTER(...) \
  static const ::rt::detail::Registration RT_JOIN(registration, __COUNTER__)(&__VA_ARGS__::StaticType);
// Use it inside the namespace Quillfox, and after any specialization of StartingSource for T,
// because it instantiates the constructor that needs it. Only the VariableRef is registered by
// name.
#define QUILLFOX_DEFINE_VARIABLE(T)          \
  template class IReferenceTypeOf<T>;        \
  template class VariableReferenceBaseOf<T>; \
  template class VariableRef<T>;             \
  QUILLFOX_REGISTER(VariableRef<T>)

namespace Quillfox {

// Returns "Quillfox::" and the pattern, with the name of a kind in place of its "{}".
std::string NameOfKindClass(const char* pattern, const char* kind);

// Builds the type on the first call for each Self and returns the same object from then on, so
// type objects can be compared by address. The pattern "{}Ref" with the kind "Int" gives
// "Quillfox::IntRef".
template <class Self>
const rt::Type& DescribeKind(const char* pattern, const char* kind, std::span<const rt::Member> members) {
  static const rt::Type type(rt::detail::DescribeInit<Self>(NameOfKindClass(pattern, kind).c_str(), members));
  return type;
}

// Marks a field that holds a value of any kind: texts and objects may be absent, and objects keep their class.
constexpr rt::Member StoredValue(rt::Member field) { return field.With(rt::Serialized).With(rt::ByReference); }

// The class of the source that a reference without arguments starts on.
template <class T>
struct StartingSource : std::type_identity<BasicRefType<T>> {};

// A curve variable starts without a source: until it gets one, it reads as T{} and ignores writes.
template <class T>
rt::Ref<IReferenceType> NewStartingSource() {
  if constexpr (detail::Curve<T>)
    return nullptr;
  else
    return rt::New<typename StartingSource<T>::type>();
}

template <class T>
const rt::Type& IReferenceTypeOf<T>::StaticType() {
  using Self = IReferenceTypeOf;
  static constexpr rt::Member members[] = {RT_BASES(IReferenceType), InstanceOf<T>(&VariablesUtil::refTypeGeneric)};
  return DescribeKind<Self>("IReferenceType<{}>", kKindName<T>, members);
}

template <class T>
rt::Box IReferenceTypeOf<T>::GetRawValue() {
  return GetValue();
}

// A box of the wrong type throws in Assign, before SetValue is reached, so the source keeps its
// value.
template <class T>
bool IReferenceTypeOf<T>::SetRawValue(const rt::Box& value) {
  T typed{};
  rt::TypeOf<T>().Assign(&typed, value);
  return SetValue(typed);
}

template <class T>
const rt::Type& IReferenceTypeOf<T>::GetValueType() const {
  return ValueTypeOf<T>();
}

// White and the identity rotation are the exceptions, since an all-zero colour would be invisible
// and an all-zero quaternion is no rotation. Anything else starts as T{}.
template <class T>
T StartingValue() {
  if constexpr (std::same_as<T, rt::Color>) return rt::Color::White();
  if constexpr (std::same_as<T, rt::Quaternion>) return {0, 0, 0, 1};
  return {};
}

template <class T>
const rt::Type& BasicRefType<T>::StaticType() {
  using Self = BasicRefType;
  static constexpr rt::Member members[] = {RT_BASES(IReferenceTypeOf<T>),
                                           InstanceOf<T>(&VariablesUtil::basicRefTypeGeneric),
                                           StoredValue(RT_FIELD(val)), RT_FIELD(_isReadOnly)};
  return DescribeKind<Self>("Basic{}RefType", kKindName<T>, members);
}

template <class T>
BasicRefType<T>::BasicRefType() : BasicRefType(StartingValue<T>()) {}

template <class T>
BasicRefType<T>::BasicRefType(T value, bool isReadOnly) : val(std::move(value)), _isReadOnly(isReadOnly) {}

template <class T>
T BasicRefType<T>::GetValue() {
  return val;
}

template <class T>
bool BasicRefType<T>::SetValue(const T& value) {
  // An equal value is no change: nothing is raised and the result is false. Otherwise the value is
  // stored before the notification, so that listeners who read it get the new one.
  if (SameValue(val, value)) return false;
  val = value;
  this->NotifyValueChanged();
  return true;
}

template <class T>
void BasicRefType<T>::EditorResetValue() {
  val = StartingValue<T>();
}

template <class T>
const rt::Type& VariableReferenceBaseOf<T>::StaticType() {
  using Self = VariableReferenceBaseOf;
  static constexpr rt::Member members[] = {RT_BASES(VariableReferenceBase),
                                           InstanceOf<T>(&VariablesUtil::varRefTypeGeneric)};
  return DescribeKind<Self>("VariableReferenceBase<{}>", kKindName<T>, members);
}

// Gives T{} both without a source and after a failure; only the failure is reported.
template <class T>
T VariableReferenceBaseOf<T>::ReadSource() {
  try {
    // The cast is unchecked, so _typedView may only ever hold null or an IReferenceTypeOf<T>.
    if (!_typedView.IsNull()) return static_cast<IReferenceTypeOf<T>*>(_typedView.Get())->GetValue();
  } catch (...) {
    EncounterCurrentError();
  }
  return {};
}

template <class T>
T VariableReferenceBaseOf<T>::RequireSource(const char* field) {
  // Stands outside the try, or the exception for a missing source would be caught below and turned
  // into one for an unreadable source.
  if (_typedView.IsNull()) ThrowMissing(field);
  try {
    return static_cast<IReferenceTypeOf<T>*>(_typedView.Get())->GetValue();
  } catch (...) {
    ThrowUnreadable(field);
  }
}

// Without a source the write does nothing. Whether the source took the value is not passed on, so
// callers learn of a change from the event.
template <class T>
void VariableReferenceBaseOf<T>::SetValue(const T& value) {
  try {
    if (!_typedView.IsNull()) static_cast<IReferenceTypeOf<T>*>(_typedView.Get())->SetValue(value);
  } catch (...) {
    EncounterCurrentError();
  }
}

template <class T>
const rt::Type& VariableReferenceBaseOf<T>::GetValueType() const {
  return ValueTypeOf<T>();
}

template <class T>
const rt::Type& SizedVariableReference<T>::StaticType() {
  using Self = SizedVariableReference;
  // Names no generic definition, so this type doesn't count as an instance itself.
  static constexpr rt::Member members[] = {RT_BASES(VariableReferenceBaseOf<T>)};
  return DescribeKind<Self>("SizedVariableReference<{}>", kKindName<T>, members);
}

template <class T>
const rt::Type& VariableRef<T>::StaticType() {
  using Self = VariableRef;
  static constexpr rt::Member members[] = {RT_BASES(detail::VariableRefBase<T>)};
  return DescribeKind<Self>("{}Ref", kKindName<T>, members);
}

template <class T>
VariableRef<T>::VariableRef() : VariableRef(NewStartingSource<T>(), false) {}

template <class T>
VariableRef<T>::VariableRef(rt::Ref<IReferenceType> refType, bool isTyped)
    : detail::VariableRefBase<T>(std::move(refType), isTyped) {}

}  // namespace Quillfox
