#pragma once
#include "engine/core/Box.h"
#include "engine/core/Module.h"

namespace Kestrum::App::Util {

// Finds described types in the loaded code modules, by full name or by base. Results are in the order of the modules
// and of their types, and stay good while their module is loaded. Main thread only.
class ReflectionUtil {
 public:
  using Types = std::vector<const rt::Type*>;
  using Texts = std::vector<std::string>;
  using Modules = std::vector<rt::Ref<rt::Module>>;

  // Where to look: modules, or the loaded ones of some short names; one or several.
  struct Scope {
    Scope(Modules modules) : modules(std::move(modules)) {}
    Scope(rt::Ref<rt::Module> module) : modules{std::move(module)} {}
    Scope(const Texts& names);
    Scope(const std::string& name) : Scope(Texts{name}) {}
    Scope(const char* name) : Scope(Texts{name}) {}
    Modules modules;
  };

  // Patterns for the short names of the platform's own modules.
  static const Texts CommonAsmExceptions;

  // Returns the loaded modules whose short name matches none of the patterns.
  static Modules GetAssemblies(const Texts& exceptions = {});
  // A module that cannot list its types, having been unloaded, is logged once and skipped from then on.
  static Types GetTypes(const Scope& scope);

  static Types FindTypes(const Scope& scope, const Texts& fullNames);
  static const rt::Type* FindType(const Scope& scope, const std::string& fullName);
  static Types SearchTypes(const Texts& fullNames, const Texts& exceptions = {});
  static const rt::Type* SearchType(const std::string& fullName, const Texts& exceptions = {});

  // These return the classes below T, abstract ones too.
  template <class T>
  static Types FindSubTypesInAssemblies(const Modules& modules, const Texts& exceptions = {}) {
    return FindSubTypes(T::StaticType(), modules, exceptions);
  }
  template <class T>
  static Types FindSubTypesInAllAssemblies() {
    return FindSubTypesInAssemblies<T>(GetAssemblies(), CommonAsmExceptions);
  }
  template <class T>
  static Types FindSubTypesInTypeAssembly() {
    return FindSubTypesInAssemblies<T>({&T::StaticType().GetModule()});
  }

  // These return a new object of each concrete class below T. One that cannot be made is logged and left out.
  template <class T>
  static std::vector<rt::Ref<T>> FindSubClassesInAssemblies(const Modules& modules, const Texts& exceptions = {}) {
    std::vector<rt::Ref<T>> instances;
    for (const auto& object : MakeEach(FindSubTypesInAssemblies<T>(modules, exceptions)))
      instances.push_back(rt::Cast<T>(object));
    return instances;
  }
  template <class T>
  static std::vector<rt::Ref<T>> FindSubClassesInAllAssemblies() {
    return FindSubClassesInAssemblies<T>(GetAssemblies(), CommonAsmExceptions);
  }
  template <class T>
  static std::vector<rt::Ref<T>> FindSubClassesInTypeAssembly() {
    return FindSubClassesInAssemblies<T>({&T::StaticType().GetModule()});
  }

  // Tells whether it is an integer, floating-point or decimal type. Enumerations and characters are not.
  static bool IsNumber(const rt::Type& type);

 private:
  static Types FindSubTypes(const rt::Type& base, Modules modules, const Texts& exceptions);
  static std::vector<rt::Ref<rt::Object>> MakeEach(const Types& types);
};

}  // namespace Kestrum::App::Util
