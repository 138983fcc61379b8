/*
 * Turns a member name and a target into a described member, then reads, writes or calls it. The
 * type comes from the target, and for fields and methods the kind of target decides between
 * instance and static members. SelfFor then converts the target to the class that declares the
 * member, as an inherited member expects its own class's pointer. Reads and calls give an empty
 * result when nothing fits, which the templates in the header turn into a default or an exception.
 */
#include "services-2d/util/ReflectionExtensions.h"

#include "services-2d/util/ChangeType.h"

namespace Kestrum::App::Util {
namespace {

using Found = rt::Type::Found;
using Types = ReflectionExtensions::Types;

bool Has(BindingFlags flags, BindingFlags flag) { return int(flags) & int(flag); }

bool IsStatic(const ReflectionExtensionsObject& o) { return std::holds_alternative<const rt::Type*>(o.Target); }

const rt::Type& SelectType(const ReflectionExtensionsObject& o) {
  const rt::Type* type = IsStatic(o) ? std::get<const rt::Type*>(o.Target) : std::get<rt::Box>(o.Target).GetType();
  if (!type) throw rt::NullReferenceException();
  return *type;
}

// The target as the class that declares the member; null for a static member.
void* SelfFor(const ReflectionExtensionsObject& o, const Found& found) {
  // Static members are settled first, so a type as target does not run into the refusal below for
  // them.
  if (found->kind == rt::MemberKind::StaticField || found->kind == rt::MemberKind::StaticMethod) return nullptr;
  if (IsStatic(o)) throw rt::InvalidOperationException(std::string(found->name) + " needs an instance");
  const rt::Box& target = std::get<rt::Box>(o.Target);
  if (rt::Object* object = target.GetObject()) return rt::Type::Cast(object, *found.owner);
  // A record lies inside the box, so a field set through this pointer changes the box's own copy.
  return target.GetType()->Adjust(const_cast<void*>(target.GetData()), *found.owner);
}

bool TakesExactly(const rt::Member& member, const Types& types) {
  // A Ref parameter is met by its class, the type that its value has in a box. A null type equals
  // neither address, so an unknown argument is never an exact match.
  auto isSame = [](rt::TypeFn declared, const rt::Type* given) {
    return given == &declared() || given == &BoxedType(declared());
  };
  return std::ranges::equal(std::span(member.parameters, member.parameterCount), types, isSame);
}

// An exact match wins wherever it stands among the overloads. Without one, a single method of that
// name is taken whatever its parameters, and two or more throw.
Found FindOwnMethod(const rt::Type& type, std::string_view name, const Types& types, BindingFlags flags) {
  std::vector<const rt::Member*> named;
  for (const rt::Member& member : type.GetOwnMembers()) {
    const bool isSeen = (member.kind == rt::MemberKind::Method && Has(flags, BindingFlags::Instance)) ||
                        (member.kind == rt::MemberKind::StaticMethod && Has(flags, BindingFlags::Static));
    if (!isSeen || member.name != name) continue;
    if (TakesExactly(member, types)) return {&member, &type};
    named.push_back(&member);
  }
  if (named.size() > 1)
    throw rt::AmbiguousMatchException(std::string(type.GetFullName()) + " has several methods " + std::string(name));
  return named.empty() ? Found() : Found{named.front(), &type};
}

// An instance property that the type has or inherits, else the accessor of a static one of its own.
Found FindOwnProperty(const rt::Type& type, std::string_view name, const std::string& accessor) {
  Found found = type.FindMember(name, rt::MemberKind::Property);
  // A hidden property counts just in the type that declares it; for an inherited one the search
  // goes on to the static accessor.
  if (found && (found.owner == &type || !found->hidden)) return found;
  // The empty list matches a getter exactly; a setter, having a parameter, is found by its name
  // alone, so two static setters of one name throw.
  return FindOwnMethod(type, accessor + std::string(name), {}, BindingFlags::Static);
}

}  // namespace

Found ReflectionExtensions::GetMethod(const rt::Type& t, std::string_view methodName, const Types& types,
                                      BindingFlags bindingAttr) {
  // The nearest class with the name ends the search: a lone method there hides an exact match in a
  // base, and an ambiguity there throws before the bases are tried.
  for (const rt::Type::Ancestor& ancestor : t.GetAncestors()) {
    if (Found found = FindOwnMethod(*ancestor.type, methodName, types, bindingAttr)) return found;
  }
  return {};
}

Found ReflectionExtensions::GetField(const rt::Type& t, std::string_view name, BindingFlags bindingAttr) {
  // With Both, an instance field is preferred to a static one of the same name.
  Found found = Has(bindingAttr, BindingFlags::Instance) ? t.FindField(name) : Found();
  return found || !Has(bindingAttr, BindingFlags::Static) ? found : t.FindMember(name, rt::MemberKind::StaticField);
}

Found ReflectionExtensions::GetProperty(const rt::Type& t, std::string_view propName, BindingFlags bindingAttr) {
  Found found = Has(bindingAttr, BindingFlags::Instance) ? t.FindMember(propName, rt::MemberKind::Property) : Found();
  if (found || !Has(bindingAttr, BindingFlags::Static)) return found;
  return t.FindMember("Get" + std::string(propName), rt::MemberKind::StaticMethod);
}

Types ReflectionExtensions::TypesOf(const Values& values) {
  Types types;
  for (const rt::Box& value : values) types.push_back(value.GetType());
  return types;
}

ReflectionExtensions::Result ReflectionExtensions::Construct(const rt::Type& type, const Types& types, Values& values) {
  for (const rt::Member& member : type.GetOwnMembers()) {
    if (member.kind == rt::MemberKind::Constructor && TakesExactly(member, types))
      return member.invoke(nullptr, values);
  }
  // Default construction below is a fallback for calls that name no parameter types.
  if (!types.empty()) return std::nullopt;
  rt::detail::CheckArguments(values, 0);
  if (type.GetKind() != rt::Kind::Object) return type.GetOps().construct ? Result(rt::Box::Of(type)) : std::nullopt;
  try {
    return Result(rt::Box(type.Make()));
  } catch (const rt::NotSupportedException& error) {
    // The engine's own refusal says that there is no such constructor; any other error is the constructor's.
    if (!error.GetMessage().starts_with("cannot make a " + std::string(type.GetFullName()))) throw;
    return std::nullopt;
  }
}

ReflectionExtensions::Result ReflectionExtensions::Call(const Object& o, std::string_view methodName,
                                                        const Types& types, Values& args) {
  Found found = GetMethod(SelectType(o), methodName, types, GetBindingAttr(IsStatic(o)));
  // A method without a result still gives a present, empty box, which keeps it apart from a method
  // that was not found.
  return found ? Result(found->invoke(SelfFor(o, found), args)) : std::nullopt;
}

ReflectionExtensions::Result ReflectionExtensions::ReadField(const Object& reo, std::string_view name) {
  Found found = GetField(SelectType(reo), name, GetBindingAttr(IsStatic(reo)));
  return found ? Result(found->Get(SelfFor(reo, found))) : std::nullopt;
}

void ReflectionExtensions::SetFieldValue(const Object& reo, std::string_view name, const rt::Box& value,
                                         bool throwExceptionIfNull) {
  if (Found found = GetField(SelectType(reo), name, GetBindingAttr(IsStatic(reo))))
    found->Set(SelfFor(reo, found), value);
  else if (throwExceptionIfNull)
    throw rt::NullReferenceException();
}

ReflectionExtensions::Result ReflectionExtensions::ReadProperty(const Object& reo, std::string_view name) {
  Found found = FindOwnProperty(SelectType(reo), name, "Get");
  if (!found) return std::nullopt;
  // An invoke function marks the static accessor, which needs no object; a described property goes
  // through Get with the converted target.
  return Result(found->invoke ? found->invoke(nullptr, {}) : found->Get(SelfFor(reo, found)));
}

void ReflectionExtensions::SetPropertyValue(const Object& reo, std::string_view name, rt::Box value,
                                            bool throwExceptionIfNull) {
  Found found = FindOwnProperty(SelectType(reo), name, "Set");
  if (!found && throwExceptionIfNull) throw rt::NullReferenceException();
  if (!found) return;
  if (found->invoke)
    found->invoke(nullptr, std::span(&value, 1));
  else
    found->Set(SelfFor(reo, found), value);
}

}  // namespace Kestrum::App::Util
