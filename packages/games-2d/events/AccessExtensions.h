#pragma once
#include "engine/core/TypeRef.h"
#include "services-2d/util/ReflectionExtensions.h"

namespace Kestrum::Framework::ExtensionMethods {

// A method that was found by its name.
class MethodInfo : public rt::Object {
  RT_OBJECT(MethodInfo)
  explicit MethodInfo(rt::Type::Found found) : _found(found) {}
  std::string GetName() const { return _found->name; }
  // The object is ignored by static methods.
  rt::Box Invoke(const rt::Box& o, std::vector<rt::Box> args) const;

 private:
  const rt::Type::Found _found;
};

// Reaches the described members of any object by their names, hidden and static ones too; but only what scripts are
// shown, where that is a choice (RT_LUA_ONLY). A member that does not exist reads as none and takes nothing. The forms
// with a type give its default in place of none, and throw InvalidCastException for a value of another type.
class AccessExtensions {
 public:
  using Reflection = App::Util::ReflectionExtensions;
  using Types = std::vector<rt::TypeRef>;
  using Values = std::vector<rt::Box>;

  // Calls the constructor with exactly these parameters, and throws when there is none.
  static rt::Box InvokeConstructor(rt::TypeRef type, const Types& paramTypes, Values paramValues);
  // Looks in the object's class, then in its bases. Of several in one class it returns that with the most parameters:
  // the others are mostly shorter forms of it. Where two have as many, that is logged and gives none.
  static rt::Ref<MethodInfo> GetMethod(const rt::Box& o, const std::string& name);
  // Knows the methods of the object's own class alone, not those of its bases.
  static rt::Box Invoke(const rt::Box& o, const std::string& methodName, Values args);
  static rt::Box GetFieldValue(const rt::Box& o, const std::string& name);
  static void SetFieldValue(const rt::Box& o, const std::string& name, const rt::Box& value);
  static rt::Box GetPropertyValue(const rt::Box& o, const std::string& name);
  static void SetPropertyValue(const rt::Box& o, const std::string& name, const rt::Box& value);

  template <class T>
  static T InvokeConstructor(rt::TypeRef type, const Types& paramTypes, Values paramValues) {
    return As<T>(InvokeConstructor(type, paramTypes, std::move(paramValues)));
  }
  template <class T>
  static T Invoke(const rt::Box& o, const std::string& methodName, Values args) {
    return As<T>(Invoke(o, methodName, std::move(args)));
  }
  template <class T>
  static T GetFieldValue(const rt::Box& o, const std::string& name) {
    return As<T>(GetFieldValue(o, name));
  }
  template <class T>
  static T GetPropertyValue(const rt::Box& o, const std::string& name) {
    return As<T>(GetPropertyValue(o, name));
  }

 private:
  template <class T>
  static T As(const rt::Box& value) {
    return value.IsEmpty() ? T() : value.Get<T>();
  }
};

}  // namespace Kestrum::Framework::ExtensionMethods
