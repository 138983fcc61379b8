#pragma once
#include <variant>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace Kestrum::App::Util {

// What is worked on: an object or a record with its instance members, or a type with its static ones.
struct ReflectionExtensionsObject {
  std::variant<rt::Box, const rt::Type*> Target;
};

// Which members a look-up sees. Hidden ones are always among them.
enum class BindingFlags { Instance = 1, Static = 2, Both = 3 };

// Reaches described members by name, for games' code that cannot name them while it is compiled.
//
//   int hits = ReflectionExtensions::GetFieldValue<int>(ReflectionExtensions::Reflection(door), "_hits");
//
// A member that is not found gives none, or a NullReferenceException with `throwExceptionIfNull`. The forms with a
// result type treat a result of none alike, give T's default for it, and throw InvalidCastException for another type.
// A static property is a pair of static methods, GetX and SetX.
class ReflectionExtensions {
 public:
  using Object = ReflectionExtensionsObject;
  // A parameter that is a Ref is named by its class. Null stands for a type that is not known.
  using Types = std::vector<const rt::Type*>;
  using Values = std::vector<rt::Box>;

  static Object Reflection(rt::Box o) { return {std::move(o)}; }
  static Object Reflection(const rt::Type& type) { return {&type}; }
  static BindingFlags GetBindingAttr(bool isStatic) { return isStatic ? BindingFlags::Static : BindingFlags::Instance; }

  // Constructors with parameters are those that the type describes with RT_CONSTRUCTOR.
  template <class T = rt::Box>
  static T InvokeConstructor(const rt::Type& type, bool throwExceptionIfNull, const Types& types, Values values) {
    return As<T>(Construct(type, types, values), throwExceptionIfNull);
  }
  template <class T = rt::Box>
  static T InvokeConstructor(const rt::Type& type, const Types& types = {}, Values values = {}) {
    return InvokeConstructor<T>(type, false, types, std::move(values));
  }

  template <class T = rt::Box>
  static T Invoke(const Object& o, std::string_view methodName, Values args = {}) {
    return InvokeEx<T>(o, methodName, false, std::move(args));
  }
  template <class T = rt::Box>
  static T InvokeEx(const Object& o, std::string_view methodName, bool throwExceptionIfNull, Values args = {}) {
    return As<T>(Call(o, methodName, TypesOf(args), args), throwExceptionIfNull);
  }
  template <class T = rt::Box>
  static T InvokeType(const Object& o, std::string_view methodName, const Types& types, Values args = {}) {
    return InvokeTypeEx<T>(o, methodName, types, false, std::move(args));
  }
  template <class T = rt::Box>
  static T InvokeTypeEx(const Object& o, std::string_view methodName, const Types& types, bool throwExceptionIfNull,
                        Values args = {}) {
    return As<T>(Call(o, methodName, types, args), throwExceptionIfNull);
  }

  template <class T = rt::Box>
  static T GetFieldValue(const Object& reo, std::string_view name, bool throwExceptionIfNull = false) {
    return As<T>(ReadField(reo, name), throwExceptionIfNull);
  }
  // Of a record, the target's own copy is changed.
  static void SetFieldValue(const Object& reo, std::string_view name, const rt::Box& value,
                            bool throwExceptionIfNull = false);
  // These two see neither the hidden nor the static properties of base types.
  template <class T = rt::Box>
  static T GetPropertyValue(const Object& reo, std::string_view name, bool throwExceptionIfNull = false) {
    return As<T>(ReadProperty(reo, name), throwExceptionIfNull);
  }
  static void SetPropertyValue(const Object& reo, std::string_view name, rt::Box value,
                               bool throwExceptionIfNull = false);

  // Looks in the type, then in each base: for the exact parameters, then for the name alone, where several methods
  // give an AmbiguousMatchException.
  static rt::Type::Found GetMethod(const rt::Type& t, std::string_view methodName, const Types& types,
                                   BindingFlags bindingAttr);
  static rt::Type::Found GetField(const rt::Type& t, std::string_view name, BindingFlags bindingAttr);
  // Of a static property it returns the getter.
  static rt::Type::Found GetProperty(const rt::Type& t, std::string_view propName, BindingFlags bindingAttr);

 private:
  // It is absent when there is no such member.
  using Result = std::optional<rt::Box>;

  template <class T>
  static T As(Result result, bool throwExceptionIfNull) {
    const bool isMissing = !result || (!std::is_same_v<T, rt::Box> && result->IsEmpty());
    if (isMissing && throwExceptionIfNull) throw rt::NullReferenceException();
    return isMissing ? T() : rt::detail::Unbox<T>(*result);
  }
  static Types TypesOf(const Values& values);
  static Result Construct(const rt::Type& type, const Types& types, Values& values);
  static Result Call(const Object& o, std::string_view methodName, const Types& types, Values& args);
  static Result ReadField(const Object& reo, std::string_view name);
  static Result ReadProperty(const Object& reo, std::string_view name);
};

}  // namespace Kestrum::App::Util
