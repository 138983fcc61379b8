#include "games-2d/events/AccessExtensions.h"

#include "engine/core/DescribeCalls.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/host/HostApp.h"
#include "engine/lua/LuaExport.h"
#include "services-2d/util/ChangeType.h"

namespace Kestrum::Framework::ExtensionMethods {

RT_CLASS(MethodInfo, RT_GETTER(Name));

namespace {

using Found = rt::Type::Found;
using App::Util::BindingFlags;

const rt::Type& TypeOf(const rt::Box& o) {
  if (o.IsEmpty()) throw rt::ArgumentNullException("o");
  return *o.GetType();
}

// Returns the object's class. Where scripts are shown only some members of it, they do not reach the others in this
// way, and those who hear the host app they do not reach at all.
const rt::Type& ClassOf(const rt::Box& o, const std::string& name) {
  const rt::Type& type = TypeOf(o);
  bool isOpen = !type.Find(rt::HearsHost);
  for (const rt::LuaExport* line = rt::LuaExport::GetFirst(); line; line = line->GetNext()) {
    if (&line->GetType() != &type) continue;
    const auto shown = line->GetNames();
    if (shown.empty() || std::ranges::count(shown, name) > 0) return type;
    isOpen = false;
  }
  if (!isOpen) throw rt::UnauthorizedAccessException("Scripts do not see " + name + " of a " + o.ToString());
  return type;
}

// The object as the class that declares the member; null for a static one.
void* SelfFor(const rt::Box& o, const Found& found) {
  if (found->kind == rt::MemberKind::StaticField || found->kind == rt::MemberKind::StaticMethod) return nullptr;
  rt::Object* object = o.GetObject();
  void* self =
      object ? rt::Type::Cast(object, *found.owner) : TypeOf(o).Adjust(const_cast<void*>(o.GetData()), *found.owner);
  if (!self) throw rt::InvalidCastException(std::string(found->name) + " is no member of a " + o.ToString());
  return self;
}

// Scripts know one kind of whole numbers and one of others, and give numbers for enumerations.
rt::Box Fit(const rt::Box& value, const rt::Type& declared) {
  const rt::Type& wanted = App::Util::BoxedType(declared);
  if (value.IsEmpty() || !value.GetType()->IsNumber()) return value;
  if (wanted.IsNumber()) return App::Util::ChangeType(value, wanted);
  if (wanted.GetKind() != rt::Kind::Enum) return value;
  const rt::Box number = App::Util::ChangeType(value, wanted.GetContainer().element());
  return rt::Box(wanted, number.GetData());
}

rt::Box Call(const Found& method, const rt::Box& o, std::vector<rt::Box>& args) {
  for (size_t i = 0; i < std::min(args.size(), method->parameterCount); ++i)
    args[i] = Fit(args[i], method->parameters[i]());
  return method->invoke(SelfFor(o, method), args);
}

bool IsMethod(const rt::Member& member) {
  return member.kind == rt::MemberKind::Method || member.kind == rt::MemberKind::StaticMethod;
}
bool IsProperty(const rt::Member& member) { return member.kind == rt::MemberKind::Property; }

// Returns the class's own members of that name and kind, or those that only scripts have.
std::vector<Found> FindOwn(const rt::Type& type, std::string_view name, bool (*isKind)(const rt::Member&)) {
  std::vector<Found> found;
  auto add = [&](std::span<const rt::Member> members) {
    for (const rt::Member& member : members) {
      if (isKind(member) && member.name == name) found.push_back({&member, &type});
    }
  };
  add(type.GetOwnMembers());
  for (const rt::LuaExport* line = rt::LuaExport::GetFirst(); line && found.empty(); line = line->GetNext()) {
    if (&line->GetType() == &type) add(line->GetMore());
  }
  return found;
}

Found FindProperty(const rt::Type& type, std::string_view name) {
  for (const rt::Type::Ancestor& ancestor : type.GetAncestors()) {
    if (const std::vector<Found> found = FindOwn(*ancestor.type, name, &IsProperty); !found.empty()) return found[0];
  }
  return {};
}

}  // namespace

rt::Box MethodInfo::Invoke(const rt::Box& o, std::vector<rt::Box> args) const { return Call(_found, o, args); }

rt::Box AccessExtensions::InvokeConstructor(rt::TypeRef type, const Types& paramTypes, Values paramValues) {
  if (!type.Get()) throw rt::ArgumentNullException("type");
  Reflection::Types types;
  for (const rt::TypeRef& each : paramTypes) types.push_back(each.Get());
  if (types.empty() || paramValues.empty()) {
    types.clear();
    paramValues.clear();
  }
  rt::Box made = Reflection::InvokeConstructor(*type.Get(), types, std::move(paramValues));
  if (made.IsEmpty())
    throw rt::MissingMemberException(std::string(type.Get()->GetFullName()) +
                                     " has no constructor with these parameters");
  return made;
}

rt::Ref<MethodInfo> AccessExtensions::GetMethod(const rt::Box& o, const std::string& name) {
  for (const rt::Type::Ancestor& ancestor : ClassOf(o, name).GetAncestors()) {
    const std::vector<Found> methods = FindOwn(*ancestor.type, name, &IsMethod);
    if (methods.empty()) continue;
    const auto count = [](const Found& method) { return method->parameterCount; };
    const Found longest = std::ranges::max(methods, {}, count);
    if (std::ranges::count(methods, count(longest), count) == 1) return rt::New<MethodInfo>(longest);
    rt::LogError(rt::Format("GetMethod {0}, {1}", o, name));
    rt::LogException(std::make_exception_ptr(
        rt::AmbiguousMatchException(std::string(ancestor.type->GetFullName()) + " has several methods " + name)));
    return nullptr;
  }
  return nullptr;
}

rt::Box AccessExtensions::Invoke(const rt::Box& o, const std::string& methodName, Values args) {
  const std::vector<Found> methods = FindOwn(ClassOf(o, methodName), methodName, &IsMethod);
  if (methods.empty()) return {};
  const auto fitting =
      std::ranges::find_if(methods, [&](const Found& method) { return method->parameterCount == args.size(); });
  return Call(fitting != methods.end() ? *fitting : methods[0], o, args);
}

rt::Box AccessExtensions::GetFieldValue(const rt::Box& o, const std::string& name) {
  const Found found = Reflection::GetField(ClassOf(o, name), name, BindingFlags::Both);
  return found ? found->Get(SelfFor(o, found)) : rt::Box();
}

void AccessExtensions::SetFieldValue(const rt::Box& o, const std::string& name, const rt::Box& value) {
  const Found found = Reflection::GetField(ClassOf(o, name), name, BindingFlags::Both);
  if (found) found->Set(SelfFor(o, found), Fit(value, found->GetType()));
}

rt::Box AccessExtensions::GetPropertyValue(const rt::Box& o, const std::string& name) {
  const rt::Type& type = ClassOf(o, name);
  if (const Found found = FindProperty(type, name)) return found->Get(SelfFor(o, found));
  return Reflection::GetPropertyValue(Reflection::Reflection(type), name);
}

void AccessExtensions::SetPropertyValue(const rt::Box& o, const std::string& name, const rt::Box& value) {
  const rt::Type& type = ClassOf(o, name);
  if (const Found found = FindProperty(type, name))
    found->Set(SelfFor(o, found), Fit(value, found->GetType()));
  else
    Reflection::SetPropertyValue(Reflection::Reflection(type), name, value);
}

}  // namespace Kestrum::Framework::ExtensionMethods
