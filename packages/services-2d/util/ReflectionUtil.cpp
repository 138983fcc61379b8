/*
 * Gathers types by narrowing lists: modules are picked by short name or by patterns that exclude
 * them, their types are joined, and what does not fit the full names or the base is erased.
 * FindTypes and FindSubTypes both go through GetTypes, so unloaded modules are handled in one
 * place. MakeEach then turns found classes into objects. The set of modules already reported is
 * shared by these calls and lasts until the process ends.
 */
#include "services-2d/util/ReflectionUtil.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Decimal.h"
#include "engine/text/Regex.h"

namespace Kestrum::App::Util {
namespace {

// By identity: a game that is loaded again has the same names, and must not be skipped.
std::unordered_set<rt::WeakRef<rt::Module>> skipAsms;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { skipAsms.clear(); });

bool Has(const ReflectionUtil::Texts& texts, std::string_view text) {
  return std::ranges::find(texts, text) != texts.end();
}

ReflectionUtil::Modules Without(ReflectionUtil::Modules modules, const ReflectionUtil::Texts& patterns) {
  for (const std::string& pattern : patterns) {
    // A pattern matches anywhere in the short name unless anchored: "corelib" excludes any name
    // that contains it, "^Kestrum$" just that one.
    const rt::Regex regex(pattern);
    std::erase_if(modules, [&](const rt::Ref<rt::Module>& module) { return regex.IsMatch(module->GetName()); });
  }
  return modules;
}

}  // namespace

const ReflectionUtil::Texts ReflectionUtil::CommonAsmExceptions = {"^libc\\b", "^libstdc", "^Kestrum$", "corelib",
                                                                   "^libtween"};

ReflectionUtil::Scope::Scope(const Texts& names) : modules(rt::Module::All()) {
  std::erase_if(modules, [&](const rt::Ref<rt::Module>& module) { return !Has(names, module->GetName()); });
}

ReflectionUtil::Modules ReflectionUtil::GetAssemblies(const Texts& exceptions) {
  return Without(rt::Module::All(), exceptions);
}

ReflectionUtil::Types ReflectionUtil::GetTypes(const Scope& scope) {
  Types types;
  for (const rt::Ref<rt::Module>& module : scope.modules) {
    // An unloaded module's reference tests false, yet its full name can still be read; insert
    // reports success the first time alone, which limits the log to one line.
    if (module)
      std::ranges::copy(module->GetTypes(), std::back_inserter(types));
    else if (skipAsms.insert(module).second)
      rt::Log("the types of " + module->GetFullName() + " cannot be listed: it is unloaded");
  }
  return types;
}

ReflectionUtil::Types ReflectionUtil::FindTypes(const Scope& scope, const Texts& fullNames) {
  Types types = GetTypes(scope);
  // Erasing keeps the modules' order, so the order of the given names does not matter.
  std::erase_if(types, [&](const rt::Type* type) { return !Has(fullNames, type->GetFullName()); });
  return types;
}

const rt::Type* ReflectionUtil::FindType(const Scope& scope, const std::string& fullName) {
  const Types types = FindTypes(scope, {fullName});
  return types.empty() ? nullptr : types.front();
}

ReflectionUtil::Types ReflectionUtil::SearchTypes(const Texts& fullNames, const Texts& exceptions) {
  return FindTypes(GetAssemblies(exceptions), fullNames);
}

const rt::Type* ReflectionUtil::SearchType(const std::string& fullName, const Texts& exceptions) {
  return FindType(GetAssemblies(exceptions), fullName);
}

bool ReflectionUtil::IsNumber(const rt::Type& type) {
  return (type.IsNumber() && type.GetKind() != rt::Kind::Char) || &type == &rt::TypeOf<rt::Decimal>();
}

ReflectionUtil::Types ReflectionUtil::FindSubTypes(const rt::Type& base, Modules modules, const Texts& exceptions) {
  Types types = GetTypes(Without(std::move(modules), exceptions));
  std::erase_if(
      types, [&](const rt::Type* type) { return type->IsInterface() || type == &base || !type->IsSubclassOf(base); });
  return types;
}

std::vector<rt::Ref<rt::Object>> ReflectionUtil::MakeEach(const Types& types) {
  std::vector<rt::Ref<rt::Object>> objects;
  for (const rt::Type* type : types) {
    // The try stands inside the loop, so a constructor that throws costs its own object and the
    // rest are still made.
    try {
      if (!type->IsAbstract()) objects.push_back(type->Make());
    } catch (...) {
      rt::Log(rt::ToText(std::current_exception()));
    }
  }
  return objects;
}

}  // namespace Kestrum::App::Util
